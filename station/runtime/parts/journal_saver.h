#pragma once

#include "common/threads/tick_timer.h"
#include "platform/result.h"
#include "station/events/archive/journal_archiving.h"
#include "station/events/processing_record.h"
#include "station/runtime/hub.h"

#include <QObject>

#include <deque>
#include <memory>

class Banner;

/// Moves the journal's old rows into archive files, when it has filled up and at an operator's request.
/// A full journal takes many seconds, so that is done on another thread while alarms go on being shown.
class JournalSaver : public QObject, public StationPart {
    Q_OBJECT

public:
    explicit JournalSaver(const StationContext& station);
    ~JournalSaver() override;

    /// The configurator operator's save; it waits in the event loop and tells how it went. False on a client.
    bool SaveEventJournalToFile(quint32 rowsToKeep);

    /// Breaks off a save that has not come to deleting, and waits for one that has.
    void StopInput() override;
    void EndWork() override;

signals:
    /// Rows have left the database, so the clients must load their journals anew.
    void Saved();

private:
    struct Job;

    bool MaySave() const;
    void SaveIfFull();
    /// `event` is journaled when any rows have been saved.
    void Begin(quint32 rowsToKeep, const s_MessForProcessing& event);
    /// False when the program is ending.
    bool WaitUntilIdle();
    void FinishIfDone();
    void TakeOver(const ArchivedRows& archived, const s_MessForProcessing& event);
    void TellOfDefaultFolder(const QString& chosen);
    void TellOfUnacknowledged();
    void ReportFailure(const QString& reason, bool automatic);
    void JournalSaves();
    void ShowBriefly(const QString& text);

    std::unique_ptr<Job> m_job; ///< While a save is under way.
    bool m_lastSucceeded = false;
    std::deque<s_MessForProcessing> m_events;
    s_TickTimer m_retryPause = s_TickTimer::Expired(1min);
    QString m_reportedFailure;
    quint32 m_unacknowledgedSaved = 0; ///< Not yet told to the operator.
    s_TickTimer m_unacknowledgedPause = s_TickTimer::Expired(1h);
    std::unique_ptr<Banner> m_banner;
    platform::Timer m_bannerTimer;
};
