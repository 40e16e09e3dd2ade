#include "station/notify/fire_monitoring.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/notify/http/fire_mon_rows.h"
#include "station/objects/event_sink.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"

namespace {

constexpr auto kReloadProgressDelay = 6s;

/// The import of all objects is the longest.
constexpr auto kLongestSave = 1h;

constexpr auto kDisconnected = "M_FIREMONITORING_SER_CONNECTED=0";
constexpr auto kJustLost = "M_FIREMONITORING_SER_CONNECTED=0, M_FIREMONITORING_SER_TRIG_LOST=1";
constexpr auto kJustRestored = "M_FIREMONITORING_SER_CONNECTED=1, M_FIREMONITORING_SER_TRIG_GOOD=1";

/// A failure here is not shown: the next period tries again.
bool Attempt(const std::function<void()>& work)
{
    return bool(TryDatabase(work));
}

TimeKey NextChangeTime(Database& db)
{
    return NextChangeTimeInBase(db, WatchedTable::SharedSettings);
}

/// The new change time makes every workstation reload the row.
bool UpdateSharedRow(Database& db, const QString& assignments)
{
    return Attempt([&] {
        db.Execute("update INTER_WS_SETTS set " + assignments + ", LASTCHANGETIME_UTC=?, DELETED_MARK=0",
                   {NextChangeTime(db)});
    });
}

/// What could not be marked stays for the next call.
template <typename Item, typename Mark>
void MarkStream(FireMonStream<Item>& stream, Mark mark)
{
    const std::vector<Item> sent = stream.sent.Copy();
    if (!sent.empty() && Attempt([&] { mark(sent); }))
        stream.sent.Take(sent.size());
}

} // namespace

FireMonitoring::FireMonitoring(StationState& state, ReferenceData& data, SystemEventSink& events,
                               ClientPresence isClientConnected)
    : m_state(state), m_data(data), m_events(events), m_isClientConnected(std::move(isClientConnected)),
      m_client(data.m_FireMonConnSetts, data.m_FireMonConnected)
{
    QObject::connect(&data.m_Objects, &CZV3ObjectsList::ObjectMoved, &m_connections,
                     [this](s_ObjAddr from, s_ObjAddr to) {
                         if (!to.IsNull())
                             m_client.Renumber(from, to);
                     });
}

void FireMonitoring::Start(bool canExchange)
{
    // The receiver needs a moment to call, or every restart would make the clients show it as gone.
    m_indicatorsTimer.Restart();
    if (m_state.m_edition != Edition::Plus)
        return;
    ResumeFromRecordedState();
    m_absence.Restart();
    if (!canExchange)
        return;
    m_client.SetThisWorkstation(m_state.Workstation());
    m_client.StartThread();
    Attempt([this] {
        m_objectTimes = FireMonObjectTimes(m_state.m_db, ShiftTimeKey(m_client.Objects().mark, -kLongestSave));
    });
}

void FireMonitoring::Stop()
{
    m_client.StopThread();
    if (m_state.m_db.IsOpen())
        MarkSent();
}

void FireMonitoring::FireMon_SelectAndMarkSent()
{
    m_client.SetThisWorkstation(m_state.Workstation());
    if (!IsStarted())
        return;
    if (m_state.IsServer() && m_indicatorsTimer.RestartIfExpired())
        PublishIndicators();
    if (m_state.m_edition != Edition::Plus)
        return;

    const s_FireMonConnSetts settings = m_data.m_FireMonConnSetts.Get();
    if (m_state.IsServer() && m_watchTimer.RestartIfExpired())
        WatchExchangeWorkstation(settings);
    if (!m_exchangeTimer.RestartIfExpired())
        return;
    RecordExchangeState(settings);
    MarkSent();
    if (m_client.IsActive()) {
        SelectObjects();
        SelectEvents();
    } else {
        m_lastSelectedId.reset();
    }
}

bool FireMonitoring::CheckSomeChangesInDB_and_Reload(OperatorInterface& ui)
{
    if (!IsStarted())
        return false;
    const auto progress = ui.StartProgress({.delay = kReloadProgressDelay, .stopEnabled = false});
    if (!PollAndReloadTables(m_data, m_state, ui, progress.get()))
        return false;
    m_mayHaveLateObjects = true;
    TakeFireMonTriggers();
    return true;
}

void FireMonitoring::TakeFireMonTriggers()
{
    if (!m_state.IsServer() || !m_events.AcceptsSystemEvents())
        return;
    const auto take = [this](bool& seen, SystemEventCode code, const QString& column) {
        if (!std::exchange(seen, false))
            return;
        m_events.ProMes_MakeSystemEvent(code, kControlPanelAddr, false);
        UpdateSharedRow(m_state.m_db, column + "=0");
    };
    const auto takeLoss = [&] {
        take(m_data.m_FireMonTrigLost, kSysFireMonitoringLost, "M_FIREMONITORING_SER_TRIG_LOST");
    };

    // When both have happened since the last look, the journal must end with the one that holds now.
    if (m_data.m_FireMonConnected.Get())
        takeLoss();
    take(m_data.m_FireMonTrigGood, kSysFireMonitoringRestored, "M_FIREMONITORING_SER_TRIG_GOOD");
    takeLoss();
}

bool FireMonitoring::IsStarted() const
{
    return m_state.m_phase.IsStarted() && m_state.m_db.IsOpen();
}

/// Only changes are recorded, so the exchange starts from what the other workstations believe. The service may have
/// gone while the station was down, and the server may have given this workstation up meanwhile.
void FireMonitoring::ResumeFromRecordedState()
{
    if (!m_state.m_db.IsOpen())
        return;
    Attempt([this] {
        m_FireMonLastWrittenOk =
            m_state.m_db.QueryInt("select M_FIREMONITORING_SER_CONNECTED from INTER_WS_SETTS") != 0;
        m_FireMonWsConnected = m_FireMonLastWrittenOk;
        m_data.m_FireMonConnected.Set(m_FireMonLastWrittenOk);
    });
}

void FireMonitoring::PublishIndicators()
{
    const IndicatorsForClients& now = m_data.m_IndicForCli;
    Attempt([&] {
        m_state.m_db.Execute(
            "update INTER_WS_SETTS set INDIC_FOR_CLI_IPRECEIVER_ON=?, INDIC_FOR_CLI_PRIVCABINET_ON=?, "
            "INDIC_FOR_CLI_MODEM_ON=?, LASTCHANGETIME_UTC=?, DELETED_MARK=0 "
            "where INDIC_FOR_CLI_IPRECEIVER_ON is distinct from ? or INDIC_FOR_CLI_PRIVCABINET_ON is distinct from ? "
            "or INDIC_FOR_CLI_MODEM_ON is distinct from ?",
            {now.ipReceiverOn, now.privCabinetOn, now.modemOn, NextChangeTime(m_state.m_db), now.ipReceiverOn,
             now.privCabinetOn, now.modemOn});
    });
}

/// A workstation that has left the network cannot report that its exchange has ended, so the server does.
void FireMonitoring::WatchExchangeWorkstation(const s_FireMonConnSetts& settings)
{
    if (!settings.on || settings.workstation == m_state.Workstation())
        return;
    if (m_isClientConnected(settings.workstation)) {
        m_FireMonWsConnected = true;
        m_absence.Restart();
    } else if (m_absence.IsExpired() &&
               UpdateSharedRow(m_state.m_db, m_FireMonWsConnected ? kJustLost : kDisconnected)) {
        m_FireMonWsConnected = false;
    }
}

void FireMonitoring::RecordExchangeState(const s_FireMonConnSetts& settings)
{
    // Where no exchange is meant to run the state is only a copy of the row, and its change is no news.
    if (!settings.on || settings.workstation != m_state.Workstation()) {
        m_FireMonLastWrittenOk = m_data.m_FireMonConnected.Get();
        return;
    }
    if (!m_client.IsRunning())
        m_data.m_FireMonConnected.Set(false);
    const bool ok = m_data.m_FireMonConnected.Get();
    if (ok != m_FireMonLastWrittenOk && !UpdateSharedRow(m_state.m_db, ok ? kJustRestored : kJustLost))
        return;
    m_FireMonLastWrittenOk = ok;
    m_FireMonWsConnected = ok;
}

void FireMonitoring::MarkSent()
{
    Database& db = m_state.m_db;
    MarkStream(m_client.Objects(), [&](const auto& sent) {
        const TimeKey mark = m_client.Objects().mark;
        MarkFireMonObjectsSent(db, sent, mark);
        m_objectTimes.insert(mark);
    });
    MarkStream(m_client.Events(), [&](const auto& sent) { MarkFireMonEventsSent(db, sent); });
}

void FireMonitoring::SelectObjects()
{
    auto& stream = m_client.Objects();
    // What has been sent but not marked would look like a late change.
    if (!stream.queue.IsEmpty() || !stream.sent.IsEmpty())
        return;
    Attempt([&] {
        auto batch = SelectFireMonObjects(m_state.m_db, stream.mark, m_data.m_a_ObjectTypes);
        if (batch.empty() && m_mayHaveLateObjects)
            batch = LateObjects();
        for (const s_FireMonObjectDescribe& object : batch)
            m_objectTimes.insert(object.time);
        stream.queue.PushAll(std::move(batch));
    });
}

/// A save takes its change time when it begins. By its end the service may have had newer changes.
std::vector<s_FireMonObjectDescribe> FireMonitoring::LateObjects()
{
    const TimeKey oldest = ShiftTimeKey(m_client.Objects().mark, -kLongestSave);
    std::vector<s_FireMonObjectDescribe> late;
    for (const TimeKey time : FireMonObjectTimes(m_state.m_db, oldest)) {
        if (!m_objectTimes.contains(time))
            std::ranges::move(SelectFireMonObjects(m_state.m_db, time - 1, m_data.m_a_ObjectTypes, time),
                              std::back_inserter(late));
    }
    m_mayHaveLateObjects = false;
    m_objectTimes.erase(m_objectTimes.begin(), m_objectTimes.upper_bound(oldest));
    return late;
}

void FireMonitoring::SelectEvents()
{
    auto& stream = m_client.Events();
    // What has been sent but not marked would be selected again.
    if (!m_client.TakesEvents() || !stream.sent.IsEmpty())
        return;
    Attempt([&] {
        if (!m_lastSelectedId)
            m_lastSelectedId = LastSentFireMonEvent(m_state.m_db);
        auto batch = SelectFireMonEvents(m_state.m_db, stream.mark, *m_lastSelectedId);
        for (const s_FireMonObjectEvent& event : batch)
            m_lastSelectedId = std::max(*m_lastSelectedId, event.messageId);
        stream.queue.PushAll(std::move(batch));
    });
}
