#pragma once

#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"
#include "station/events/journal/insert_record.h"

#include <deque>
#include <vector>

struct EventContext;

/// New journal rows on their way into the database. A commit takes as long as dozens of inserts, so rows are collected
/// here and no transaction is open between them. Whatever the database does not take at once is noted in a file.
class JournalRowQueue {
public:
    static constexpr std::size_t kRowsPerCommit = 100;
    /// Beyond this, the oldest of the rows that wait for the database are left to the file alone.
    static constexpr std::size_t kMaxWaitingRows = 100000;
    static constexpr auto kFailureLog = "LOG/unwritten_messages.log";

    explicit JournalRowQueue(EventContext& context) : m_context(context) {}
    ~JournalRowQueue();

    void Add(JournalInsert row);
    bool HoldsAlarms() const;
    bool HasFullBatch() const { return m_rows.size() >= kRowsPerCommit; }
    /// Writes what has been collected and returns the id of the last row, or 0. Does not try during an outage.
    qint64 Commit();
    /// Tries whether an outage is over.
    void Retry();

private:
    struct Attempt {
        qint64 id = 0;
        QString refusal = {};
    };

    qint64 WriteAll();
    std::vector<Attempt> WriteBatch();
    void BeginOutage(const QString& reason);
    void ReportRefusal(const JournalInsert& row, const QString& reason);
    void LogGivenUp();

    EventContext& m_context;
    std::deque<JournalInsert> m_rows;
    std::optional<QString> m_outage; ///< Why the database takes nothing.
    std::size_t m_givenUp = 0;       ///< Rows that will never be written and have not been counted in the log yet.
    s_TickTimer m_refusalNotices = s_TickTimer::Expired(1min);
};
