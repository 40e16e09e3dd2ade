#pragma once

#include "platform/time/timer.h"
#include "station/runtime/supervision/indicators.h"
#include "station/runtime/supervision/loss_watches.h"

#include <QObject>

#include <vector>

class CabinetLink;
class ReceiverLink;
struct IndicatorsForClients;

/// The links that the supervisor keeps an eye on. The pointers are null in the basic edition.
struct SupervisedLinks {
    s_comport_shared& panel;
    GsmModem& modem;
    ReceiverLink* receiver = nullptr;
    CabinetLink* cabinet = nullptr;
    bool fireMonitoring = false;
};

/// Notices what does not come: silent links, silent objects, missed schedules and alarms that nobody acknowledges.
class Supervisor : public QObject {
    Q_OBJECT

public:
    using IndicatorSource = std::function<void(Indicators&)>;

    /// `remind` sounds the reminder once.
    Supervisor(const StationContext& station, const SupervisedLinks& links, std::function<void()> remind);

    Indicators CurrentIndicators() const;
    /// For a link that fills in its own fields.
    void AddIndicatorSource(IndicatorSource source) { m_sources.push_back(std::move(source)); }

    /// Sounds the reminder if an alarm waits. This also happens every three seconds.
    void Remind();

    /// Ends the refreshes.
    void Close() { m_refresh.Stop(); }

signals:
    /// Every 400 ms, also while the work is stopped, so it can drive the clock too.
    void IndicatorsRefreshed(const Indicators& indicators);
    void LampsChanged();

private:
    IndicatorsForClients OwnStates() const;
    IndicatorState ModemState() const;
    IndicatorState FireMonitoringState() const;
    void RefreshIndicators();

    void TickObjectTimers();
    void CheckSchedules();
    void AwaitLateArmings();
    void ReportMissedSchedules();

    const StationContext m_station;
    const SupervisedLinks m_links;
    const std::function<void()> m_remind;
    PanelWatch m_panelWatch;
    ModemWatch m_modemWatch;
    std::optional<ReceiverWatch> m_receiverWatch;
    std::vector<IndicatorSource> m_sources;
    std::optional<s_TickTimer> m_devicesReturn; ///< From the first check of the schedules.
    bool m_devicesAreBack = false;
    platform::Timer m_refresh;
};
