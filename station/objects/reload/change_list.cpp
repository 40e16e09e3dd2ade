#include "station/objects/reload/change_list.h"

#include "station/database/maintenance.h"
#include "station/database/schema/tables.h"

static_assert(std::size(kChangeTrackedTables) == kWatchedTableCount);

namespace {

void ChangeList_CheckOneOutput(ChangeCounter& counter, const Row& row, const QString& output)
{
    if (!row.IsNull(output) && row.Int64(output) > counter.value)
        counter.changed = true;
}

/// Enough for what others save while one save is under way.
constexpr std::size_t kRememberedTimes = 100;

/// The largest tables have a descending index, along which this takes one step for each time.
constexpr auto kTimesOfLargeTable = R"(
    CHANGE_TIME = 9223372036854775807;
    MORE = %2;
    while (MORE > 0) do begin
        select max(LASTCHANGETIME_UTC) from %1 where LASTCHANGETIME_UTC <= :CHANGE_TIME - 1 into :CHANGE_TIME;
        if (CHANGE_TIME is null) then leave;
        suspend;
        MORE = MORE - 1;
    end)";

constexpr auto kTimesOfSmallTable = R"(
    for select first %2 distinct LASTCHANGETIME_UTC from %1 order by 1 desc into :CHANGE_TIME do suspend;)";

QString ChangeTimesQuery()
{
    QString reads;
    for (int table = 0; table < kWatchedTableCount; ++table) {
        const bool isLarge = table == int(WatchedTable::Objects) || table == int(WatchedTable::LampPositions);
        reads += QString("\nTABLE_NUMBER = %1;").arg(table);
        reads += QString(isLarge ? kTimesOfLargeTable : kTimesOfSmallTable)
                     .arg(kChangeTrackedTables[table])
                     .arg(kRememberedTimes);
    }
    return "execute block returns (TABLE_NUMBER integer, CHANGE_TIME bigint) as declare MORE integer; begin " + reads +
           " end";
}

void FindLateChanges(ChangeList& changes, Database& db)
{
    static const QString sql = ChangeTimesQuery();
    std::array<std::vector<TimeKey>, kWatchedTableCount> times;
    db.ForEach(sql, {}, [&](const Row& row) { times.at(row.Int(0)).push_back(row.Int64(1)); });
    for (int table = 0; table < kWatchedTableCount; ++table) {
        TableCounter& counter = changes.m_TABLES_counters[table];
        counter.present = std::move(times[table]);
        counter.FindLateChanges();
    }
}

} // namespace

void TableCounter::FindLateChanges()
{
    const bool remembersAll = loaded.size() < kRememberedTimes;
    for (const TimeKey time : present) {
        if (!remembersAll && time < loaded.back())
            return;
        if (std::ranges::binary_search(loaded, time, std::greater()))
            continue;
        changed = true;
        value = std::min(value, time - 1);
    }
}

TimeKey NextChangeTimeInBase(Database& db, WatchedTable table)
{
    return NextChangeTimeOfTable(db, kChangeTrackedTables[static_cast<int>(table)]);
}

void ChangeList::ResetCounters()
{
    newMessages = {};
    acknowledgements = {};
    m_TABLES_counters = {};
}

void ChangeList_PollNewUids(ChangeList& changes, Database& db, const PollRequest& request)
{
    if (!db.IsOpen())
        return;
    // A lost connection is reported by whoever watches it; the next poll asks the same question again.
    std::ignore = TryDatabase([&] {
        const MessageIdRange range = request.acknowledgements.value_or(MessageIdRange{});
        const auto row = db.QueryRow(
            "select * from pr_GET_NEW_UIDS (?, ?, ?, ?, ?)",
            {range.first, range.last, request.newMessages, request.tables, request.acknowledgements.has_value()});
        if (!row)
            return;
        ChangeList_CheckOneOutput(changes.newMessages, *row, "VAL_1_01");
        ChangeList_CheckOneOutput(changes.acknowledgements, *row, "VAL_3_01");
        int number = 0;
        for (ChangeCounter& counter : changes.m_TABLES_counters)
            ChangeList_CheckOneOutput(counter, *row, QString::asprintf("VAL_2_%02d", ++number));
        if (request.tables)
            FindLateChanges(changes, db);
    });
}
