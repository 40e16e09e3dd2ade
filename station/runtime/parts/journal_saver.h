#pragma once

#include "common/tick_timer.h"
#include "platform/result.h"
#include "station/events/processing_record.h"
#include "station/runtime/hub.h"

#include <QObject>

#include <deque>
#include <memory>

class Banner;

/// Moves the journal's old rows into archive files, when it has filled up and at an operator's request.
class JournalSaver : public QObject, public StationPart {
    Q_OBJECT

public:
    explicit JournalSaver(const StationContext& station);
    ~JournalSaver() override;

    /// The configurator operator's save; it tells the operator how it went. False on a client.
    bool SaveEventJournalToFile(quint32 rowsToKeep);

    void EndWork() override;

signals:
    /// Rows have left the database, so the clients must load their journals anew.
    void Saved();

private:
    bool MaySave() const;
    void SaveIfFull();
    /// Returns the number of rows saved; `event` is journaled when there were any.
    Result<quint32> Save(quint32 rowsToKeep, const s_MessForProcessing& event);
    void JournalSaves();
    void ShowBriefly(const QString& text);

    std::deque<s_MessForProcessing> m_events;
    s_TickTimer m_retryPause = s_TickTimer::Expired(1min);
    QString m_reportedFailure;
    std::unique_ptr<Banner> m_banner;
    platform::Timer m_bannerTimer;
};
