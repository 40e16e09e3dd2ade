#include "tests/support/objects/test_station.h"

#include "station/database/maintenance.h"
#include "station/database/schema/accounts.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_rows.h"
#include "tests/support/station/test_database.h"

void StoreTestObject(Database& db, s_ObjAddr address, const ObjectConfig& object, const ObjectIntervals& intervals)
{
    const ChangeCounter newest{db.QueryInt("select max(LASTCHANGETIME_UTC) from OBJECTS")};
    WriteObjectToBase(db, address, object, intervals, newest.NextChangeTime());
}

TestStation::TestStation()
{
    state.m_configuratorOperator.rights = kFullOperatorRights;
    OpenTestDatabase(db);
    // As the server's start does: the rows of a new database are older than any counter.
    EXPECT_TRUE(DB_InitTables_TouchAll(db));
    EXPECT_TRUE(LoadAllReferenceData(data, state, ui));
}

TestStation::TestStation(const TestStation& server, quint8 workstation)
{
    state.m_settings.SetWorkStation(workstation);
    state.m_bConfiguratorVisible = true;
    state.m_configuratorOperator.rights = kFullOperatorRights;
    db.Open(server.db.Location());
    EXPECT_TRUE(LoadAllReferenceData(data, state, ui));
}

void TestStation::Reload()
{
    EXPECT_TRUE(PollAndReloadTables(data, state, ui));
}

CObjectCondition& TestStation::AddObject(s_ObjAddr address, const ObjectConfig& object,
                                         const ObjectIntervals& intervals)
{
    StoreTestObject(db, address, object, intervals);
    Reload();
    if (!Object(address))
        throw std::runtime_error("the stored object was not loaded");
    return *Object(address);
}
