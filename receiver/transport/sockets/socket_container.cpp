#include "receiver/transport/sockets/socket_container.h"

#include "receiver/transport/loop_waker.h"

#include <QTcpSocket>

#include <algorithm>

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
    s_connection& connection =
        m_sockets
            .insert_or_assign(uid, s_connection{std::move(socket), info, platform::PeerWatch(raw->socketDescriptor())})
            .first->second;
    if (Limits().dropVanished)
        connection.watch.ProbeWhenIdle(false);

    raw->setReadBufferSize(kQtReadBufferSize);
    raw->setSocketOption(QAbstractSocket::LowDelayOption, 1);

    QObject::connect(raw, &QTcpSocket::readyRead, raw, [this, uid] { NoteNews(uid); });
    QObject::connect(raw, &QTcpSocket::stateChanged, raw, [this, uid] { NoteNews(uid); });
    QObject::connect(raw, &QTcpSocket::bytesWritten, raw, [this, &connection](qint64 count) {
        connection.info.bytesTaken += static_cast<quint64>(count);
        if (connection.socket->bytesToWrite() == 0)
            connection.whileWriting.reset();
        Waker().Wake();
    });
    // After a failed write Qt throws away what has arrived. That may be a device's last alarm, or the backlog of a
    // receiver that has seen it confirmed and has gone.
    QObject::connect(raw, &QTcpSocket::errorOccurred, raw, [this, uid, raw, &connection] {
        if (connection.whileWriting) {
            connection.leftInQt = raw->readAll();
            connection.leftInSystem = std::move(connection.whileWriting);
        }
        ReadWhatFits(uid);
    });
    // The peer may have spoken and hung up already.
    NoteNews(uid);
}

void CTcpServerVyx_container::NoteNews(SOCK_UID uid)
{
    m_unread.insert(uid);
    if (!IsConnected(uid)) {
        m_ended.insert(uid);
        NoteEnd(uid);
    }
    Waker().Wake();
}

void CTcpServerVyx_container::ReadAllSockets()
{
    std::erase_if(m_unread, [this](SOCK_UID uid) { return ReadWhatFits(uid); });
}

bool CTcpServerVyx_container::ReadWhatFits(SOCK_UID uid)
{
    s_connection& connection = m_sockets.at(uid);
    while (RoomLeft(uid) > 0 && connection.MayHaveUnread()) {
        const QByteArray bytes = connection.Read(std::min(static_cast<qint64>(RoomLeft(uid)), kQtReadBufferSize));
        if (bytes.isEmpty())
            break;
        const bool hasCalledUs = !connection.info.peerAddress.isNull();
        if (hasCalledUs && connection.opening.Feed(bytes)) {
            m_webPages.Add(1, connection.info.peerAddress);
            connection.Abort();
            break;
        }
        AppendReceived(uid, bytes);
        connection.info.bytesReceived += static_cast<quint64>(bytes.size());
    }
    return !connection.MayHaveUnread();
}

bool CTcpServerVyx_container::s_connection::MayHaveUnread() const
{
    return leftInSystem || socket->bytesAvailable() > 0;
}

QByteArray CTcpServerVyx_container::s_connection::Read(qint64 maxSize)
{
    if (!leftInSystem)
        return socket->read(std::min(maxSize, socket->bytesAvailable()));

    const int size = static_cast<int>(maxSize);
    const QByteArray bytes = leftInQt.isEmpty() ? leftInSystem->ReadArrived(size) : leftInQt.left(size);
    leftInQt.remove(0, size);
    if (bytes.isEmpty())
        leftInSystem.reset();
    return bytes;
}

void CTcpServerVyx_container::s_connection::Abort()
{
    platform::ResetWhenClosed(socket->socketDescriptor());
    socket->abort();
    leftInQt.clear();
    leftInSystem.reset();
}

qint64 CTcpServerVyx_container::WriteToSock(SOCK_UID uid, const QByteArray& bytes)
{
    if (!IsConnected(uid))
        return -1;
    s_connection& connection = m_sockets.at(uid);
    QTcpSocket& socket = *connection.socket;
    if (socket.bytesToWrite() >= Limits().sendMaximum || socket.write(bytes) != bytes.size())
        return -1;
    if (!connection.whileWriting)
        connection.whileWriting = std::make_unique<platform::SpareSocketHandle>(socket.socketDescriptor());

    // Sending now saves an answer one pass of the loop, and shows a broken connection to the caller.
    socket.flush();
    if (socket.state() != QAbstractSocket::ConnectedState)
        return -1;
    connection.info.bytesSent += static_cast<quint64>(bytes.size());
    return bytes.size();
}

bool CTcpServerVyx_container::WriteIfSilent(SOCK_UID uid, const QByteArray& keepAlive)
{
    if (!GetSockTimersState(uid).silent)
        return false;
    RestartSilenceTimer(uid);
    return WriteToSock(uid, keepAlive) > 0;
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

bool CTcpServerVyx_container::IsCutOff(SOCK_UID uid) const
{
    return IsConnected(uid) && m_sockets.at(uid).watch.IsCutOff();
}

bool CTcpServerVyx_container::HasVanished(SOCK_UID uid)
{
    return IsConnected(uid) && m_sockets.at(uid).watch.HasVanished();
}

SockUids CTcpServerVyx_container::CloseDeadSockets()
{
    SockUids finished;
    std::ranges::copy_if(m_ended, std::back_inserter(finished), [this](SOCK_UID uid) { return IsFinished(uid); });
    if (Limits().dropVanished)
        std::ranges::copy(GetVanishedSockUids(), std::back_inserter(finished));
    for (const SOCK_UID uid : finished)
        CloseSocket(uid);
    m_webPages.LogIfDue();
    return finished;
}

bool CTcpServerVyx_container::IsFinished(SOCK_UID uid) const
{
    const bool moreToRead = m_sockets.at(uid).MayHaveUnread() && RoomLeft(uid) > 0;
    return !moreToRead && OwnerIsDoneWith(uid);
}

SockUids CTcpServerVyx_container::GetVanishedSockUids()
{
    SockUids vanished;
    for (const auto& [uid, connection] : m_sockets) {
        if (!HasVanished(uid))
            continue;
        qWarning("%s:%d has vanished without a word: its connection is given up",
                 qUtf8Printable(connection.socket->peerAddress().toString()), connection.socket->peerPort());
        vanished.push_back(uid);
    }
    return vanished;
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
    m_unread.erase(uid);
    m_ended.erase(uid);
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
