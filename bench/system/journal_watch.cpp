#include "bench/system/journal_watch.h"

#include "bench/system/devices.h"
#include "bench/system/site.h"

JournalWatch::JournalWatch(Site& site) : m_site(site), m_idBefore(site.NewestRowId()) {}

qint64 JournalWatch::RowCount() const
{
    return m_site.NewestRowId() - m_idBefore;
}

void JournalWatch::Read()
{
    // Up to a row that is known to be there: a query that overtook a commit could see its later rows only.
    const qint64 newestId = m_site.NewestRowId();
    const auto now = RealClock::now();
    m_site.Db().ForEach(
        "select NOMER, DATAWORD from MESS_LOG where MESSAGE_ID between ? and ? and CREATED_BY_IP_RECEIVER = 1",
        {m_lastReadId + 1, newestId}, [&](const Row& row) {
            if (!m_seen.emplace(AlarmNumberOf(row.Int(0), row.Int(1)), now).second)
                ++m_doubled;
        });
    m_lastReadId = newestId;
}

std::optional<RealClock::time_point> JournalWatch::SeenAt(int alarmNumber) const
{
    const auto found = m_seen.find(alarmNumber);
    return found == m_seen.end() ? std::nullopt : std::optional(found->second);
}
