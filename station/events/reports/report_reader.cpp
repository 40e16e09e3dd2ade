#include "station/events/reports/report_reader.h"

#include "common/threads/event_wait.h"
#include "station/database/station_state.h"

#include <QEventLoop>
#include <QTimer>

namespace {

/// A few milliseconds of work.
constexpr int kRowsAtOnce = 200;

} // namespace

void ReportReader::LetStationWork()
{
    QEventLoop loop;
    QTimer::singleShot(0, &loop, &QEventLoop::quit);
    // Qt starts no more loops once the program has been told to exit.
    m_quitting = loop.exec() < 0;
}

void ReportReader::ForEachElement(const JournalRowSource::AddressTest& isWanted, bool shownRows,
                                  const std::function<void(const CJournalElement&)>& visit)
{
    const JournalSnapshot rows = m_sources.rows.Snapshot(isWanted, shownRows);
    ForEachIndex(rows.count, [&](int row) { visit(rows.elementAtRow(row)); });
}

Status ReportReader::ForEachRow(const QString& sql, const SqlParams& params,
                                const std::function<void(const Row&)>& visit)
{
    std::vector<Row> rows;
    const auto keep = [&](const Row& row) {
        rows.push_back(row);
        return !IsStopped();
    };
    const Status read = TryDatabase([&] {
        if (!m_db.IsOpen())
            m_db.Open(m_sources.state.m_db.Location(), m_sources.state.Account());
        RunBesideEventLoop([&] { m_db.ForEachWhile(sql, params, keep); });
    });
    const Status visited =
        TryDatabase([&] { ForEachIndex(static_cast<int>(rows.size()), [&](int index) { visit(rows[index]); }); });
    return read ? visited : read;
}

void ReportReader::ForEachIndex(int count, const std::function<void(int)>& visit)
{
    for (int first = 0; first < count && !IsStopped(); first += kRowsAtOnce) {
        for (int index = first; index < std::min(first + kRowsAtOnce, count); ++index)
            visit(index);
        LetStationWork();
    }
}
