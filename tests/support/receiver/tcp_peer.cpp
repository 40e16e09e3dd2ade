#include "tests/support/receiver/tcp_peer.h"

#include "tests/support/free_port.h"
#include "tests/support/receiver/cut_off.h"

#include <QTcpServer>
#include <QTcpSocket>

TcpPeer::TcpPeer(bool listening, QByteArray greeting) : m_port(FreePort()), m_greeting(std::move(greeting))
{
    m_thread.Start();
    if (listening)
        Listen();
}

void TcpPeer::Listen()
{
    m_thread.Call([this] {
        m_server = new QTcpServer(m_thread.Context());
        QObject::connect(m_server, &QTcpServer::newConnection, m_server, [this] { Accept(); });
        if (!m_server->listen(QHostAddress::LocalHost, m_port))
            qFatal("cannot listen on port %d", m_port);
    });
}

void TcpPeer::GoAway()
{
    m_thread.Call([this] {
        m_socket = nullptr;
        delete std::exchange(m_server, nullptr);
        m_connected = false;
    });
}

void TcpPeer::SetStalled(bool stalled)
{
    m_thread.Call([this, stalled] {
        m_stalled = stalled;
        Read();
    });
}

void TcpPeer::SetCutOff(bool cutOff)
{
    m_thread.Call([this, cutOff] { ::SetCutOff(*m_socket, cutOff); });
}

void TcpPeer::Send(const QByteArray& bytes)
{
    m_thread.Call([&] {
        if (!m_socket)
            return;
        m_socket->write(bytes);
        m_socket->flush();
    });
}

void TcpPeer::Accept()
{
    QTcpSocket* const socket = m_socket = m_server->nextPendingConnection();
    socket->setReadBufferSize(64 * 1024);
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(socket, &QTcpSocket::readyRead, socket, [this] { Read(); });
    QObject::connect(socket, &QTcpSocket::disconnected, socket, [this, socket] {
        if (socket == m_socket)
            m_connected = false;
    });
    socket->write(m_greeting);
    m_connected = true;
    ++m_connectionCount;
}

void TcpPeer::Read()
{
    if (m_socket && !m_stalled)
        m_received.Update([bytes = m_socket->readAll()](QByteArray& received) { return (received += bytes).size(); });
}
