#pragma once

#include "station/notify/http/fire_mon_client.h"

#include <QObject>

#include <functional>

class OperatorInterface;
class ReferenceData;
class StationState;
class SystemEventSink;

/// The GUI thread's side of the exchange with the municipal fire-monitoring service, and of what the workstations tell
/// each other through INTER_WS_SETTS: the state of that exchange and the server's indicators.
/// Every workstation of both editions has one, whether the exchange is started or not.
class FireMonitoring {
public:
    /// On the server: whether the station server is on and the client of that number is connected to it.
    using ClientPresence = std::function<bool(quint8 workstation)>;

    FireMonitoring(StationState& state, ReferenceData& data, SystemEventSink& events, ClientPresence isClientConnected);

    /// Only a station that was started with "-sc" can exchange. Does nothing in the basic edition.
    void Start(bool canExchange = true);
    /// Breaks off the request under way. Call it before the database closes.
    void Stop();

    /// Every 100 ms. On the server it publishes `m_IndicForCli` of the reference data.
    void FireMon_SelectAndMarkSent();

    /// Reloads what has changed in the database, under a progress window that shows only when that takes long, and then
    /// takes the triggers. False when the station does not work or the reload failed.
    bool CheckSomeChangesInDB_and_Reload(OperatorInterface& ui);
    /// After a reload, on the server: journals the loss and the return of the service that some workstation has noted.
    void TakeFireMonTriggers();
    /// Those since the last call.
    std::vector<FireMonRefusal> TakeRefusals() { return m_client.Refusals().Take(); }

private:
    bool IsStarted() const;
    void ResumeFromRecordedState();
    void PublishIndicators();
    void WatchExchangeWorkstation(const s_FireMonConnSetts& settings);
    void RecordExchangeState(const s_FireMonConnSetts& settings);
    void MarkSent();
    void SelectObjects();
    std::vector<s_FireMonObjectDescribe> LateObjects();
    void SelectEvents();

    StationState& m_state;
    ReferenceData& m_data;
    SystemEventSink& m_events;
    const ClientPresence m_isClientConnected;

    s_TickTimer m_indicatorsTimer = s_TickTimer::Expired(5s);
    s_TickTimer m_watchTimer = s_TickTimer::Expired(10s);
    s_TickTimer m_exchangeTimer = s_TickTimer::Expired(1s);
    /// After a start of the server its clients need a while to come back.
    s_TickTimer m_absence{1min};
    bool m_FireMonWsConnected = true;
    bool m_FireMonLastWrittenOk = false;
    /// The last row that was sent, then the highest one handed to the client. A newer row goes out even when its time
    /// is not above the mark: it was written within the same millisecond, or the clock was set back. Unset while no
    /// exchange runs, since what the client then holds is dropped.
    std::optional<qint64> m_lastSelectedId;
    /// The objects' change times that the database is known to hold. An older one that joins them came late.
    std::set<TimeKey> m_objectTimes;
    bool m_mayHaveLateObjects = false; ///< Since the last reload.

    CThread_FIREMONITORING_client m_client;
    QObject m_connections;
};
