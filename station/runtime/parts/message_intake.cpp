#include "station/runtime/parts/message_intake.h"

#include "platform/process.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

namespace {

// The windows get their turn between two ticks, however many messages wait.
constexpr auto kTickBudget = 300ms;
// Enough for full queues: it only ends a stop that new messages would keep going for ever.
constexpr auto kStopBudget = 15min;
constexpr std::size_t kFloodBacklog = 1000;

} // namespace

MessageIntake::MessageIntake(const StationContext& station) : StationPart(station)
{
    station.hub.Every(Hub::kTick, During::WorkOrLoader, [this] { TakeIntake(kTickBudget); });
    station.hub.Every(1s, During::WorkOrLoader, [this] {
        m_station.processor.Tick();
        if (m_reportPause.IsExpired())
            ReportOverflows();
        TidyUpAfterFlood();
    });
    station.hub.Every(10s, During::WorkOrLoader, [this] { LogShownOnly(); });
}

void MessageIntake::TakeWhatIsLeft()
{
    m_station.state.m_msgKindHold.SetAllOff();
    TakeIntake(kStopBudget);

    ReportOverflows();
    LogShownOnly();
    if (const std::size_t left = Backlog(); left > 0)
        qWarning("stop: messages received but not processed: %zu", left);
}

std::size_t MessageIntake::Backlog() const
{
    std::size_t count = 0;
    for (const Source& source : m_sources)
        count += source.size();
    return count;
}

/// A waiting message takes most of a kilobyte, so a flood leaves hundreds of megabytes behind.
void MessageIntake::TidyUpAfterFlood()
{
    const bool flooded = Backlog() > kFloodBacklog;
    if (std::exchange(m_flooded, flooded) && !flooded)
        platform::ReturnFreedMemory();
}

/// Before the first message that comes after it.
void MessageIntake::NoticeSleep()
{
    const auto slept = platform::TimeAsleep() - m_asleep;
    if (slept < 1s)
        return;
    m_asleep += slept;
    CountSleep(m_station.data.m_Objects, slept);
    const auto minutes = std::chrono::ceil<std::chrono::minutes>(slept).count();
    m_station.ui.Notify({.text = QString("Компьютер спал %1 мин. Станция в это время не принимала тревог!\n\n"
                                         "Отключите спящий режим в настройках питания.")
                                     .arg(minutes),
                         .severity = Severity::Error});
}

void MessageIntake::TakeIntake(std::chrono::milliseconds budget)
{
    NoticeSleep();
    if (m_station.state.IsServer() && !m_station.processor.AcceptsDeviceMessages())
        return;
    const MessageProcessor::IntakePass pass(m_station.processor);
    const s_TickTimer time(budget);
    for (bool tookAny = true; tookAny && !time.IsExpired();) {
        tookAny = false;
        for (const Source& source : m_sources) {
            const bool took = source.takeOne();
            tookAny = tookAny || took;
            if (took && m_station.state.m_phase == Phase::LoaderOnly)
                ++m_shownOnly;
        }
    }
}

void MessageIntake::LogShownOnly()
{
    if (m_shownOnly > 0)
        qWarning("no operator: messages shown in the Loader but not journaled: %zu", std::exchange(m_shownOnly, 0));
}

void MessageIntake::ReportOverflows()
{
    std::size_t dropped = 0;
    for (const Source& source : m_sources)
        dropped += source.takeDroppedCount();
    if (dropped == 0)
        return;
    m_reportPause.Restart();
    qWarning("overflow: messages lost from the intake queues: %zu", dropped);
    m_station.ui.Notify(
        {.text = QString("Очередь принятых сообщений переполнена.\r\nПотеряно сообщений: %1").arg(dropped),
         .severity = Severity::Error});
}
