#include "station/objects/storage/bulk_edit.h"

#include "station/database/connection.h"
#include "station/objects/record/feedback_props.h"
#include "station/objects/reload/change_list.h"

namespace {

constexpr qint32 kWholeColumn = 0;

struct BulkColumn {
    const char* table;
    const char* column;
    qint32 bit;
    const char* offText;
    const char* onText; ///< For every value but 0.
};

/// In the order of BulkProperty.
constexpr BulkColumn kColumns[] = {
    {"OBJECTS", "USE_TECHNIC", kWholeColumn, "отключить техника", "включить техника"},
    {"OBJECTS", "TECHNIC_NUM", kWholeColumn, "", "назначить номер техника равным %1"},
    {"OBJZ_FEEDBACK", "FBCK_FLAGS32", kFbckNotifyTechnician, "убрать отправку СМС на телефон/почту техника",
     "включить отправку СМС на телефон/почту техника"},
    {"OBJECTS", "IS_DOLZHNIK", kWholeColumn, "отключить свойство \"Должник\"", "включить свойство \"Должник\""},
    {"OBJECTS", "CHANCTRL_ON", kWholeColumn, "включить важность = обычный объект", "включить важность = важный объект"},
    {"OBJECTS", "HARD_PERIODICS", 1, "отключить \"Всегда показывать охранные\"",
     "включить \"Всегда показывать охранные\""},
    {"OBJECTS", "HARD_PERIODICS", 2, "отключить \"Всегда показывать тестовые\"",
     "включить \"Всегда показывать тестовые\""},
};

} // namespace

QString BulkEditText(const BulkEdit& edit)
{
    const BulkColumn& target = kColumns[int(edit.property)];
    return QString(edit.value != 0 ? target.onText : target.offText).replace("%1", QString::number(edit.value));
}

void ApplyBulkEdit(Database& db, const BulkEdit& edit)
{
    const auto& [table, column, bit, offText, onText] = kColumns[int(edit.property)];
    Transaction transaction(db);
    if (bit == kWholeColumn) {
        db.Execute(QString("update %1 set %2=?").arg(table, column), {edit.value});
    } else {
        db.Execute(QString("update %1 set %2=bin_or(bin_and(coalesce(%2, 0), cast(? as integer)), cast(? as integer))")
                       .arg(table, column),
                   {~bit, edit.value != 0 ? bit : 0});
    }
    db.Execute("update OBJECTS set LASTCHANGETIME_UTC=?", {NextChangeTimeInBase(db, WatchedTable::Objects)});
    transaction.Commit();
}
