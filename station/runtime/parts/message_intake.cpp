#include "station/runtime/parts/message_intake.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"

#include <QScopedValueRollback>

namespace {

// The windows get their turn between two ticks, however many messages wait.
constexpr auto kTickBudget = 300ms;
constexpr auto kStopBudget = 10s;

} // namespace

MessageIntake::MessageIntake(const StationContext& station) : StationPart(station)
{
    station.hub.Every(Hub::kTick, [this] { TakeIntake(kTickBudget); });
    station.hub.Every(1s, [this] {
        m_station.processor.Tick();
        ReportOverflows();
    });
}

void MessageIntake::TakeWhatIsLeft()
{
    StationState& state = m_station.state;
    const QScopedValueRollback restart(state.m_bSoftRestart, false);
    state.m_msgKindHold.SetAllOff();
    TakeIntake(kStopBudget);
}

void MessageIntake::TakeIntake(std::chrono::milliseconds budget)
{
    if (m_station.state.IsServer() && !m_station.processor.AcceptsDeviceMessages())
        return;
    const MessageProcessor::IntakePass pass(m_station.processor);
    const s_TickTimer time(budget);
    for (bool tookAny = true; tookAny && !time.IsExpired();) {
        tookAny = false;
        for (const Source& source : m_sources)
            tookAny = source.takeOne() || tookAny;
    }
}

void MessageIntake::ReportOverflows()
{
    if (!m_reportPause.IsExpired())
        return;
    std::size_t dropped = 0;
    for (const Source& source : m_sources)
        dropped += source.takeDroppedCount();
    if (dropped == 0)
        return;
    m_reportPause.Restart();
    m_station.ui.Notify(
        {.text = QString("Очередь принятых сообщений переполнена.\r\nПотеряно сообщений: %1").arg(dropped),
         .severity = Severity::Error});
}
