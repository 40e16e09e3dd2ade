#include "station/notify/http/fire_mon_rows.h"

#include "station/database/connection.h"

namespace {

constexpr std::size_t kObjectsPerBatch = 500;
constexpr std::size_t kEventsPerBatch = 2500;

/// `sql` orders its rows by time.
template <typename Item>
std::vector<Item> SelectBatch(Database& db, const QString& sql, const SqlParams& params, std::size_t limit,
                              const std::function<Item(const Row&)>& read)
{
    std::vector<Item> batch;
    const auto overflows = [&] { return batch.size() > limit && batch.back().time != batch.front().time; };
    db.ForEachWhile(sql, params, [&](const Row& row) {
        batch.push_back(read(row));
        return !overflows();
    });
    if (overflows())
        std::erase_if(batch, [cutRun = batch.back().time](const Item& item) { return item.time == cutRun; });
    return batch;
}

s_ObjAddr AddressOf(const Row& row)
{
    return {quint16(row.Int("NOMER")), quint8(row.Int("RAZDEL"))};
}

s_FireMonObjectDescribe ReadObject(const Row& row, const std::map<qint16, QString>& objectTypes)
{
    const auto type = row.IsNull("OBJECT_TYPE") ? objectTypes.end() : objectTypes.find(qint16(row.Int("OBJECT_TYPE")));
    return {.object = AddressOf(row),
            .on = row.Bool("FIREMON_ISON") && !row.Bool("DELETED_MARK"),
            .time = row.Int64("FIREMON_LASTSENT_SERV_UTC"),
            .latitude = row.Text("FIREMON_LATITUDE"),
            .longitude = row.Text("FIREMON_LONGITUDE"),
            .name = row.Text("NAME"),
            .address = row.Text("ADDRESS"),
            .typeName = type == objectTypes.end() ? QString() : type->second,
            .description = row.Text("DESCRIBE_")};
}

s_FireMonObjectEvent ReadEvent(const Row& row)
{
    return {.object = AddressOf(row),
            .messageId = row.Int64("MESSAGE_ID"),
            .time = row.Int64("DMESSAGE_UTC"),
            .objectChangeTime = row.Int64("FIREMON_LASTSENT_SERV_UTC"),
            .status = quint16(row.Int("FIREMON_STATUS")),
            .alarm = quint16(row.Int("FIREMON_ALARM"))};
}

} // namespace

// In these statements "+0" keeps Firebird from reading a whole index for a condition that nearly every row meets.

std::vector<s_FireMonObjectDescribe> SelectFireMonObjects(Database& db, TimeKey after,
                                                          const std::map<qint16, QString>& objectTypes, TimeKey until)
{
    return SelectBatch<s_FireMonObjectDescribe>(
        db,
        "select O.NOMER, O.RAZDEL, O.DELETED_MARK, O.FIREMON_ISON, O.FIREMON_LATITUDE, O.FIREMON_LONGITUDE, "
        "C.FIREMON_LASTSENT_SERV_UTC, O.NAME, O.ADDRESS, O.DESCRIBE_, O.OBJECT_TYPE from OBJECTS C "
        // The service knows the number alone. Whichever partition is saved, it gets the card of the first one: that of
        // a boiler room may have no address.
        "join OBJECTS O on O.NOMER=C.NOMER and O.RAZDEL=coalesce("
        "(select min(P.RAZDEL) from OBJECTS P where P.NOMER=C.NOMER and P.FIREMON_ISON<>0 and P.DELETED_MARK=0), "
        "C.RAZDEL) "
        "where C.FIREMON_ISON is not null and C.FIREMON_LASTSENT_SERV_UTC>? and C.FIREMON_LASTSENT_SERV_UTC<=? "
        "order by C.FIREMON_LASTSENT_SERV_UTC",
        {after, until}, kObjectsPerBatch, [&](const Row& row) { return ReadObject(row, objectTypes); });
}

std::set<TimeKey> FireMonObjectTimes(Database& db, TimeKey after)
{
    std::set<TimeKey> times;
    db.ForEach("select distinct FIREMON_LASTSENT_SERV_UTC from OBJECTS "
               "where FIREMON_ISON is not null and FIREMON_LASTSENT_SERV_UTC>?",
               {after}, [&](const Row& row) { times.insert(row.Int64(0)); });
    return times;
}

std::vector<s_FireMonObjectEvent> SelectFireMonEvents(Database& db, TimeKey after, qint64 afterId)
{
    return SelectBatch<s_FireMonObjectEvent>(
        db,
        "select M.NOMER, M.RAZDEL, M.MESSAGE_ID, M.DMESSAGE_UTC, M.FIREMON_STATUS, M.FIREMON_ALARM, "
        "O.FIREMON_LASTSENT_SERV_UTC from MESS_LOG M left join OBJECTS O on M.NOMER=O.NOMER and M.RAZDEL=O.RAZDEL "
        "where O.FIREMON_ISON<>0 and M.FIREMON_IS_FOR=1 and M.FIREMON_IS_SENT<>1 and M.DMESSAGE_UTC+0 is not null "
        "and (M.DMESSAGE_UTC>? or M.MESSAGE_ID>?) order by M.DMESSAGE_UTC, M.MESSAGE_ID",
        {after, afterId}, kEventsPerBatch, ReadEvent);
}

qint64 LastSentFireMonEvent(Database& db)
{
    return db.QueryInt("select first 1 MESSAGE_ID from MESS_LOG where FIREMON_IS_SENT=1 order by MESSAGE_ID desc");
}

void MarkFireMonObjectsSent(Database& db, const std::vector<s_FireMonObjectDescribe>& objects, TimeKey mark)
{
    Transaction transaction(db);
    for (const s_FireMonObjectDescribe& sent : objects) {
        db.Execute("update OBJECTS set FIREMON_LASTSENT_SERV_UTC=? "
                   "where NOMER=? and RAZDEL=? and FIREMON_ISON<>0 and FIREMON_LASTSENT_SERV_UTC+0<?",
                   {mark, sent.object.NOMER, sent.object.RAZDEL, mark});
    }
    transaction.Commit();
}

void MarkFireMonEventsSent(Database& db, const std::vector<s_FireMonObjectEvent>& events)
{
    Transaction transaction(db);
    // An event may have waited for so long that a restored database has given its id to another.
    for (const s_FireMonObjectEvent& sent : events) {
        db.Execute("update MESS_LOG set FIREMON_IS_SENT=1 where MESSAGE_ID=? and DMESSAGE_UTC+0=?",
                   {sent.messageId, sent.time});
    }
    transaction.Commit();
}
