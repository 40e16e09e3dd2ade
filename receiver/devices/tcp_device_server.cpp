#include "receiver/devices/tcp_device_server.h"

#include "platform/process.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/packets/device_command.h"

namespace {

constexpr s_tcp_limits kLimits{
    .receiveMaximum = 1 << 20, .sendMaximum = 1 << 20, .staleTimeout = 5s, .silenceTimeout = 60s};

constexpr auto kWatchPeriod = 500ms;
constexpr auto kFirstPromptDelay = 5s;
constexpr auto kPromptPeriod = 60s;

// Then it is the next connection's turn, so that a flood on one does not hold up alarms on the others.
constexpr int kPacketsPerTurn = 16;

} // namespace

C_TCP_devices_server_thread::C_TCP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index,
                                                         QObject* parent)
    : CTcpServerVyx_thread_SERVER(parent), m_index(index), m_sessions(sessions),
      m_outQueue(shared.TcpServerQueue(index)), m_intake(shared, sessions, e_transport::Tcp, index),
      m_watchTimer(kWatchPeriod)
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
        }
        NextPassWithin(m_watchTimer.TimeToExpiry());
    }
    for (const SOCK_UID uid : Host().SocketsWithBytes())
        DecodeSocketBytes(uid, m_connections.at(uid));
    PublishCounts();
}

void C_TCP_devices_server_thread::OnSocketsAccepted(const SockUids& uids)
{
    for (const SOCK_UID uid : uids) {
        const s_sock_info info = Host().GetSockInfo(uid).value();
        m_connections[uid].origin = {info.peerAddress, info.peerPort, uid};
        m_inject_table[uid].Start(kFirstPromptDelay);
    }
}

void C_TCP_devices_server_thread::OnSocketsClosed(const SockUids& uids)
{
    for (const SOCK_UID uid : uids) {
        m_sessions.DeviceSessions_RemoveSocket(uid);
        m_connections.erase(uid);
        m_inject_table.erase(uid);
    }
    PublishCounts();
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
        if (session && item.m_transport == e_transport::Tcp)
            Host().WriteToSock(SessionInfo_FromSession(*session)->m_sock_uid, item.m_packet);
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
        // A packet that is never completed was a false start, and real ones may be waiting behind it.
        if (Host().GetSockTimersState(uid).stale && connection.incompleteSize == Host().ReceivedSize(uid)) {
            Host().DropReceived(uid, 1);
            connection.incompleteSize = 0;
        }
        Host().WriteIfSilent(uid);
    }
}

void C_TCP_devices_server_thread::DecodeSocketBytes(SOCK_UID uid, Connection& connection)
{
    const std::size_t buffered = Host().ReceivedSize(uid);
    const bool ended = !Host().IsConnected(uid);
    if ((buffered == connection.incompleteSize && !ended) || isInterruptionRequested())
        return;

    const QByteArray bytes = Host().PeekReceived(uid, kLongestDevicePacket);
    QByteArray answers;
    int consumed = 0;
    for (int turn = 0; turn < kPacketsPerTurn && consumed < bytes.size(); ++turn) {
        const auto rest = QByteArray::fromRawData(bytes.constData() + consumed, bytes.size() - consumed);
        const s_decode_result result = m_intake.DecodeDeviceBuffer(rest, connection.origin);
        if (result.end == 0)
            break;
        consumed += result.end;
        answers += result.answer;
        if (result.hadMessages)
            m_inject_table.erase(uid);
    }
    // The device has hung up, so the rest of an incomplete packet will not come.
    if (consumed == 0 && ended)
        consumed = 1;

    connection.incompleteSize = consumed == 0 ? buffered : 0;
    if (consumed > 0)
        Host().DropReceived(uid, consumed);
    if (!answers.isEmpty())
        Host().WriteToSock(uid, answers);
}

void C_TCP_devices_server_thread::PublishCounts()
{
    m_socket_count = static_cast<int>(m_connections.size());
    m_unidentified_count = static_cast<int>(m_inject_table.size());
}
