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

} // namespace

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
    });
}
