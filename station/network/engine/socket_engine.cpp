#include "station/network/engine/socket_engine.h"

#include "common/connect_to_host.h"
#include "platform/sockets.h"

#include <QDeadlineTimer>
#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>

#include <atomic>

namespace {

constexpr auto kCheckPeriod = 500ms;

// One read per turn of the event loop, so that a busy peer cannot starve the others.
constexpr int kReadSize = 64 * 1024;

// More than the system buffers for one connection, yet an end to reading from a peer that never stops.
constexpr int kMaxFinalReads = 256;

/// The socket may be in the middle of emitting a signal, so it is deleted later.
void Discard(QTcpSocket* socket, const QObject* listener)
{
    socket->disconnect(listener);
    socket->abort();
    socket->deleteLater();
}

void SetPeriod(s_TickTimer& timer, std::chrono::milliseconds period)
{
    if (timer.Period() != period)
        timer.Start(period);
}

} // namespace

struct C_SOCKET_native_link::Connection {
    explicit Connection(QTcpSocket* connected) : socket(connected), spareHandle(connected->socketDescriptor()) {}

    QTcpSocket* socket;
    platform::SpareSocketHandle spareHandle;
    ConnectionState state;
    HttpRequestDetector opening;
    bool closing = false;
    int lookup = 0;
};

C_SOCKET_native_link::C_SOCKET_native_link(const SocketEngineOptions& options, QObject* parent)
    : QObject(parent), m_options(options), m_listener(new QTcpServer(this))
{
    m_listener->setProxy(QNetworkProxy::NoProxy);
    connect(m_listener, &QTcpServer::newConnection, this, &C_SOCKET_native_link::AcceptPending);
    // Qt stops accepting after an error, such as a lack of descriptors. The next check opens a fresh listener.
    connect(m_listener, &QTcpServer::acceptError, m_listener, &QTcpServer::close);
    m_checkTimer.StartOnBeat(kCheckPeriod);
}

C_SOCKET_native_link::~C_SOCKET_native_link()
{
    blockSignals(true);
    Shutdown();
}

s_native_conn_key C_SOCKET_native_link::NextConnectionId()
{
    static constinit std::atomic<s_native_conn_key> last{kNoConnection};
    return ++last;
}

C_SOCKET_native_link::Connection* C_SOCKET_native_link::Find(s_native_conn_key key) const
{
    const auto found = m_connections.find(key);
    return found == m_connections.end() ? nullptr : found->second.get();
}

void C_SOCKET_native_link::Listen(quint16 port, int clientLimit)
{
    if (port != m_port || clientLimit != m_clientLimit)
        Shutdown();
    m_port = port;
    m_clientLimit = clientLimit;
    UpdateListener();
}

bool C_SOCKET_native_link::ListenerIsOpen() const
{
    return m_listener->isListening();
}

bool C_SOCKET_native_link::IsPortRefused() const
{
    return HasRoom() && !m_listener->isListening();
}

bool C_SOCKET_native_link::HasRoom() const
{
    return m_port != 0 && std::ssize(m_connections) < m_clientLimit;
}

void C_SOCKET_native_link::UpdateListener()
{
    if (!HasRoom())
        m_listener->close();
    else if (!m_listener->isListening())
        m_listener->listen(m_options.listenOn, m_port);
}

void C_SOCKET_native_link::AcceptPending()
{
    while (m_listener->hasPendingConnections())
        AdoptClient(m_listener->nextPendingConnection());
}

void C_SOCKET_native_link::Connect(const QString& host, quint16 port, std::chrono::milliseconds timeLimit)
{
    if (IsConnecting() || !m_connections.empty() || host.isEmpty() || port == 0)
        return;
    m_attempt = new QTcpSocket(this);
    connect(m_attempt, &QTcpSocket::errorOccurred, this, &C_SOCKET_native_link::FailAttempt);
    connect(m_attempt, &QTcpSocket::connected, this, [this] {
        if (platform::RefuseIfConnectedToItself(m_attempt->socketDescriptor()))
            return FailAttempt();
        m_attemptTimer.Stop();
        m_attempt->disconnect(this);
        AdoptClient(std::exchange(m_attempt, nullptr));
    });
    m_attemptTimer.StartOnce(timeLimit);
    ConnectToHost(*m_attempt, host, port);
}

void C_SOCKET_native_link::AbandonAttempt()
{
    m_attemptTimer.Stop();
    if (m_attempt)
        Discard(std::exchange(m_attempt, nullptr), this);
}

void C_SOCKET_native_link::FailAttempt()
{
    AbandonAttempt();
    emit ConnectFailed();
}

void C_SOCKET_native_link::AdoptClient(QTcpSocket* socket)
{
    const s_native_conn_key key = NextConnectionId();
    Connection& connection = *m_connections.emplace(key, std::make_unique<Connection>(socket)).first->second;
    ConnectionState& state = connection.state;
    state.key = key;
    state.info.address = socket->peerAddress().toString();
    state.info.port = socket->peerPort();
    state.idle = {s_TickTimer(m_options.periods.tail), s_TickTimer(m_options.periods.traf)};

    socket->setReadBufferSize(kReadSize);
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    connect(socket, &QTcpSocket::readyRead, this, [this, key, socket] { Deliver(key, socket->readAll()); });
    connect(socket, &QTcpSocket::bytesWritten, this, [this, key](qint64 count) { CountSent(key, count); });
    connect(socket, &QTcpSocket::errorOccurred, this, [this, key] { CloseSoon(key); });
    connect(socket, &QTcpSocket::disconnected, this, [this, key] { CloseSoon(key); });

    // A slot and no function object: when the program quits, Qt calls that of a finished look-up once more, and
    // crashes.
    connection.lookup = QHostInfo::lookupHost(state.info.address, this, SLOT(TakeHostName(QHostInfo)));
    UpdateListener();
    emit Opened(key);
}

void C_SOCKET_native_link::TakeHostName(const QHostInfo& host)
{
    // Qt answers with the address itself when it has no name.
    for (const auto& [key, connection] : m_connections) {
        if (connection->lookup == host.lookupId() && host.hostName() != connection->state.info.address)
            connection->state.info.hostName = host.hostName();
    }
}

void C_SOCKET_native_link::CloseConnection(s_native_conn_key key)
{
    const Connection* connection = Find(key);
    if (!connection)
        return;
    QTcpSocket* socket = connection->socket;
    m_connections.erase(key);
    // The listener opens first: a peer that comes back the moment it is dropped must not be refused.
    UpdateListener();
    Discard(socket, this);
    emit Closed(key);
}

void C_SOCKET_native_link::CloseSoon(s_native_conn_key key)
{
    Connection* connection = Find(key);
    if (!connection || std::exchange(connection->closing, true))
        return;
    const auto close = [this, key] {
        DeliverArrived(key);
        CloseConnection(key);
    };
    QMetaObject::invokeMethod(this, close, Qt::QueuedConnection);
}

void C_SOCKET_native_link::ResetConnections()
{
    AbandonAttempt();
    for (const s_native_conn_key key : GetClients())
        CloseConnection(key);
}

void C_SOCKET_native_link::Shutdown()
{
    m_port = 0;
    UpdateListener();
    ResetConnections();
}

std::vector<s_native_conn_key> C_SOCKET_native_link::GetClients() const
{
    std::vector<s_native_conn_key> keys;
    for (const auto& entry : m_connections)
        keys.push_back(entry.first);
    return keys;
}

bool C_SOCKET_native_link::SendToClient(s_native_conn_key key, const QByteArray& bytes)
{
    const Connection* connection = Find(key);
    if (connection && bytes.size() <= SendRoom(key) && connection->socket->write(bytes) == bytes.size())
        return true;
    CloseSoon(key);
    return false;
}

qint64 C_SOCKET_native_link::SendRoom(s_native_conn_key key) const
{
    const Connection* connection = Find(key);
    return connection && !connection->closing ? m_options.sendCap - connection->socket->bytesToWrite() : 0;
}

bool C_SOCKET_native_link::IsConfirmed(s_native_conn_key key) const
{
    const Connection* connection = Find(key);
    return connection && !connection->closing && connection->socket->bytesToWrite() == 0 &&
           platform::WaitUntilConfirmed(connection->socket->socketDescriptor(), 0ms) == 0;
}

void C_SOCKET_native_link::CountSent(s_native_conn_key key, qint64 count)
{
    ConnectionState& state = Find(key)->state;
    state.info.bytesSent += std::uint64_t(count);
    state.sendActivity.Restart();
    emit Sent(key);
}

void C_SOCKET_native_link::Flush(std::chrono::milliseconds timeLimit)
{
    const QDeadlineTimer deadline(timeLimit);
    for (const s_native_conn_key key : GetClients()) {
        // Each peer gets one try even when an earlier one has used up the time.
        while (const Connection* connection = Find(key)) {
            if (connection->socket->bytesToWrite() == 0 ||
                !connection->socket->waitForBytesWritten(int(deadline.remainingTime())) || deadline.hasExpired())
                break;
        }
    }
}

void C_SOCKET_native_link::Deliver(s_native_conn_key key, const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return;
    Connection& connection = *Find(key);
    const bool hasCalledUs = m_port != 0;
    if (hasCalledUs && connection.opening.Feed(bytes)) {
        if (!connection.closing)
            m_webPages.Add(1, connection.socket->peerAddress());
        return CloseSoon(key);
    }
    ConnectionState& state = connection.state;
    state.info.bytesReceived += std::uint64_t(bytes.size());
    state.receiveActivity.Restart();
    if (m_options.signOfLife == SignOfLife::AnyBytes)
        state.idle.traf.Restart();
    emit Received(key, bytes);
}

void C_SOCKET_native_link::DeliverArrived(s_native_conn_key key)
{
    for (int reads = 0; reads < kMaxFinalReads; ++reads) {
        Connection* connection = Find(key);
        if (!connection)
            return;
        const QByteArray bytes = connection->socket->bytesAvailable() > 0
                                     ? connection->socket->readAll()
                                     : connection->spareHandle.ReadArrived(kReadSize);
        if (bytes.isEmpty())
            return;
        Deliver(key, bytes);
    }
}

void C_SOCKET_native_link::ReceiveFromAll()
{
    for (const s_native_conn_key key : GetClients())
        DeliverArrived(key);
}

bool C_SOCKET_native_link::TakeLeave(std::chrono::milliseconds silence, std::chrono::milliseconds timeLimit)
{
    // A peer that waits to be accepted takes itself for connected, and may have written already.
    if (m_listener->isListening())
        m_listener->waitForNewConnection(0);
    m_listener->close();

    const QDeadlineTimer deadline(timeLimit);
    bool allClosed = true;
    for (const s_native_conn_key key : GetClients())
        allClosed = DeliverUntilEnd(key, silence, deadline) && allClosed;
    Shutdown();
    return allClosed;
}

bool C_SOCKET_native_link::DeliverUntilEnd(s_native_conn_key key, std::chrono::milliseconds silence,
                                           const QDeadlineTimer& deadline)
{
    using Input = platform::SpareSocketHandle::Input;
    if (Connection* connection = Find(key))
        connection->spareHandle.EndOutput();
    while (Connection* connection = Find(key)) {
        const Input input = connection->spareHandle.AwaitInput(silence);
        DeliverArrived(key);
        if (input != Input::Bytes || deadline.hasExpired())
            return input == Input::Ended;
    }
    return true;
}

void C_SOCKET_native_link::SetIdleTimeout(s_link_periods periods)
{
    m_options.periods = periods;
    for (const auto& [key, connection] : m_connections) {
        SetPeriod(connection->state.idle.tail, periods.tail);
        SetPeriod(connection->state.idle.traf, periods.traf);
    }
}

void C_SOCKET_native_link::TouchClient(s_native_conn_key key, IdleTimer timer)
{
    if (Connection* connection = Find(key))
        (timer == IdleTimer::Tail ? connection->state.idle.tail : connection->state.idle.traf).Restart();
}

void C_SOCKET_native_link::Check()
{
    const auto isSilent = [this](s_native_conn_key key) {
        const Connection* connection = Find(key);
        return connection && m_options.signOfLife != SignOfLife::NotNeeded && connection->state.idle.traf.IsExpired();
    };
    for (const s_native_conn_key key : GetClients()) {
        // It may be this thread that stood still, with the peer's bytes waiting for it.
        if (isSilent(key))
            DeliverArrived(key);
        if (isSilent(key))
            CloseConnection(key);
    }
    UpdateListener();
    m_webPages.LogIfDue();
    emit Checked();
}

std::optional<ConnectionState> C_SOCKET_native_link::GetConnInfo(s_native_conn_key key) const
{
    const Connection* connection = Find(key);
    return connection ? std::optional(connection->state) : std::nullopt;
}

s_InOutIndicatorMaps C_SOCKET_native_link::Snapshot() const
{
    s_InOutIndicatorMaps snapshot;
    for (const auto& [key, connection] : m_connections)
        snapshot.emplace(key, connection->state);
    return snapshot;
}
