/*
 * Builds a station database filled to its limits and times steps of work, for the benchmarks that
 * need a full station. CreateBenchDatabase has to succeed first, since the other functions write
 * through the connection it opens. Objects are known by a running number from 1, from which their
 * address and IMEI are computed, so a simulated device can work out the same identity without
 * asking the database. The journal is filled by one block that runs inside the database server and
 * spreads its rows over the same object numbers.
 */
#include "bench/full_station.h"

#include "station/database/connection.h"
#include "station/database/creation.h"
#include "station/database/maintenance.h"
#include "station/objects/storage/object_rows.h"

#include <QElapsedTimer>

#include <cstdio>
#include <ctime>

namespace {

constexpr int kPersonsPerObject = 3;
constexpr ObjectIntervals kSupervised{.testOn = true, .protectionOn = true};
// Object numbers are added to this, so object 1 has the IMEI 356938030000001.
constexpr quint64 kFirstImei = 356938030000000;

/// A row every ten seconds up to now. Every tenth was acknowledged, and every thousandth still waits.
constexpr auto kFillJournal = R"(
    execute block (TOTAL INTEGER = ?, PARTITIONS INTEGER = ?) as
    declare I INTEGER = 0;
    declare WRITTEN TIMESTAMP;
    declare STAMP BIGINT;
    declare REASON SMALLINT;
    begin
        while (I < TOTAL) do begin
            WRITTEN = dateadd(10 * (I - TOTAL) second to current_timestamp(0));
            STAMP = replace(replace(replace(replace(left(WRITTEN, 23), '-', ''), ' ', ''), ':', ''), '.', '');
            REASON = iif(mod(I, 1000) = 0, 4, iif(mod(I, 10) = 0, 1, 2));
            insert into MESS_LOG (MESSAGE_ID, DMESSAGE, DMESSAGE_UTC, M_TIME_DEV_UTC, M_TIME_DEV_WAS_NULL,
                M_TIME_DEV_WAS_OLD, CREATED_BY_IP_RECEIVER, NOMER, RAZDEL, MESS_TYPE, QUIT_REASON, QUIT_DATE,
                MESS_LOG_EDITING_UTC, COLOR, NUA_TYPE, NEW_COD_X77_MESS, FIREMON_IS_FOR, FIREMON_IS_SENT,
                FIREMON_STATUS, FIREMON_ALARM, DATAWORD, CANAL_NUMBER, CANALNUMBER_PER, GSM_SIG_LVL, POWER_LEVEL,
                USERID, OPERID, F_18_ZORVANEDNOW, TAGPOINTID32, BISLEVEL_FORRD, BYLEVEL__FORRD, GBR_NUM_ZN,
                GR_ID__REAL_NOMER, GR_ID__REGION____, GR_ID__REGGROUPID, TYPEFOR_CLIENTFILTER)
            values (gen_id(NEW_MESS_ID, 1), :WRITTEN, :STAMP, :STAMP, 0, 0, 1, mod(:I, 16000) + 1,
                mod(:I, :PARTITIONS) + 1, 80, :REASON, iif(:REASON = 1, :WRITTEN, null),
                iif(:REASON = 1, :STAMP, null), 1, 78, 0, 0, 0, 0, 0, 3,
                254, 0, 9, 'G9', 0, 0, 1, 0, 0, 0, 0, mod(:I, 16000) + 1, 0, 0, 0);
            I = I + 1;
        end
    end)";

} // namespace

void Measure(const char* what, const std::function<bool()>& work)
{
    QElapsedTimer timer;
    timer.start();
    // Shown beside the elapsed time, because the difference between them is time spent waiting,
    // for example for the disk.
    const std::clock_t processorTime = std::clock();
    // qFatal ends the program at once, so no later step is timed on a database that is only partly
    // filled.
    if (!work())
        qFatal("%s: failed", what);
    std::printf("%-44s %9.1f ms, %9.1f ms of the processor\n", what, double(timer.nsecsElapsed()) / 1e6,
                1e3 * double(std::clock() - processorTime) / CLOCKS_PER_SEC);
}

bool CreateBenchDatabase(Database& db)
{
    // The steps build on each other, and the chain stops at the first that fails.
    return CreateStationDatabase(s_DBLocation::Default().path, "1") &&
           TryDatabase([&] { db.Open(s_DBLocation::Default()); }) && DB_InitTables_TouchAll(db);
}

s_ObjAddr AddressOfObject(int number, int partitions)
{
    // With 250 partitions object 250 is in partition 250, object 251 in partition 1 again, and
    // object 16,000 in 250.
    return {quint16(number), quint8((number - 1) % partitions + 1)};
}

quint64 ImeiOfObject(int number)
{
    return kFirstImei + quint64(number);
}

void StoreObject(Database& db, int number, int partitions)
{
    ObjectConfig object;
    object.NAME = QString("Объект %1").arg(number);
    object.ADDRESS = QString("ул. Ленина, %1").arg(number);
    for (quint8 person = 0; person < kPersonsPerObject; ++person)
        ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {person, "Иванов Иван Иванович", {"+79001234567"}});
    ObjItemsMap_Put4(object.m_CItemsList_IMEI_OF_OBJECT, {.IMEI = ImeiOfObject(number), .IN_USE = true});
    WriteObjectToBase(db, AddressOfObject(number, partitions), object, kSupervised, GetUtcNowTimeKey());
}

bool StoreAllObjects(Database& db, int partitions)
{
    // All objects go into one transaction, which spares a commit for each of them.
    return bool(TryTransaction(db, [&] {
        for (int number = 1; number <= s_ObjAddr::kMaxObjectNumber; ++number)
            StoreObject(db, number, partitions);
    }));
}

// Takes the same partition count as StoreAllObjects. The rows match the stored addresses only if
// it divides 16,000: the row with I = 16,000 is for object 1 again, and with 250 partitions for
// partition 1, but with 3 it would name partition 2.
bool FillJournal(Database& db, int partitions)
{
    return bool(TryDatabase([&] { db.Execute(kFillJournal, {kJournalRows, partitions}); }));
}
