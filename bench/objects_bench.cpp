// Times the load, the reload, the supervision tick and the saving of the lamps of a station with 16,000 objects of
// three persons each.

#include "bench/full_station.h"
#include "station/database/station_state.h"
#include "station/objects/event_sink.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/temp_installation.h"

#include <QCoreApplication>

#include <cstdio>

namespace {

// Says that it accepts events, so the supervision goes through with making them, and then drops
// them, so the tick is timed without the journal.
struct IgnoringSink : SystemEventSink {
    bool AcceptsSystemEvents() const override { return true; }
    void ProMes_MakeSystemEvent(SystemEventCode, s_ObjAddr, bool) override {}
};

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TempInstallation installation;
    ScriptedOperator ui;
    StationState state;
    Database& db = state.m_db;

    Measure("create the database", [&] { return CreateBenchDatabase(db); });
    Measure("store the objects", [&] { return StoreAllObjects(db); });
    Measure("first load, which also places every lamp", [&] {
        // Thrown away after the load. What stays is the placed lamps, so the load into `data`
        // below shows the cost of an ordinary start.
        ReferenceData first;
        return LoadAllReferenceData(first, state, ui);
    });

    ReferenceData data;
    Measure("load at a later start", [&] { return LoadAllReferenceData(data, state, ui); });
    // Nothing was stored since the load, so this is the bare cost of asking.
    Measure("poll that finds nothing", [&] { return PollAndReloadTables(data, state, ui); });
    // Stored outside the timing, so the next figure holds only the poll and the reload.
    StoreObject(db, 1);
    Measure("poll and reload of one changed object", [&] { return PollAndReloadTables(data, state, ui); });
    Measure("supervision tick", [&] {
        IgnoringSink sink;
        CZorvanNView_ticktimers(data.m_Objects, state.m_settings, sink);
        // The tick reports no result, and Measure would end the program on false.
        return true;
    });
    // Changes every object in memory before the snapshot is saved, and is itself not timed.
    data.m_Objects.ForEach([](s_ObjAddr, CObjectCondition& object, s_ObjTimers&) { object.m_bIsArmed = true; });
    Measure("save the lamps after an arming", [&] { return bool(m_a_SnapShot_ToFile(data.m_Objects)); });
    std::printf("%d objects in memory\n", data.m_Objects.m_a_ConditionsNP_size());
}
