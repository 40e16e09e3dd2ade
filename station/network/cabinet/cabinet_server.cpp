#include "station/network/cabinet/cabinet_server.h"

namespace {

constexpr auto kSendPeriod = 1s;
constexpr std::size_t kRowsPerSend = 100;
/// The next connection gets them all at once.
constexpr std::size_t kMostUnconfirmed = 500;
constexpr int kPeerLimit = 1;
/// Older news would only alarm an owner for nothing.
constexpr auto kLongestWait = 1h;

constexpr SocketEngineOptions kEngineOptions{.periods = {.tail = 20s, .traf = 30s}};

} // namespace

CThread_server_of_Cabinet::CThread_server_of_Cabinet(CabinetQueue& queue, const CEventCodeDict& signalTable)
    : CThread_link("cabinet", kEngineOptions), m_queue(queue), m_signalTable(signalTable)
{
}

void CThread_server_of_Cabinet::SetOn(bool on)
{
    if (m_on.exchange(on) != on)
        Post([this] { ApplySettings(); });
}

void CThread_server_of_Cabinet::SetPort(const QString& portText)
{
    const quint16 port = PortFromText(portText);
    if (m_port.exchange(port) != port)
        Post([this] { ApplySettings(); });
}

void CThread_server_of_Cabinet::Run()
{
    // The engine closes a peer after 30 s of silence, which is also the end of its being active.
    connect(&Engine(), &C_SOCKET_native_link::Received, &Engine(), [this] { m_peerActive = true; });
    connect(&Engine(), &C_SOCKET_native_link::Closed, &Engine(), [this] { m_peerActive = false; });
    auto* sendTimer = new platform::Timer([this] { SendQueued(); }, &Engine());
    sendTimer->Start(kSendPeriod);
    ApplySettings();
}

void CThread_server_of_Cabinet::ApplySettings()
{
    if (m_on)
        Engine().Listen(m_port, kPeerLimit);
    else
        Engine().Shutdown();
}

void CThread_server_of_Cabinet::SendQueued()
{
    // The owners' alarms wait for a cabinet that will be back.
    const auto peers = Engine().GetClients();
    if (!m_on || peers.empty())
        return;
    const s_native_conn_key peer = peers.front();
    std::vector<JournalInsert> rows;
    if (std::exchange(m_peer, peer) != peer)
        rows = std::exchange(m_unconfirmed, {});
    else if (Engine().IsConfirmed(peer))
        m_unconfirmed.clear();
    // Only once, or a cabinet that hangs up within a second of its rows would get no others.
    const bool areSentAgain = !rows.empty();
    if (!areSentAgain && m_unconfirmed.size() < kMostUnconfirmed)
        rows = m_queue.Take(kRowsPerSend);

    const TimeKey oldest = ShiftTimeKey(GetUtcNowTimeKey(), -kLongestWait);
    for (const JournalInsert& row : rows) {
        if (row.timeUtc >= oldest)
            Engine().SendToClient(peer, row.ToJsonLine(m_signalTable));
    }
    if (!areSentAgain)
        std::ranges::move(rows, std::back_inserter(m_unconfirmed));
}
