#include "bench/system/floors.h"

#include "bench/full_station.h"
#include "bench/system/devices.h"
#include "station/database/connection.h"
#include "station/events/journal/insert_record.h"
#include "station/objects/event_codes.h"

std::vector<double> TimeBareInserts(Database& db, int transactions, int rowsPerTransaction)
{
    JournalInsert row{.CREATED_BY_IP_RECEIVER = true,
                      .MESS_TYPE = kMessZoneAlarm,
                      .QUIT_REASON = kQuitAwaited,
                      .NUA_TYPE = 'N',
                      .DATAWORD = 1,
                      .POWER_LEVEL = "G7"};
    std::vector<double> seconds;
    for (int number = 0; int(seconds.size()) < transactions;) {
        const Stopwatch watch;
        Transaction transaction(db);
        for (int i = 0; i < rowsPerTransaction; ++i, ++number) {
            row.DMESSAGE_UTC = row.M_TIME_DEV_UTC = GetUtcNowTimeKey();
            row.address = AddressOfObject(number % kObjectCount + 1, 1);
            row.GR_ID__REAL_NOMER = row.address.NOMER;
            row.InsertIntoMessLog(db);
        }
        transaction.Commit();
        seconds.push_back(watch.Seconds());
    }
    return seconds;
}

double TimeBareLoad(Database& db)
{
    const Stopwatch watch;
    const auto discard = [](const Row&) {};
    db.ForEach("select * from pr_GET_LASTCHA_OBJECTZ (0)", {}, discard);
    db.ForEach("select " + JournalColumnList() + " from MESS_LOG", {}, discard);
    return watch.Seconds();
}
