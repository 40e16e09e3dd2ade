#include "station/devices/panelport/port_variant.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace {

constexpr QStringView kEthernetPrefix = u"интернет";
constexpr qint64 kMaxUnsentBytes = 64 * 1024;
constexpr int kMaxCatchUpReads = 16;
constexpr auto kWatchPeriod = 1s;

} // namespace

CPortz_port::CPortz_port(QObject* parent) : QObject(parent)
{
    connect(&m_serial, &CSerialPort::Readable, this,
            [this] { emit Received(m_serial.Read(std::numeric_limits<int>::max())); });
    connect(&m_serial, &CSerialPort::Lost, this, [this] {
        TellIfReached();
        emit Lost();
    });
    m_listener.setProxy(QNetworkProxy::NoProxy);
    connect(&m_listener, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket* socket = m_listener.nextPendingConnection())
            Accept(socket);
    });
}

bool CPortz_port::Open(const s_comport_settings& settings)
{
    Close();
    if (!settings.name.startsWith(kEthernetPrefix)) {
        const bool opened = m_serial.Open(settings);
        TellIfReached();
        return opened;
    }
    const quint16 port = settings.name.mid(int(kEthernetPrefix.size())).toUShort();
    return port != 0 && m_listener.listen(QHostAddress::AnyIPv4, port);
}

void CPortz_port::Close()
{
    m_serial.Close();
    DropPeer();
    m_listener.close();
}

void CPortz_port::TellIfReached()
{
    const bool reaches = m_serial.IsOpen() || (m_peer && !m_watch->IsCutOff());
    if (std::exchange(m_reachesPanel, reaches) != reaches)
        emit ReachesPanel(reaches);
}

int CPortz_port::Write(const QByteArray& bytes)
{
    if (!m_peer)
        return m_serial.Write(bytes);
    const bool taken = m_peer->bytesToWrite() <= kMaxUnsentBytes && m_peer->write(MakeTcpBlock(bytes)) > 0;
    return taken ? bytes.size() : 0;
}

void CPortz_port::Accept(QTcpSocket* socket)
{
    CatchUpWithPeer();
    if (m_peer) {
        delete socket;
        return;
    }
    m_peer = socket;
    m_opening = {};
    m_blocks = {};
    m_peer->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    // A panel that lost its power would otherwise keep the only slot from itself.
    m_watch.emplace(m_peer->socketDescriptor()).ProbeWhenIdle(true);
    m_watchTimer.Start(kWatchPeriod);
    connect(m_peer, &QTcpSocket::readyRead, this, &CPortz_port::ReadPeer);
    connect(m_peer, &QTcpSocket::disconnected, this, &CPortz_port::DropPeer);
    TellIfReached();
}

void CPortz_port::ReadPeer()
{
    const QByteArray bytes = m_peer->readAll();
    if (!m_opening.Feed(bytes)) {
        emit Received(m_blocks.Feed(bytes));
        return;
    }
    m_webPages.Add(1, m_peer->peerAddress());
    m_webPages.LogIfDue();
    DropPeer();
}

/// A panel that reconnects at once can arrive before the end of its old connection has been noticed.
void CPortz_port::CatchUpWithPeer()
{
    for (int reads = 0; m_peer && reads < kMaxCatchUpReads; ++reads) {
        if (!m_peer->waitForReadyRead(0))
            return;
    }
}

void CPortz_port::LookAfterPeer()
{
    if (!m_watch->HasVanished())
        return TellIfReached();
    // Back on its network, the panel must not carry out a command that was given up long ago.
    platform::ResetWhenClosed(m_peer->socketDescriptor());
    DropPeer();
}

void CPortz_port::DropPeer()
{
    m_watchTimer.Stop();
    m_watch.reset();
    if (QTcpSocket* peer = std::exchange(m_peer, nullptr)) {
        peer->disconnect(this);
        peer->abort();
        peer->deleteLater();
    }
    TellIfReached();
}
