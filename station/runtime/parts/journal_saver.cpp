#include "station/runtime/parts/journal_saver.h"

#include "common/threads/event_wait.h"
#include "platform/leave_behind.h"
#include "station/core/operator_interface.h"
#include "station/database/message_hold.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"

#include <QDebug>

#include <future>

namespace {

/// Deleting a million rows takes less.
constexpr auto kStopPatience = 30s;

} // namespace

struct JournalSaver::Job {
    Job(const ArchiveOrder& order, const s_MessForProcessing& event)
        : event(event), outcome(std::async(std::launch::async, ArchiveJournal, order, stop.get_token()))
    {
    }

    const s_MessForProcessing event;
    std::stop_source stop;
    std::future<Result<ArchivedRows>> outcome;
};

JournalSaver::JournalSaver(const StationContext& station)
    : StationPart(station), m_bannerTimer([this] { m_banner.reset(); })
{
    station.hub.Every(Hub::kTick, During::Work, [this] { FinishIfDone(); });
    station.hub.Every(1s, During::Work, [this] {
        JournalSaves();
        TellOfUnacknowledged();
        SaveIfFull();
    });
}

JournalSaver::~JournalSaver() = default;

bool JournalSaver::SaveEventJournalToFile(quint32 rowsToKeep)
{
    if (!WaitUntilIdle() || !MaySave())
        return false;
    s_MessForProcessing event(kMessKindSystem, kSysJournalSavedByOperator);
    event.m_Operator = m_station.state.m_configuratorOperator;
    Begin(rowsToKeep, event);
    return WaitUntilIdle() && m_lastSucceeded;
}

void JournalSaver::StopInput()
{
    std::unique_ptr<Job> job = std::move(m_job);
    if (!job)
        return;
    job->stop.request_stop();
    // It hangs when the folder's server is gone, but the last alarms must still be journaled.
    if (job->outcome.wait_for(kStopPatience) != std::future_status::ready)
        return platform::LeaveBehind(std::move(job));
    if (const Result<ArchivedRows> archived = job->outcome.get())
        TakeOver(*archived, job->event);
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
    return !m_job && state.IsServer() && state.IsDataReady();
}

void JournalSaver::SaveIfFull()
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    const bool isFull = m_station.journal.Rows().TotalCount() >= qint64{settings.m_dwdLogAutoSaveValue};
    if (settings.m_bLogAutoSave && isFull && m_retryPause.IsExpired() && MaySave() &&
        !MessageHold::IsHeld(m_station.state) && !m_station.console.IsConfiguratorEditing())
        Begin(settings.m_dwdLogRemainderValue, s_MessForProcessing(kMessKindSystem, kSysJournalAutoSaved));
}

void JournalSaver::Begin(quint32 rowsToKeep, const s_MessForProcessing& event)
{
    m_lastSucceeded = false;
    m_bannerTimer.Stop();
    // A new banner runs the event loop, in which the job may end and show its own.
    m_job = std::make_unique<Job>(ArchiveOrder(m_station.state, rowsToKeep), event);
    auto banner = m_station.ui.ShowBanner("Сохранение\r\nжурнала\r\nсобытий");
    if (m_job)
        m_banner = std::move(banner);
}

bool JournalSaver::WaitUntilIdle()
{
    return WaitInEventLoop(
        [this] {
            FinishIfDone();
            return !m_job;
        },
        24h);
}

void JournalSaver::FinishIfDone()
{
    if (!m_job || m_station.data.m_bReloadRunning || m_job->outcome.wait_for(0s) != std::future_status::ready)
        return;
    const std::unique_ptr<Job> job = std::move(m_job);
    const Result<ArchivedRows> archived = job->outcome.get();
    const bool automatic = job->event.m_wCode == kSysJournalAutoSaved;
    const bool helped = archived && archived->count > 0;
    m_lastSucceeded = bool(archived);
    m_banner.reset();
    if (automatic && !helped)
        m_retryPause.Restart();
    if (!archived)
        return ReportFailure(archived.Reason(), automatic);

    m_reportedFailure.clear();
    TakeOver(*archived, job->event);
    if (helped)
        ShowBriefly(QString("Сохранено записей:\r\n\r\n%1").arg(archived->count));
}

void JournalSaver::TakeOver(const ArchivedRows& archived, const s_MessForProcessing& event)
{
    if (archived.count == 0)
        return;
    if (archived.inDefaultFolder) {
        s_ProgramSettings& settings = m_station.state.m_settings;
        const QString chosen = std::exchange(settings.m_csLogSavePath__, s_ProgramSettings::GetDefaultLogFolder());
        if (const Status saved = settings.SaveLoadJson(true, m_station.data.m_a_SendWays); !saved)
            qWarning().noquote() << "The return to the default log folder was not saved:" << saved.Reason();
        if (!chosen.isEmpty() && chosen != settings.m_csLogSavePath__)
            TellOfDefaultFolder(chosen);
    }
    m_station.journal.DropArchivedRows(archived.lastId, archived.kept);
    m_station.journal.Rows().SetFilterObject({}, false);
    m_events.push_back(event);
    JournalSaves();
    if (archived.waiting > 0)
        qWarning().noquote() << "Rows that waited for acknowledgement are now in" << archived.path << ":"
                             << archived.waiting;
    if (archived.unsentFires > 0)
        qWarning().noquote() << "Events that the fire-monitoring service has not had are now in" << archived.path << ":"
                             << archived.unsentFires;
    m_unacknowledgedSaved += archived.waiting;
    TellOfUnacknowledged();
    emit Saved();
}

void JournalSaver::TellOfDefaultFolder(const QString& chosen)
{
    m_station.ui.Notify({"Папка для файлов журнала недоступна:\n" + chosen +
                         "\n\nТеперь они сохраняются в папку по умолчанию. Прежнюю папку можно снова указать в "
                         "справочниках, на странице «Свойства»."});
}

/// A flood of alarms may fill a short journal every few seconds.
void JournalSaver::TellOfUnacknowledged()
{
    if (m_unacknowledgedSaved == 0 || !m_unacknowledgedPause.RestartIfExpired())
        return;
    m_station.ui.Notify({.text = QString("В журнале слишком много неквитированных сообщений.\r\n\r\n"
                                         "Самые старые из них перенесены в файл сохранённого журнала\r\n"
                                         "и больше не ждут квитирования: %1")
                                     .arg(std::exchange(m_unacknowledgedSaved, 0))});
}

/// The automatic save is tried every minute, but tells each reason only once.
void JournalSaver::ReportFailure(const QString& reason, bool automatic)
{
    if (std::exchange(m_reportedFailure, reason) != reason || !automatic) {
        m_station.ui.Notify(
            {.text = "Ошибка при сохранении журнала событий.\r\n\r\n" + reason, .severity = Severity::Error});
    }
    ShowBriefly("Ошибка при\r\nсохранении\r\nжурнала событий");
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
