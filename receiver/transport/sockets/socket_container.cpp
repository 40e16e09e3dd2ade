#include "receiver/transport/sockets/socket_container.h"

#include "platform/sockets.h"
#include "receiver/transport/loop_waker.h"

#include <QTcpSocket>

namespace {

// Once Qt holds this much it stops reading, and TCP makes the peer wait.
constexpr qint64 kQtReadBufferSize = 64 * 1024;

} // namespace

SOCK_UID NextSockUid()
{
    static std::atomic<SOCK_UID> last = 0;
    return ++last;
}

CTcpServerVyx_container::CTcpServerVyx_container(const s_tcp_limits& limits, CLoopWaker& waker)
    : CTcpServerVyx_streams(limits, waker)
{
}

CTcpServerVyx_container::~CTcpServerVyx_container()
{
    CloseAllSockets();
}

void CTcpServerVyx_container::AdoptSocket(SOCK_UID uid, std::unique_ptr<QTcpSocket> socket, const s_sock_info& info)
{
    QTcpSocket* const raw = socket.get();
    RegisterSock(uid);
    s_connection& connection = m_sockets[uid] = {std::move(socket), info};

    raw->setReadBufferSize(kQtReadBufferSize);
    raw->setSocketOption(QAbstractSocket::LowDelayOption, 1);

    const auto wake = [this] { Waker().Wake(); };
    QObject::connect(raw, &QTcpSocket::readyRead, raw, wake);
    QObject::connect(raw, &QTcpSocket::bytesWritten, raw, [wake, &connection](qint64 count) {
        connection.info.bytesTaken += static_cast<quint64>(count);
        wake();
    });
    QObject::connect(raw, &QTcpSocket::stateChanged, raw, wake);
    // After a failed write Qt throws away what it has received, and that may be a device's last alarm.
    QObject::connect(raw, &QTcpSocket::errorOccurred, raw, [this, uid, &connection] { ReadWhatFits(uid, connection); });
    wake();
}

SockUids CTcpServerVyx_container::ReadAllSockets()
{
    SockUids filled;
    for (auto& [uid, connection] : m_sockets) {
        ReadWhatFits(uid, connection);
        if (std::exchange(connection.gotBytes, false))
            filled.push_back(uid);
    }
    return filled;
}

void CTcpServerVyx_container::ReadWhatFits(SOCK_UID uid, s_connection& connection)
{
    const qint64 available = connection.socket->bytesAvailable();
    if (available <= 0)
        return;
    const qint64 count = std::min(available, static_cast<qint64>(RoomLeft(uid)));
    const QByteArray bytes = count > 0 ? connection.socket->read(count) : QByteArray();
    if (bytes.isEmpty())
        return;
    AppendReceived(uid, bytes);
    connection.info.bytesReceived += static_cast<quint64>(bytes.size());
    connection.gotBytes = true;
}

qint64 CTcpServerVyx_container::WriteToSock(SOCK_UID uid, const QByteArray& bytes)
{
    if (!IsConnected(uid))
        return -1;
    s_connection& connection = m_sockets.at(uid);
    QTcpSocket& socket = *connection.socket;
    if (socket.bytesToWrite() >= Limits().sendMaximum || socket.write(bytes) != bytes.size())
        return -1;

    // Sending now saves an answer one pass of the loop, and shows a broken connection to the caller.
    socket.flush();
    if (socket.state() != QAbstractSocket::ConnectedState)
        return -1;
    connection.info.bytesSent += static_cast<quint64>(bytes.size());
    return bytes.size();
}

void CTcpServerVyx_container::WriteIfSilent(SOCK_UID uid, const QByteArray& keepAlive)
{
    if (!GetSockTimersState(uid).silent)
        return;
    WriteToSock(uid, keepAlive);
    RestartSilenceTimer(uid);
}

qint64 CTcpServerVyx_container::UnsentBytes(SOCK_UID uid) const
{
    const auto found = m_sockets.find(uid);
    return found == m_sockets.end() ? 0 : found->second.socket->bytesToWrite();
}

qint64 CTcpServerVyx_container::WaitForDelivery(SOCK_UID uid, std::chrono::milliseconds limit)
{
    if (!IsConnected(uid))
        return 0;
    return UnsentBytes(uid) + platform::WaitUntilConfirmed(m_sockets.at(uid).socket->socketDescriptor(), limit);
}

SockUids CTcpServerVyx_container::CloseDeadSockets()
{
    SockUids finished;
    for (const auto& [uid, connection] : m_sockets) {
        if (IsFinished(uid, connection))
            finished.push_back(uid);
    }
    for (const SOCK_UID uid : finished)
        CloseSocket(uid);
    return finished;
}

bool CTcpServerVyx_container::IsFinished(SOCK_UID uid, const s_connection& connection) const
{
    if (connection.socket->state() == QAbstractSocket::ConnectedState)
        return false;
    const bool moreToRead = connection.socket->bytesAvailable() > 0 && RoomLeft(uid) > 0;
    return !moreToRead && OwnerIsDoneWith(uid);
}

bool CTcpServerVyx_container::CloseSocket(SOCK_UID uid)
{
    const auto found = m_sockets.find(uid);
    if (found == m_sockets.end())
        return false;

    QTcpSocket& socket = *found->second.socket;
    QObject::disconnect(&socket, nullptr, &socket, nullptr);
    socket.flush();
    socket.abort();
    m_sockets.erase(found);
    RemoveSock(uid);
    return true;
}

SockUids CTcpServerVyx_container::CloseAllSockets()
{
    SockUids all = GetAllSockUids();
    for (const SOCK_UID uid : all)
        CloseSocket(uid);
    return all;
}

bool CTcpServerVyx_container::IsConnected(SOCK_UID uid) const
{
    const auto found = m_sockets.find(uid);
    return found != m_sockets.end() && found->second.socket->state() == QAbstractSocket::ConnectedState;
}

std::optional<s_sock_info> CTcpServerVyx_container::GetSockInfo(SOCK_UID uid) const
{
    const auto found = m_sockets.find(uid);
    if (found == m_sockets.end())
        return std::nullopt;
    return found->second.info;
}

SockUids CTcpServerVyx_container::GetAllSockUids() const
{
    SockUids all;
    all.reserve(m_sockets.size());
    for (const auto& [uid, connection] : m_sockets)
        all.push_back(uid);
    return all;
}
