#include "station/runtime/parts/journal_saver.h"

#include "station/core/operator_interface.h"
#include "station/events/archive/journal_archiving.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/message_hold.h"

namespace {

Notice FailureNotice(const QString& reason)
{
    return {.text = "Ошибка при сохранении журнала событий.\r\n\r\n" + reason, .severity = Severity::Error};
}

} // namespace

JournalSaver::JournalSaver(const StationContext& station)
    : StationPart(station), m_bannerTimer([this] { m_banner.reset(); })
{
    station.hub.Every(1s, [this] {
        JournalSaves();
        SaveIfFull();
    });
}

JournalSaver::~JournalSaver() = default;

bool JournalSaver::SaveEventJournalToFile(quint32 rowsToKeep)
{
    if (!MaySave())
        return false;
    s_MessForProcessing event(kMessKindSystem, kSysJournalSavedByOperator);
    event.m_Operator = m_station.state.m_configuratorOperator;
    const Result<quint32> saved = Save(rowsToKeep, event);
    if (!saved)
        m_station.ui.Notify(FailureNotice(saved.Reason()));
    return bool(saved);
}

void JournalSaver::EndWork()
{
    m_events.clear();
    m_bannerTimer.Stop();
    m_banner.reset();
}

bool JournalSaver::MaySave() const
{
    const StationState& state = m_station.state;
    return state.IsServer() && state.IsDataReady() && !state.m_bSoftRestart;
}

void JournalSaver::SaveIfFull()
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    const bool isFull = m_station.journal.Rows().TotalCount() >= qint64{settings.m_dwdLogAutoSaveValue};
    if (!settings.m_bLogAutoSave || !isFull || !m_retryPause.IsExpired() || !MaySave() ||
        MessageHold::IsHeld(m_station.state) || m_station.console.IsConfiguratorEditing())
        return;

    const Result<quint32> saved =
        Save(settings.m_dwdLogRemainderValue, s_MessForProcessing(kMessKindSystem, kSysJournalAutoSaved));
    // Every attempt holds up the alarms, so one that has not helped is not repeated at once.
    if (!saved || *saved == 0)
        m_retryPause.Restart();
    if (!saved && saved.Reason() != m_reportedFailure)
        m_station.ui.Notify(FailureNotice(saved.Reason()));
    m_reportedFailure = saved.Reason();
}

Result<quint32> JournalSaver::Save(quint32 rowsToKeep, const s_MessForProcessing& event)
{
    const Result<ArchivedRows> archived = [&] {
        const MessageHold hold(m_station.state);
        const auto banner = m_station.ui.ShowBanner("Сохранение\r\nжурнала\r\nсобытий");
        return ArchiveJournal(m_station.state, m_station.data, rowsToKeep);
    }();
    if (!archived) {
        ShowBriefly("Ошибка при\r\nсохранении\r\nжурнала событий");
        return Failure{archived.Reason()};
    }

    m_station.journal.Rows().SetFilterObject({}, false);
    m_station.journal.Reload();
    if (archived->count > 0) {
        m_events.push_back(event);
        JournalSaves();
        ShowBriefly(QString("Сохранено записей:\r\n\r\n%1").arg(archived->count));
        emit Saved();
    }
    return archived->count;
}

void JournalSaver::JournalSaves()
{
    if (!m_station.processor.AcceptsSystemEvents())
        return;
    for (s_MessForProcessing& event : std::exchange(m_events, {}))
        m_station.processor.ProMes_ProcessIncomingMessage(event);
}

void JournalSaver::ShowBriefly(const QString& text)
{
    m_banner = m_station.ui.ShowBanner(text);
    m_bannerTimer.StartOnce(1s);
}
