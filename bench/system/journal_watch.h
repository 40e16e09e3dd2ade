#pragma once

#include "bench/system/stopwatch.h"

#include <QtGlobal>

#include <unordered_map>

class Site;

/// Follows the numbered alarms that the station commits from now on.
class JournalWatch {
public:
    explicit JournalWatch(Site& site);

    /// The rows written since the watch began. It reads one row, and so does not disturb a station at full speed.
    qint64 RowCount() const;
    /// Reads the rows that are new since the last call.
    void Read();

    /// Of the rows read.
    int AlarmCount() const { return int(m_seen.size()); }
    int DoubledCount() const { return m_doubled; }
    std::optional<RealClock::time_point> SeenAt(int alarmNumber) const;

private:
    Site& m_site;
    const qint64 m_idBefore;
    qint64 m_lastReadId = m_idBefore;
    std::unordered_map<int, RealClock::time_point> m_seen;
    int m_doubled = 0;
};
