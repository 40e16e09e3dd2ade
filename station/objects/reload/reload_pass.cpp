#include "station/objects/reload/reload_pass.h"

#include "station/core/operator_interface.h"
#include "station/database/schema/tables.h"

void ReloadPass::SetPercent(int percent) const
{
    if (progress && progress->GetPos() != percent)
        progress->SetPercent(percent);
}

void ReloadPass::ForEachChangedRow(WatchedTable table, const char* columns, const QString& tail,
                                   const RowHandler& apply)
{
    ChangeCounter& counter = changes[table];
    const QString sql = QString("select DELETED_MARK, LASTCHANGETIME_UTC, %1 from %2 where LASTCHANGETIME_UTC > ? %3")
                            .arg(columns, kChangeTrackedTables[static_cast<int>(table)], tail);
    state.m_db.ForEach(sql, {counter.value}, [&](const Row& row) {
        // A row that turns out to be useless counts as loaded too, or the poll would find it for ever.
        counter.Raise(row.Int64("LASTCHANGETIME_UTC"));
        apply(row, row.Bool("DELETED_MARK", true));
    });
    counter.changed = false;
}

std::optional<int> KeyInRange(const Row& row, const char* column, int low, int high)
{
    const auto key = row.Value(column).ToInt64();
    return key && *key >= low && *key <= high ? std::optional(int(*key)) : std::nullopt;
}
