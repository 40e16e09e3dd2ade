#include "station/notify/mail/smtp_connection.h"

#include "common/connect_to_host.h"
#include "platform/sockets.h"
#include "platform/time/timer.h"

#include <QHostAddress>
#include <QRegularExpression>

namespace {

constexpr auto kConnectTimeout = 180s;
constexpr int kMaxReplyLength = 10240;

} // namespace

SmtpConnection::SmtpConnection(std::stop_token stop) : m_stop(std::move(stop))
{
    // Whether an old mail server is still safe enough, the security level in the system's settings of OpenSSL says.
    m_socket.setProtocol(QSsl::AnyProtocol);
    QObject::connect(&m_socket, &QSslSocket::stateChanged, &m_loop, &QEventLoop::quit);
    QObject::connect(&m_socket, &QSslSocket::encrypted, &m_loop, &QEventLoop::quit);
    QObject::connect(&m_socket, &QSslSocket::readyRead, &m_loop, &QEventLoop::quit);
    QObject::connect(&m_socket, &QSslSocket::bytesWritten, &m_loop, &QEventLoop::quit);
}

void SmtpConnection::Connect(const QString& server, quint16 port)
{
    const auto isOpen = [this] { return IsOpen(); };
    ConnectToHost(m_socket, server, port);
    // Unlike the system's own servers, this one may have an IPv6 address alone.
    if (!Await(isOpen, kConnectTimeout, ECSmtp::ConnectTimeout) && m_socket.error() == QSslSocket::HostNotFoundError)
        m_socket.connectToHost(server, port);
    if (!Await(isOpen, kConnectTimeout, ECSmtp::ConnectTimeout))
        throw ECSmtp(m_socket.error() == QSslSocket::HostNotFoundError ? ECSmtp::UnknownHost : ECSmtp::ConnectFailed);
    if (platform::RefuseIfConnectedToItself(m_socket.socketDescriptor())) {
        Close();
        throw ECSmtp(ECSmtp::ConnectFailed);
    }
}

void SmtpConnection::StartTls()
{
    // Whatever came in the clear could be anyone's, and must not pass for the server's first protected reply.
    m_socket.readAll();
    m_socket.startClientEncryption();
    if (!Await([this] { return m_socket.isEncrypted(); }, kConnectTimeout))
        throw ECSmtp(ECSmtp::TlsProblem);
}

void SmtpConnection::Write(const QByteArray& bytes, std::chrono::seconds timeout)
{
    if (!IsOpen() || m_socket.write(bytes) != bytes.size() ||
        !Await([this] { return m_socket.bytesToWrite() == 0; }, timeout))
        throw ECSmtp(ECSmtp::SendFailed);
}

SmtpReply SmtpConnection::ReadReply(std::chrono::seconds timeout)
{
    SmtpReply reply;
    if (Await([&] { return CollectReply(reply); }, timeout))
        return reply;
    throw ECSmtp(m_socket.error() == QSslSocket::RemoteHostClosedError ? ECSmtp::ConnectionClosed
                                                                       : ECSmtp::ReceiveFailed);
}

QString SmtpConnection::PeerAddress() const
{
    return m_socket.peerAddress().toString();
}

bool SmtpConnection::Await(const std::function<bool()>& condition, std::chrono::seconds timeout, ECSmtp::Code onTimeout)
{
    platform::Timer deadline([this] { m_loop.quit(); });
    deadline.StartOnce(timeout);
    const std::stop_callback quitOnStop(
        m_stop, [this] { QMetaObject::invokeMethod(&m_loop, &QEventLoop::quit, Qt::QueuedConnection); });
    while (!condition()) {
        if (m_socket.state() == QAbstractSocket::UnconnectedState)
            return false;
        if (m_stop.stop_requested() || !deadline.IsActive()) {
            Close();
            throw ECSmtp(onTimeout);
        }
        m_loop.exec();
    }
    return true;
}

bool SmtpConnection::CollectReply(SmtpReply& reply)
{
    static const QRegularExpression finalLine(R"(^\d{3}( .*)?\r\n\z)");
    if (reply.text.size() + m_socket.bytesAvailable() > kMaxReplyLength) {
        Close();
        throw ECSmtp(ECSmtp::ReplyTooLong);
    }
    while (m_socket.canReadLine()) {
        const QByteArray line = m_socket.readLine();
        reply.text += line;
        if (finalLine.match(QString::fromLatin1(line)).hasMatch()) {
            reply.code = line.left(3).toInt();
            return true;
        }
    }
    return false;
}
