// Times the load, the reload and the supervision tick of a station with 16,000 objects of three persons each.

#include "station/database/creation.h"
#include "station/database/maintenance.h"
#include "station/database/station_state.h"
#include "station/objects/event_sink.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_rows.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/temp_installation.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <cstdio>

namespace {

constexpr int kPersonsPerObject = 3;
constexpr ObjectIntervals kSupervised{.testOn = true, .protectionOn = true};

struct IgnoringSink : SystemEventSink {
    bool AcceptsSystemEvents() const override { return true; }
    void ProMes_MakeSystemEvent(SystemEventCode, s_ObjAddr, bool) override {}
};

void Measure(const char* what, const std::function<bool()>& work)
{
    QElapsedTimer timer;
    timer.start();
    if (!work())
        qFatal("%s: failed", what);
    std::printf("%-44s %9.1f ms\n", what, double(timer.nsecsElapsed()) / 1e6);
}

/// The objects lie in every partition, and the last has the highest address there is.
void StoreObject(Database& db, int number)
{
    ObjectConfig object;
    object.NAME = QString("Объект %1").arg(number);
    object.ADDRESS = QString("ул. Ленина, %1").arg(number);
    for (quint8 person = 0; person < kPersonsPerObject; ++person)
        ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {person, "Иванов Иван Иванович", {"+79001234567"}});
    const s_ObjAddr address{quint16(number), quint8((number - 1) % s_ObjAddr::kMaxPartition + 1)};
    WriteObjectToBase(db, address, object, kSupervised, GetUtcNowTimeKey());
}

void StoreAllObjects(Database& db)
{
    for (int number = 1; number <= s_ObjAddr::kMaxObjectNumber; ++number)
        StoreObject(db, number);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TempInstallation installation;
    ScriptedOperator ui;
    StationState state;
    Database& db = state.m_db;

    Measure("create the database", [&] {
        return CreateStationDatabase(s_DBLocation::Default().path, "1") &&
               TryDatabase([&] { db.Open(s_DBLocation::Default()); }) && DB_InitTables_TouchAll(db);
    });
    Measure("store the objects", [&] { return bool(TryTransaction(db, [&] { StoreAllObjects(db); })); });
    Measure("first load, which also places every lamp", [&] {
        ReferenceData first;
        return LoadAllReferenceData(first, state, ui);
    });

    ReferenceData data;
    Measure("load at a later start", [&] { return LoadAllReferenceData(data, state, ui); });
    Measure("poll that finds nothing", [&] { return PollAndReloadTables(data, state, ui); });
    StoreObject(db, 1);
    Measure("poll and reload of one changed object", [&] { return PollAndReloadTables(data, state, ui); });
    Measure("supervision tick", [&] {
        IgnoringSink sink;
        CZorvanNView_ticktimers(data.m_Objects, state.m_settings, sink);
        return true;
    });
    std::printf("%d objects in memory\n", data.m_Objects.m_a_ConditionsNP_size());
}
