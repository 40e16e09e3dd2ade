#include "station/database/schema/conversions/mail_filter_conversion.h"

#include "common/device_codes.h"
#include "station/core/records/mess_filter.h"
#include "station/database/maintenance.h"

#include <map>

namespace {

constexpr int kListCount = 4;
constexpr quint32 kNotificationsOn = 0x100;
constexpr quint32 kFirstListOn = 0x1000;

QString FilterColumn(int list)
{
    return QString("FBCK_M_CS_FILTERFORMAIL_%1").arg(list);
}

s_MessFilter ReadFilter(const Row& row, int list)
{
    const QString column = FilterColumn(list);
    MessFilterTexts texts{row.Text(column + "_N"), row.Text(column + "_L")};
    if (texts.classes.isEmpty() && texts.kinds.isEmpty())
        texts.classes = row.Text(column);
    return MessFilter_ParseTexts(texts);
}

void ConvertObject(Database& db, const Row& row, TimeKey changeTime)
{
    std::map<int, s_MessFilter> filters;
    bool changed = false;
    for (int list = 1; list <= kListCount; ++list) {
        if ((row.Mask("FBCK_FLAGS32") & (kFirstListOn << (list - 1))) == 0)
            continue;
        s_MessFilter& filter = filters[list] = ReadFilter(row, list);
        changed |= !filter.classes.test(kMessContactId - 1);
        filter.classes.set(kMessContactId - 1);
    }
    if (!changed)
        return;

    for (const auto& [list, filter] : filters) {
        // The kinds are written too: an old-form text holds them, and is no longer read once _N is filled.
        const MessFilterTexts texts = MessFilter_BuildTexts(filter);
        db.Execute(QString("update OBJZ_FEEDBACK set %1_N = ?, %1_L = coalesce(nullif(%1_L, ''), ?) "
                           "where NOMER = ? and RAZDEL = ?")
                       .arg(FilterColumn(list)),
                   {texts.classes, texts.kinds, row.Value("NOMER"), row.Value("RAZDEL")});
    }
    db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ? where NOMER = ? and RAZDEL = ?",
               {changeTime, row.Value("NOMER"), row.Value("RAZDEL")});
}

} // namespace

void DB_FeedbackMailFilters_AddType93(Database& db)
{
    QString columns = "NOMER, RAZDEL, FBCK_FLAGS32";
    for (int list = 1; list <= kListCount; ++list)
        columns += QString(", %1, %1_N, %1_L").arg(FilterColumn(list));

    Transaction transaction(db);
    const TimeKey changeTime = NextChangeTimeOfTable(db, "OBJECTS");
    for (const Row& row : db.Query("select " + columns + " from OBJZ_FEEDBACK")) {
        if (row.Mask("FBCK_FLAGS32") & kNotificationsOn)
            ConvertObject(db, row, changeTime);
    }
    transaction.Commit();
}
