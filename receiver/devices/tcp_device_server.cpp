#include "receiver/devices/tcp_device_server.h"

#include "platform/process.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/packets/device_command.h"

namespace {

// The longest packet fits, with room to spare. What a peer sends beyond that waits in the system, or at the peer.
constexpr s_tcp_limits kLimits{
    .receiveMaximum = 96 << 10, .sendMaximum = 1 << 20, .staleTimeout = PacketFinder::kPatience, .silenceTimeout = 60s};

constexpr auto kWatchPeriod = 500ms;
constexpr auto kFirstPromptDelay = 5s;
constexpr auto kPromptPeriod = 60s;

// Then it is the next connection's turn, so that a flood on one does not hold up alarms on the others.
constexpr std::size_t kBytesPerTurn = 4 << 10;
// Then the loop looks for news, so that junk on thousands of connections does not either.
constexpr std::size_t kJunkPerPass = 256 << 10;

// A connection without a valid packet gives way to a newcomer after this time.
constexpr auto kTimeToProve = 10s;

// An object must not be armed or disarmed long after the operator has given up on it.
constexpr auto kCommandPatience = 15s;

constexpr auto kFullLogPause = 60s;

// A packet at the end of a turn is given up only if its rest was not held back for lack of room.
static_assert(kLimits.receiveMaximum >= kBytesPerTurn + PacketFinder::kLongestSkip + kLongestDevicePacket);

} // namespace

C_TCP_devices_server_thread::C_TCP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index)
    : m_index(index), m_sessions(sessions), m_outQueue(shared.TcpServerQueue(index)),
      m_intake(shared, sessions, e_transport::Tcp, index), m_watchTimer(kWatchPeriod),
      m_fullLogPause(s_TickTimer::Expired(kFullLogPause)),
      m_pushedOut(QString("tcp server [%1] closed connections without a valid packet to make room").arg(index)),
      m_vanished(QString("tcp server [%1] closed connections of devices that no longer answer to make room").arg(index))
{
    SetLimits(kLimits);
    WakeOnPush(m_outQueue);
}

C_TCP_devices_server_thread::~C_TCP_devices_server_thread()
{
    Stop();
}

void C_TCP_devices_server_thread::OnRunStart()
{
    platform::RaiseOpenFilesLimit();
    FollowSettings();
}

void C_TCP_devices_server_thread::OnRunDone()
{
    qDebug("C_TCP_devices_server_thread::run()  done");
}

void C_TCP_devices_server_thread::OnLoopStep()
{
    FollowSettings();
    NextPassWithin(m_intake.TimeToRefresh());

    // Writing may show that a connection has ended, so it comes before the last look at the connection's bytes.
    SendQueued();
    if (!m_connections.empty()) {
        if (m_watchTimer.RestartIfExpired()) {
            PromptUnidentified();
            CheckTimeouts();
            CheckSignsOfLife();
            DropLateCommands();
        }
        NextPassWithin(m_watchTimer.TimeToExpiry());
    }
    ServeConnections();
    LogCrowding();
    PublishCounts();
}

void C_TCP_devices_server_thread::OnSocketsAccepted(const SockUids& uids)
{
    for (const SOCK_UID uid : uids) {
        const s_sock_info info = Host().GetSockInfo(uid).value();
        Connection& connection = m_connections[uid];
        connection.origin = {info.peerAddress, info.peerPort, uid};
        connection.timeToProve.Start(kTimeToProve);
        m_inject_table[uid].Start(kFirstPromptDelay);
    }
}

void C_TCP_devices_server_thread::OnSocketsClosed(const SockUids& uids)
{
    for (const SOCK_UID uid : uids) {
        m_sessions.DeviceSessions_RemoveSocket(uid);
        m_connections.erase(uid);
        m_inject_table.erase(uid);
        m_due.erase(uid);
        m_unanswered.erase(uid);
        m_replaceable.erase(uid);
    }
    PublishCounts();
}

void C_TCP_devices_server_thread::OnGivingWay(SOCK_UID uid)
{
    const Connection& connection = m_connections.at(uid);
    (connection.proven ? m_vanished : m_pushedOut).Add(1, connection.origin.host);
}

void C_TCP_devices_server_thread::FollowSettings()
{
    if (!m_intake.RefreshSettings())
        return;
    qDebug("tcp server [%d] close() - settings have changed", m_index);
    SetEndpoint({.port = m_intake.Port(), .maxConnections = kMaxConnections});
    SetSwitch(m_intake.Port() != 0);
}

void C_TCP_devices_server_thread::SendQueued()
{
    for (const s_raw_data_item& item : m_outQueue.Take()) {
        // Looked up only now: the device may have reconnected since the item was queued.
        const auto session = m_sessions.FindSessionByIdent(item.m_deviceIdent);
        if (!session || item.m_transport != e_transport::Tcp)
            continue;
        const SOCK_UID uid = SessionInfo_FromSession(*session)->m_sock_uid;
        Host().WriteToSock(uid, item.m_packet);
        m_commands.try_emplace(uid, kCommandPatience);
    }
}

/// A device that connects and says nothing cannot be sent commands. Its answer to a state request tells who it is.
void C_TCP_devices_server_thread::PromptUnidentified()
{
    const PacketContext& context = m_intake.Context();
    for (auto& [uid, timer] : m_inject_table) {
        if (!timer.IsExpired())
            continue;
        timer.Start(kPromptPeriod);
        Host().WriteToSock(uid,
                           MakeDeviceCommandPacket(context.adminpass, {kCommandStateRequest}, {}, context.deviceKey));
    }
}

void C_TCP_devices_server_thread::CheckTimeouts()
{
    for (auto& [uid, connection] : m_connections) {
        if (!connection.proven && connection.timeToProve.IsExpired())
            m_replaceable.insert(uid);
        // Its finder may be waiting for the rest of a packet, and have lost patience.
        if (Host().ReceivedSize(uid) > 0)
            m_due.insert(uid);
        if (Host().WriteIfSilent(uid))
            m_unanswered.insert(uid);
    }
}

/// Devices that have lost their network come back to a port that still holds their old connections.
void C_TCP_devices_server_thread::CheckSignsOfLife()
{
    std::erase_if(m_unanswered, [this](SOCK_UID uid) {
        if (Host().HasVanished(uid))
            m_replaceable.insert(uid);
        const bool answered = Host().WaitForDelivery(uid, 0ms) == 0;
        if (answered && m_connections.at(uid).proven)
            m_replaceable.erase(uid);
        return answered;
    });
}

/// The system would go on sending a command for a quarter of an hour.
void C_TCP_devices_server_thread::DropLateCommands()
{
    std::erase_if(m_commands, [this](const auto& command) { return Host().WaitForDelivery(command.first, 0ms) == 0; });
    for (auto& [uid, patience] : m_commands) {
        if (!Host().IsCutOff(uid))
            patience.Restart(); // A slow device needs minutes for a long command.
        if (patience.IsExpired()) {
            qWarning("tcp server [%d] dropped a command and its connection: the device at %s does not answer", m_index,
                     qUtf8Printable(m_connections.at(uid).origin.host.toString()));
            Host().ResetSocket(uid);
        }
    }
}

/// Whoever has sent least since his last valid packet goes first. That is a device with an alarm, however many others
/// are sending junk.
void C_TCP_devices_server_thread::ServeConnections()
{
    m_due.merge(Host().TakeSocketsWithNews());
    std::vector<std::pair<std::size_t, SOCK_UID>> order;
    order.reserve(m_due.size());
    for (const SOCK_UID uid : m_due)
        order.emplace_back(m_connections.at(uid).junkBytes + Host().ReceivedSize(uid), uid);
    std::ranges::sort(order);

    std::size_t junk = 0;
    for (const auto& [sent, uid] : order) {
        if (junk < kJunkPerPass && !isInterruptionRequested())
            junk += DecodeSocketBytes(uid);
        else
            Host().DropReceived(uid, 0); // Or the host would take its bytes for abandoned.
    }
    if (!m_due.empty())
        NextPassWithin(0ms);
}

std::size_t C_TCP_devices_server_thread::DecodeSocketBytes(SOCK_UID uid)
{
    Connection& connection = m_connections.at(uid);
    if (const auto command = m_commands.find(uid); command != m_commands.end())
        command->second.Restart();
    const std::string_view bytes = Host().ViewReceived(uid);
    const bool ended = !Host().IsConnected(uid);
    QByteArray answers;
    std::size_t consumed = 0;
    std::size_t junk = 0;
    while (consumed < kBytesPerTurn) {
        const s_decode_result result =
            m_intake.DecodeDeviceBuffer(bytes.substr(consumed), ended, connection.finder, connection.origin);
        if (result.end == 0) {
            m_due.erase(uid);
            break;
        }
        consumed += result.end;
        junk += result.junk;
        answers += result.answer;
        Judge(connection, result);
    }

    // No device begins with so much junk. Strangers who have long hung up would keep a port full while theirs is
    // sifted.
    if (consumed >= kBytesPerTurn && !connection.proven)
        m_replaceable.insert(uid);
    Host().DropReceived(uid, consumed);
    if (!answers.isEmpty())
        Host().WriteToSock(uid, answers);
    return junk;
}

void C_TCP_devices_server_thread::Judge(Connection& connection, const s_decode_result& result)
{
    const SOCK_UID uid = connection.origin.socketUid;
    if (result.hadMessages)
        m_inject_table.erase(uid);
    connection.junkBytes = result.hadValidPacket ? 0 : connection.junkBytes + result.junk;
    if (result.hadValidPacket && !std::exchange(connection.proven, true))
        m_replaceable.erase(uid);
}

void C_TCP_devices_server_thread::LogCrowding()
{
    if (Host().SocketCount() >= kMaxConnections && m_fullLogPause.RestartIfExpired())
        qWarning("tcp server [%d] is full: %d connections, %zu of them unidentified", m_index, Host().SocketCount(),
                 m_inject_table.size());
    m_pushedOut.LogIfDue();
    m_vanished.LogIfDue();
}

void C_TCP_devices_server_thread::PublishCounts()
{
    m_socket_count = static_cast<int>(m_connections.size());
    m_unidentified_count = static_cast<int>(m_inject_table.size());
}
