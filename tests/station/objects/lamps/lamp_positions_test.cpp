#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_rows.h"
#include "station/objects/storage/reference_rows.h"
#include "tests/support/objects/test_station.h"

namespace {

constexpr s_ObjAddr kFirst{1, 1};
constexpr s_ObjAddr kSecond{2, 1};
constexpr s_ObjAddr kHidden{3, 1};

/// The positions in memory, which must also be the stored ones.
LampPositions Positions(TestStation& station)
{
    LampPositions inMemory;
    for (const s_ObjAddr key : station.data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast())
        inMemory[key] = station.Object(key)->LAMPOS.value();
    LampPositions stored;
    for (const Row& row : station.db.Query("select * from WS_LAM_POS where WS = ?", {station.state.Workstation()}))
        stored[ValidAddressOfRow(row)] = quint16(row.Int("LAMPOS"));
    EXPECT_EQ(inMemory, stored);
    return inMemory;
}

LampPositions Arrangement(quint16 panel, quint16 first, quint16 second, quint16 hidden)
{
    return {{kControlPanelAddr, panel}, {kFirst, first}, {kSecond, second}, {kHidden, hidden}};
}

struct LampPositionsTest : testing::Test {
    LampPositionsTest()
    {
        ObjectConfig ofAnotherGroup;
        ofAnotherGroup.WORKSTATION = 9;
        s_ObjGroupsTable groups = data.m_a_ObjGroups;
        groups.ObjGroups_ParseGroup(9, "2|");
        EXPECT_TRUE(SaveObjectGroups(server.db, data, groups));
        server.AddObject(kHidden, ofAnotherGroup);
        server.AddObject(kSecond);
        server.AddObject(kFirst);
    }

    TestStation server;
    ReferenceData& data = server.data;
    StationState& state = server.state;
};

TEST_F(LampPositionsTest, LampsMoveWithoutEverSharingASlot)
{
    // The object that is not shown has made way for each new lamp.
    EXPECT_EQ(Positions(server), Arrangement(0, 2, 1, 3));

    ASSERT_TRUE(LampsMenu_ExchangeLampsPoses(data, state, 2, 0));
    ASSERT_TRUE(LampsMenu_ExchangeLampsPoses(data, state, 65535, 1));
    EXPECT_FALSE(LampsMenu_ExchangeLampsPoses(data, state, 40, 41));
    EXPECT_EQ(Positions(server), Arrangement(2, 0, 65535, 3));

    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(data, state, kControlPanelAddr, 65535));
    server.Reload();
    EXPECT_EQ(Positions(server), Arrangement(1, 0, 65535, 3));
    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(data, state, kControlPanelAddr, 3));
    EXPECT_EQ(Positions(server), Arrangement(3, 0, 65535, 1));

    ASSERT_TRUE(CNewLampDialog_SortLampPosesAscending(data, state));
    EXPECT_EQ(Positions(server), Arrangement(2, 0, 1, 3));
}

TEST_F(LampPositionsTest, RefusedMoveKeepsTheOldPlace)
{
    const LampPositions before = Positions(server);
    server.db.Execute("insert into WS_LAM_POS (NOMER, RAZDEL, WS, LAMPOS) values (99, 1, 1, 50)");
    EXPECT_FALSE(m_a_LampPoses_SetObjectPos(data, state, kFirst, 50));
    server.db.Execute("delete from WS_LAM_POS where NOMER = 99");

    Database other;
    other.Open(server.db.Location());
    const Transaction lock(other);
    other.Execute("update WS_LAM_POS set DELETED_MARK = 0 where NOMER = 2");
    EXPECT_FALSE(CNewLampDialog_SortLampPosesAscending(data, state));
    EXPECT_EQ(Positions(server), before);
}

TEST_F(LampPositionsTest, ClientStartsWithTheServersArrangementAndCanReturnToIt)
{
    TestStation client(server, 2);
    EXPECT_EQ(Positions(client), Positions(server));
    ASSERT_TRUE(LampsMenu_ExchangeLampsPoses(client.data, client.state, 0, 3));
    server.Reload();
    EXPECT_NE(Positions(client), Positions(server));
    ASSERT_TRUE(LampsMenu_AskLampsPositionsFromServer(client.data, client.state));
    EXPECT_EQ(Positions(client), Positions(server));
}

TEST_F(LampPositionsTest, ServerWithoutPositionsTakesThoseOfEarlierVersions)
{
    ByteWriter file;
    file.U8(1).U32(128000).Fill(16 * 2, 0xFF).U16(500).PadTo(5 + 128000, 0xFF);
    const QString path = platform::InstallationPath("lampposes.sso");
    ASSERT_TRUE(platform::ReplaceFile(path, file.Data().chopped(1)));
    EXPECT_TRUE(m_a_LampPoses_FrFileOld({}).empty());

    ASSERT_TRUE(platform::ReplaceFile(path, file.Data()));
    server.db.Execute("delete from WS_LAM_POS");
    server.db.Execute("update OBJECTS set LAMP_POS = 100 + NOMER where NOMER < 3");
    data.m_Objects.m_a_ConditionsNP_clear_objects_and_lamps_too();
    ASSERT_TRUE(LoadAllReferenceData(data, state, server.ui));
    EXPECT_EQ(Positions(server), Arrangement(0, 101, 500, 1));
}

} // namespace
