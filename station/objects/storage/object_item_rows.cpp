// Reads the three item lists of the objects, each from a table of its own.

#include "station/database/connection.h"
#include "station/objects/objects_list.h"
#include "station/objects/storage/object_rows.h"

namespace {

/// The server may be far away, so one query asks for many objects. Its text is always the same, to be kept prepared.
constexpr std::size_t kObjectsPerQuery = 50;
/// Of more objects than this, or than a tenth of all, one pass over a table is faster.
constexpr std::size_t kMostByNumber = 200;

void AddEvent(const Row& row, ObjAddEventsList& list)
{
    ItemsMap_PutIfKeyed(list, {quint8(row.Int("ZONE")),
                               {row.Text("BREAK_TEXT"), quint8(row.Int("BREAK_COLOR")), row.Bool("BREAK_QUIT")},
                               {row.Text("RESTORE_TEXT"), quint8(row.Int("RESTORE_COLOR")), row.Bool("RESTORE_QUIT")}});
}

void AddPerson(const Row& row, s_RespPersonList& list)
{
    ItemsMap32_Put(list, {.UID_IN_DEVICE = quint8(row.Int("UID_IN_DEVICE")),
                          .NAME = row.Text("NAME"),
                          .phones = {row.Text("PHONE_1"), row.Text("PHONE_2"), row.Text("PHONE_3"), row.Text("PHONE_4"),
                                     row.Text("PHONE_5")},
                          .SER_MOBILE_ALARM_BUT = row.Bool("SER_MOBILE_ALARM_BUT"),
                          .USERNUM_FORDEV = quint8(row.Int("USERNUM_FORDEV"))});
}

void AddImei(const Row& row, ObjImeiList& list)
{
    if (const qint64 imei = row.Int64("IMEI"); imei != 0)
        ObjItemsMap_Put4(list, {quint64(imei), row.Bool("IN_USE")});
}

template <typename List>
void LoadList(Database& db, CZV3ObjectsList& objects, const std::set<s_ObjAddr>& addresses, const QString& table,
              List ObjectConfig::*member, void (*add)(const Row&, List&))
{
    // The objects keep their lists until the table has been read to its end.
    std::map<s_ObjAddr, List> lists;
    const auto collect = [&](const Row& row) { add(row, lists[ValidAddressOfRow(row)]); };
    if (addresses.size() > std::min(kMostByNumber, std::size_t(objects.m_a_ConditionsNP_size()) / 10)) {
        db.ForEach("select * from " + table, {}, collect);
    } else {
        const QString sql =
            QString("select * from %1 where NOMER in (%2)").arg(table, SqlPlaceholders(kObjectsPerQuery));
        for (auto next = addresses.begin(); next != addresses.end();) {
            SqlParams numbers;
            for (; next != addresses.end() && numbers.size() < kObjectsPerQuery; ++next)
                numbers.push_back(next->NOMER);
            numbers.resize(kObjectsPerQuery, numbers.back());
            db.ForEach(sql, numbers, collect);
        }
    }

    for (const s_ObjAddr address : addresses) {
        if (CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address))
            object->*member = std::move(lists[address]);
    }
}

} // namespace

void LoadItemLists(Database& db, CZV3ObjectsList& objects, const std::set<s_ObjAddr>& addresses)
{
    LoadList(db, objects, addresses, "OBJZ_ADD_EVE_NEW", &ObjectConfig::m_CItemsList_OBJZ_ADD_EVE_NEW, AddEvent);
    LoadList(db, objects, addresses, "RESPONSIBLE_PERSON", &ObjectConfig::m_CItemsList_RESPONSIBLE_PERSON, AddPerson);
    LoadList(db, objects, addresses, "IMEI_OF_OBJECT", &ObjectConfig::m_CItemsList_IMEI_OF_OBJECT, AddImei);
}
