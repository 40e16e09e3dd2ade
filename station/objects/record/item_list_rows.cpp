#include "station/objects/record/item_list_rows.h"

#include "station/database/connection.h"

#include <algorithm>

namespace {

SqlValue Cut(const QString& text)
{
    return SqlCut(text, kItemTextLength);
}

/// `values` gives an item's values for `columns`, the first of which is the key of the list.
template <typename List, typename Values>
void ReplaceRows(Database& db, const char* table, const char* columns, s_ObjAddr key, const List& list, Values values)
{
    // Most saves leave the list as it was, and a client in another town waits for every row.
    const QString stored = QString("select %1 from %2 where NOMER=? and RAZDEL=? order by 1").arg(columns, table);
    const auto isSame = [&](const Row& row, const auto& entry) { return row.Values() == values(entry.second); };
    if (std::ranges::equal(db.Query(stored, {key.NOMER, key.RAZDEL}), list, isSame))
        return;

    Transaction transaction(db);
    db.Execute(QString("delete from %1 where NOMER=? and RAZDEL=?").arg(table), {key.NOMER, key.RAZDEL});
    for (const auto& [itemKey, item] : list) {
        SqlParams row = values(item);
        row.insert(row.end(), {key.NOMER, key.RAZDEL});
        db.Execute(
            QString("insert into %1 (%2, NOMER, RAZDEL) values (%3)").arg(table, columns, SqlPlaceholders(row.size())),
            row);
    }
    transaction.Commit();
}

} // namespace

void ObjZoneTexts_SaveToBase(Database& db, s_ObjAddr key, const ObjAddEventsList& list)
{
    constexpr auto kColumns = "ZONE, BREAK_TEXT, BREAK_COLOR, BREAK_QUIT, RESTORE_TEXT, RESTORE_COLOR, RESTORE_QUIT";
    ReplaceRows(db, "OBJZ_ADD_EVE_NEW", kColumns, key, list, [](const s_ObjAddEventItem& item) {
        const auto& [zone, onBreak, onRestore] = item;
        return SqlParams{
            zone, Cut(onBreak.text), onBreak.color, onBreak.quit, Cut(onRestore.text), onRestore.color, onRestore.quit};
    });
}

void ObjUsers_SaveToBase(Database& db, s_ObjAddr key, const s_RespPersonList& list)
{
    constexpr auto kColumns = "UID_IN_DEVICE, NAME, USERNUM_FORDEV, SER_MOBILE_ALARM_BUT, "
                              "PHONE_1, PHONE_2, PHONE_3, PHONE_4, PHONE_5";
    ReplaceRows(db, "RESPONSIBLE_PERSON", kColumns, key, list, [](const s_ResponsiblePersonItem& person) {
        SqlParams row{person.UID_IN_DEVICE, Cut(person.NAME), person.USERNUM_FORDEV, person.SER_MOBILE_ALARM_BUT};
        for (const QString& phone : person.phones)
            row.push_back(Cut(phone));
        return row;
    });
}

void ObjImei_SaveToBase(Database& db, s_ObjAddr key, const ObjImeiList& list)
{
    ReplaceRows(db, "IMEI_OF_OBJECT", "IMEI, IN_USE", key, list, [](const s_ObjImeiItem& item) {
        return SqlParams{item.IMEI, item.IN_USE};
    });
}
