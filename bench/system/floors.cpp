#include "bench/system/floors.h"

#include "bench/full_station.h"
#include "bench/system/devices.h"
#include "station/database/connection.h"
#include "station/events/journal/insert_record.h"
#include "station/events/journal/journal_columns.h"
#include "station/objects/event_codes.h"

std::vector<double> TimeBareInserts(Database& db, int transactions, int rowsPerTransaction)
{
    JournalInsert row{{.code = kMessZoneAlarm,
                       .kind = 'N',
                       .quitReason = kQuitAwaited,
                       .dataWord = 1,
                       .levelLetter = 'G',
                       .levelDigit = '7',
                       .fromReceiver = true}};
    std::vector<double> seconds;
    for (int number = 0; int(seconds.size()) < transactions;) {
        const Stopwatch watch;
        Transaction transaction(db);
        for (int i = 0; i < rowsPerTransaction; ++i, ++number) {
            row.timeUtc = row.deviceTimeUtc = GetUtcNowTimeKey();
            row.address = AddressOfObject(number % kObjectCount + 1, 1);
            row.realNumber = row.address.NOMER;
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
