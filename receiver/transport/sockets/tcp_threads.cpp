#include "receiver/transport/sockets/tcp_threads.h"

namespace {

constexpr quint32 kDefaultBufferSize = 5 << 20;
constexpr std::chrono::milliseconds kLongestSleep = 1s;
constexpr auto kRetryPeriod = 1s;
// Beginning anew now and then cures a listener that has silently stopped accepting.
constexpr auto kRecreatePeriod = 60s;

} // namespace

CTcpServerVyx_thread_xxx::CTcpServerVyx_thread_xxx(const s_tcp_endpoint& endpoint)
    : m_limits(s_tcp_limits{.receiveMaximum = kDefaultBufferSize, .sendMaximum = kDefaultBufferSize}),
      m_endpoint(endpoint)
{
}

void CTcpServerVyx_thread_xxx::SetLimits(const s_tcp_limits& limits)
{
    if (m_limits.Exchange(limits) != limits)
        Wake();
}

void CTcpServerVyx_thread_xxx::SetEndpoint(const s_tcp_endpoint& endpoint)
{
    if (m_endpoint.Exchange(endpoint) != endpoint)
        Wake();
}

void CTcpServerVyx_thread_xxx::SetSwitch(bool on)
{
    if (m_switch.exchange(on) != on)
        Wake();
}

void CTcpServerVyx_thread_xxx::NextPassWithin(std::chrono::milliseconds delay)
{
    m_nextWait = std::min(m_nextWait, delay);
}

void CTcpServerVyx_thread_xxx::RunLoop(CTcpServerVyx_container& sockets)
{
    s_tcp_endpoint endpoint = Endpoint();
    bool on = false;
    m_nextWait = 0ms;
    while (WaitForWork(std::exchange(m_nextWait, kLongestSleep))) {
        const bool switched = on != IsSwitchedOn();
        const s_tcp_endpoint wanted = Endpoint();
        if (switched || wanted != endpoint)
            ReportClosed(CloseEverything());
        endpoint = wanted;
        if (switched) {
            on = !on;
            OnSwitchChanged();
        }

        sockets.ApplyTimeouts(Limits());
        if (on)
            KeepOpen(endpoint);
        sockets.ReadAllSockets();
        OnLoopStep();
        ReportClosed(sockets.CloseDeadSockets());
    }
    OnStopping();
    ReportClosed(CloseEverything());
}

void CTcpServerVyx_thread_xxx::ReportClosed(const SockUids& closed)
{
    if (closed.empty())
        return;
    OnSocketsClosed(closed);
    NextPassWithin(0ms);
}

CTcpServerVyx_thread_CLIENT::CTcpServerVyx_thread_CLIENT(std::chrono::milliseconds connectTimeout)
    : CTcpServerVyx_thread_xxx(s_tcp_endpoint{.host = "localhost"}), m_connectTimeout(connectTimeout)
{
}

void CTcpServerVyx_thread_CLIENT::run()
{
    OnRunStart();
    RunLoop(m_connection.emplace(Limits(), Waker()));
    m_connection.reset();
    OnRunDone();
}

void CTcpServerVyx_thread_CLIENT::KeepOpen(const s_tcp_endpoint& endpoint)
{
    m_connected = m_connection->IsConnected();
    // A connection that has ended stays registered until its last bytes are consumed.
    if (m_connection->SocketCount() > 0)
        return;
    if (m_connectTimer.IsExpired())
        Connect(endpoint);
    NextPassWithin(m_connectTimer.TimeToExpiry());
}

void CTcpServerVyx_thread_CLIENT::Connect(const s_tcp_endpoint& endpoint)
{
    const auto needStop = [&] { return isInterruptionRequested() || !IsSwitchedOn() || Endpoint() != endpoint; };
    const bool reached = m_connection->ConnectToHostWait(endpoint.host, endpoint.port, m_connectTimeout, needStop);
    m_connectTimer.Start(kRetryPeriod);
    m_connected = reached;
    if (reached)
        OnConnected();
}

SockUids CTcpServerVyx_thread_CLIENT::CloseEverything()
{
    m_connected = false;
    m_connectTimer.ForceExpired();
    return m_connection->CloseAllSockets();
}

CTcpServerVyx_thread_SERVER::CTcpServerVyx_thread_SERVER()
    : CTcpServerVyx_thread_xxx(s_tcp_endpoint{.maxConnections = 1})
{
}

void CTcpServerVyx_thread_SERVER::run()
{
    OnRunStart();
    RunLoop(m_host.emplace(Limits(), Waker()));
    m_host.reset();
    OnRunDone();
}

void CTcpServerVyx_thread_SERVER::KeepOpen(const s_tcp_endpoint& endpoint)
{
    const int places = endpoint.maxConnections + static_cast<int>(SocketsThatGiveWay().size());
    if (m_listenTimer.RestartIfExpired()) {
        if (m_recreateTimer.RestartIfExpired())
            m_host->RequestRecreate();
        m_host->ListenOrRecreate(endpoint.port, places);
    }
    NextPassWithin(m_listenTimer.TimeToExpiry());

    const SockUids accepted = m_host->AcceptNewConnections(places);
    m_listening = m_host->IsListening();
    m_portRefused = m_host->IsPortRefused();
    if (!accepted.empty())
        OnSocketsAccepted(accepted);
    MakeRoom(endpoint.maxConnections);
}

const std::set<SOCK_UID>& CTcpServerVyx_thread_SERVER::SocketsThatGiveWay() const
{
    static const std::set<SOCK_UID> none;
    return none;
}

void CTcpServerVyx_thread_SERVER::MakeRoom(int maxConnections)
{
    SockUids closed;
    for (const SOCK_UID uid : SocketsThatGiveWay()) {
        if (m_host->SocketCount() <= maxConnections)
            break;
        OnGivingWay(uid);
        m_host->CloseSocket(uid);
        closed.push_back(uid);
    }
    ReportClosed(closed);
}

SockUids CTcpServerVyx_thread_SERVER::CloseEverything()
{
    m_listening = false;
    m_portRefused = false;
    m_listenTimer = s_TickTimer::Expired(kRetryPeriod);
    m_recreateTimer.Start(kRecreatePeriod);
    return m_host->RestartEntire();
}
