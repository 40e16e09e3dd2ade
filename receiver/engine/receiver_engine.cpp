#include "receiver/engine/receiver_engine.h"

#include "platform/process.h"
#include "receiver/codetables/cid_line.h"
#include "receiver/engine/hand_over.h"
#include "receiver/engine/receiver_threads.h"

#include <QDebug>
#include <QFileInfo>

namespace {

constexpr auto kHandOverPeriod = 300ms;
constexpr auto kSettingsPeriod = 500ms;

s_consumers_up ConsumersUp(const ReceiverThreads& threads, const s_settings& settings)
{
    return {.station = threads.stationLink.HasStation(),
            .cidRelay = settings.cidLink.IsOn() && threads.cidRelay.IsUp(),
            .kyr2000Relay = settings.kyr2000Link.IsOn() && threads.kyr2000Relay.IsUp()};
}

void LogUndelivered(const char* destination, std::size_t count)
{
    if (count > 0)
        qWarning("exit: not delivered to %s: %zu", destination, count);
}

} // namespace

ReceiverEngine::ReceiverEngine() : ReceiverEngine(s_settings())
{
    ReadSettings();
}

ReceiverEngine::ReceiverEngine(s_settings settings)
    : m_settings(std::move(settings)), m_shared(std::make_unique<s_shared_state>()),
      m_threads(std::make_unique<ReceiverThreads>(*m_shared, m_sessions)),
      m_handOver(std::make_unique<HandOver>(*m_shared, m_settings, m_messages, m_threads->cidRelay.Queue(),
                                            m_threads->kyr2000Relay.Queue())),
      m_handOverTimer([this] { RunHandOver(); }), m_secondTimer([this] { RunEverySecond(); })
{
    m_messages.SetMaxCount(m_settings.common.in_tcp_udp_messages_max_count);
    connect(&m_settingsTimer, &platform::Timer::Timeout, this, &ReceiverEngine::PublishSettings);
    connect(&m_settingsTimer, &platform::Timer::Timeout, this, &ReceiverEngine::StatusChanged);
}

ReceiverEngine::~ReceiverEngine()
{
    blockSignals(true);
    Stop();
}

void ReceiverEngine::Start()
{
    platform::RaiseOpenFilesLimit();
    // Before any thread runs, so that no port ever opens or judges a packet by the defaults.
    PublishSettings();
    m_threads->Start();

    m_handOverTimer.Start(kHandOverPeriod);
    m_settingsTimer.Start(kSettingsPeriod);
    m_secondTimer.Start(1s);
}

std::size_t ReceiverEngine::Stop()
{
    const bool wasRunning = m_handOverTimer.IsActive();
    m_handOverTimer.Stop();
    m_settingsTimer.Stop();
    m_secondTimer.Stop();

    m_threads->StopDeviceServers();
    const auto deliver = [this] {
        while (m_handOver->HasWork(ConsumersUp(*m_threads, m_settings)))
            RunHandOver();
    };
    deliver();
    m_handOver->PassOnAllLastWords();
    deliver();
    m_threads->StopLinks();

    const std::size_t undelivered = PendingCount();
    if (wasRunning) {
        LogUndelivered("the station", undelivered);
        LogUndelivered("the other receiver", m_shared->relayBuffer.Size());
        LogUndelivered("the Contact ID software", m_threads->cidRelay.Queue().Size());
        LogUndelivered("the KYR2000 software", m_threads->kyr2000Relay.Queue().Size());
    }
    return undelivered;
}

Status ReceiverEngine::SaveSettings()
{
    m_settingsFault.clear();
    return m_settings.SaveToFile(ConfigJsonPath());
}

bool ReceiverEngine::IsPending(quint64 messageNumber) const
{
    return m_handOver->IsPending(messageNumber);
}

std::size_t ReceiverEngine::PendingCount() const
{
    return m_handOver->PendingCount() + m_shared->stationQueue.Size();
}

s_receiver_status ReceiverEngine::StatusSnapshot() const
{
    const s_consumers_up consumers = ConsumersUp(*m_threads, m_settings);
    const s_headers_table& headers = m_handOver->HeadersTable();
    const s_objects_hash& registry = m_handOver->ObjectsRegistry();
    s_receiver_status status{.stationConnected = consumers.station,
                             .stationHasOtherKey = m_threads->stationLink.HasOtherKey(),
                             .otherReceiverConnected = m_threads->relayToReceiver.IsConnected(),
                             .cidRelayUp = consumers.cidRelay,
                             .kyr2000RelayUp = consumers.kyr2000Relay,
                             .stationObjects = {headers.m_table_count_curr, headers.m_table_count_max},
                             .ownObjects = {registry.Count(), registry.Capacity()}};

    for (std::size_t i = 0; i < status.tcp.size(); ++i) {
        const C_TCP_devices_server_thread& server = *m_threads->tcpServers[i];
        status.tcp[i] = {.running = server.isRunning(),
                         .listening = server.IsListening(),
                         .refused = server.IsPortRefused(),
                         .port = m_settings.common.tcp_server[i].port,
                         .aliveCounter = server.AliveCounter(),
                         .socketCount = server.SocketCount(),
                         .unidentifiedCount = server.UnidentifiedCount()};
    }
    for (std::size_t i = 0; i < status.udp.size(); ++i) {
        const C_UDP_devices_server_thread& server = *m_threads->udpServers[i];
        status.udp[i] = {.running = server.isRunning(),
                         .listening = server.IsBound(),
                         .refused = server.IsPortRefused(),
                         .port = m_settings.common.udp_server[i].port,
                         .aliveCounter = server.AliveCounter()};
    }
    return status;
}

void ReceiverEngine::ReadSettings()
{
    const Status loaded = m_settings.LoadFromFile(ConfigJsonPath());
    const QString fault = loaded ? QString() : loaded.Reason();
    // It has no login, and nobody can tell whether the file had closed it.
    if (!loaded)
        m_settings.common.fendix4tech_port = 0;
    if (std::exchange(m_settingsFault, fault) != fault)
        qWarning().noquote() << ConfigJsonPath()
                             << (fault.isEmpty() ? "can be read again" : "cannot be read: " + fault);
}

void ReceiverEngine::PublishSettings()
{
    // An editor may take the file away for a moment before it writes it anew.
    if (!m_settingsFault.isEmpty() && QFileInfo::exists(ConfigJsonPath()))
        ReadSettings();
    // On the defaults the receiver would be deaf, and call the station as if all were well.
    if (!m_settingsFault.isEmpty())
        return;
    if (m_threads->stationLink.HasOtherKey())
        FollowLinkKey();
    m_shared->Publish(m_settings);
    m_threads->ApplyLinkSettings(m_settings);
    // The station takes one receiver at a time, and this one would keep the place from the other.
    m_threads->stationLink.SetSwitch(!IsShutOut());
}

/// A restart with the mended key would lose the alarms that have been held for want of it.
void ReceiverEngine::FollowLinkKey()
{
    const QDateTime changed = QFileInfo(ConfigJsonPath()).lastModified();
    // A copy that replaces a damaged file may have the time of the last good one.
    if (changed == m_linkKeyReadFrom && m_linkKeyFault.isEmpty())
        return;
    s_settings mended;
    const Status loaded = mended.LoadFromFile(ConfigJsonPath());
    m_linkKeyFault = loaded ? QString() : loaded.Reason();
    m_linkKeyReadFrom = changed;
    if (loaded)
        m_settings.keys.link = mended.keys.link;
}

/// Another program, most likely a receiver too, holds every device port, and nothing is left to deliver.
bool ReceiverEngine::IsShutOut() const
{
    const s_receiver_status status = StatusSnapshot();
    // A TCP port that is full of devices does not listen either.
    if (std::ranges::any_of(status.tcp, [](const auto& server) { return server.socketCount > 0; }))
        return false;
    const auto hasAny = [&status](bool s_device_server_status::*state) {
        return std::ranges::any_of(status.tcp, state) || std::ranges::any_of(status.udp, state);
    };
    return hasAny(&s_device_server_status::refused) && !hasAny(&s_device_server_status::listening) &&
           PendingCount() == 0;
}

void ReceiverEngine::RunHandOver()
{
    // In this order a relay that counts as up has room for all that was held back.
    const s_consumers_up consumers = ConsumersUp(*m_threads, m_settings);
    const std::size_t backlog = m_handOver->MaxCount();
    m_threads->cidRelay.AllowBacklog(backlog * kMostCidLinesOfMessage);
    m_threads->kyr2000Relay.AllowBacklog(backlog);
    if (m_handOver->Run(consumers))
        emit MessagesChanged();
}

void ReceiverEngine::RunEverySecond()
{
    m_handOver->TakeStationTables();
    m_handOver->PassOnLastWords();
    m_devices = m_sessions.DeviceSessions_Snapshot();
    emit DevicesChanged();
}
