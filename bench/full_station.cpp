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

} // namespace

void Measure(const char* what, const std::function<bool()>& work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t processorTime = std::clock();
    if (!work())
        qFatal("%s: failed", what);
    std::printf("%-44s %9.1f ms, %9.1f ms of the processor\n", what, double(timer.nsecsElapsed()) / 1e6,
                1e3 * double(std::clock() - processorTime) / CLOCKS_PER_SEC);
}

bool CreateBenchDatabase(Database& db)
{
    return CreateStationDatabase(s_DBLocation::Default().path, "1") &&
           TryDatabase([&] { db.Open(s_DBLocation::Default()); }) && DB_InitTables_TouchAll(db);
}

s_ObjAddr AddressOfObject(int number)
{
    return {quint16(number), quint8((number - 1) % s_ObjAddr::kMaxPartition + 1)};
}

void StoreObject(Database& db, int number)
{
    ObjectConfig object;
    object.NAME = QString("Объект %1").arg(number);
    object.ADDRESS = QString("ул. Ленина, %1").arg(number);
    for (quint8 person = 0; person < kPersonsPerObject; ++person)
        ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {person, "Иванов Иван Иванович", {"+79001234567"}});
    WriteObjectToBase(db, AddressOfObject(number), object, kSupervised, GetUtcNowTimeKey());
}

bool StoreAllObjects(Database& db)
{
    return bool(TryTransaction(db, [&db] {
        for (int number = 1; number <= s_ObjAddr::kMaxObjectNumber; ++number)
            StoreObject(db, number);
    }));
}
