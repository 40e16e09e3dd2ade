#include "station/core/records/fire_mon_settings.h"
#include "station/database/maintenance.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

class MaintenanceTest : public DatabaseTest {
protected:
    /// An object of partition 3 with a row in two of its other tables.
    void AddObject(int number, const QString& name, const SqlValue& fireMonitored = {})
    {
        db.Execute(
            "insert into OBJECTS (NOMER, RAZDEL, NAME, FIREMON_ISON, DELETED_MARK, LASTCHANGETIME_UTC) values (?,3,?,?,0,1)",
            {number, name, fireMonitored});
        db.Execute("insert into OBJZ_DATA (NOMER, RAZDEL) values (?,3)", {number});
        db.Execute("insert into IMEI_OF_OBJECT (NOMER, RAZDEL, IMEI) values (?,3,?)", {number, 1000 + number});
    }

    Row Object(int number) { return db.QueryRow("select * from OBJECTS where NOMER=?", {number}).value(); }

    QString List(const QString& column, const QString& table)
    {
        return db.QueryRow(QString("select list(V) from (select %1 V from %2 order by 1)").arg(column, table))->Text(0);
    }
};

TEST_F(MaintenanceTest, DeletingLeavesOnlyAMarkerThatOtherWorkstationsNotice)
{
    AddObject(12, "Склад", 1);
    AddObject(13, "Гараж");
    AddObject(14, "Школа");
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, {12, 3}));
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, {13, 3}));

    const Row marker = Object(12);
    EXPECT_EQ(marker.Int("DELETED_MARK"), 1);
    EXPECT_TRUE(marker.IsNull("NAME"));
    EXPECT_EQ(marker.Int("FIREMON_ISON", -1), 0);
    EXPECT_EQ(marker.Int64("FIREMON_LASTSENT_SERV_UTC"), marker.Int64("LASTCHANGETIME_UTC"));
    EXPECT_TRUE(Object(13).IsNull("FIREMON_ISON"));
    EXPECT_EQ(List("NOMER", "OBJZ_DATA"), "14");
    EXPECT_EQ(List("IMEI", "IMEI_OF_OBJECT"), "1014");

    Database other;
    other.Open(db.Location());
    EXPECT_GE(other.QueryInt("select VAL_2_01 from pr_GET_NEW_UIDS(0, 0, 1, 1, 1)"),
              marker.Int64("LASTCHANGETIME_UTC"));
}

TEST_F(MaintenanceTest, RenumberingReplacesTheTargetAndMarksTheOldAddress)
{
    AddObject(12, "Склад", 1);
    AddObject(15, "Гараж");
    TimeKey lampTime = 0;
    ASSERT_TRUE(Objects_RenumberInBase(db, {12, 3}, {15, 3}, [&](TimeKey time) { lampTime = time; }));

    EXPECT_EQ(Object(15).Text("NAME"), "Склад");
    EXPECT_EQ(Object(15).Int64("LASTCHANGETIME_UTC"), lampTime);
    EXPECT_EQ(Object(15).Int64("FIREMON_LASTSENT_SERV_UTC"), lampTime);
    EXPECT_EQ(List("NOMER || ':' || IMEI", "IMEI_OF_OBJECT"), "15:1012");
    EXPECT_EQ(Object(12).Int("DELETED_MARK"), 1);
    EXPECT_EQ(Object(12).Int("FIREMON_ISON", -1), 0);
}

TEST_F(MaintenanceTest, RenumberingThatCannotBeDoneLosesNothing)
{
    AddObject(12, "Склад");
    AddObject(15, "Гараж");
    EXPECT_FALSE(Objects_RenumberInBase(db, {12, 3}, {15, 3}, [](TimeKey) { throw DatabaseError("no lamp"); }));
    EXPECT_FALSE(Objects_RenumberInBase(db, {99, 3}, {15, 3}));
    EXPECT_TRUE(Objects_RenumberInBase(db, {15, 3}, {15, 3}));
    EXPECT_EQ(List("NOMER || NAME", "OBJECTS"), "12Склад,15Гараж");
    EXPECT_EQ(List("IMEI", "IMEI_OF_OBJECT"), "1012,1015");
}

TEST_F(MaintenanceTest, ThePanelObjectIsCreatedAndBroughtBackAfterDeletion)
{
    for (int round = 0; round < 2; ++round) {
        Objects_EnsureStationPanelObject(db);
        const Row panel = Object(4000);
        EXPECT_EQ(panel.Text("NAME"), "ПКП");
        EXPECT_EQ(panel.Int("DEVICE_TYPE"), 10);
        EXPECT_EQ(panel.Int("DELETED_MARK", -1), 0);
        ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, kControlPanelAddr));
    }
}

TEST_F(MaintenanceTest, TouchingChangesEveryTableOrNone)
{
    AddObject(12, "Склад");
    {
        Database other;
        other.Open(db.Location());
        const Transaction editing(other);
        other.Execute("update MESS_TYPES set DELETED_MARK=0");
        EXPECT_FALSE(DB_InitTables_TouchAll(db));
        EXPECT_EQ(Object(12).Int64("LASTCHANGETIME_UTC"), 1);
    }
    ScriptedOperator ui;
    const TimeKey before = GetUtcNowTimeKey();
    ASSERT_TRUE(DB_InitTables_TouchAll(db, ui.StartProgress({}).get()));
    EXPECT_GE(db.QueryInt("select min(LASTCHANGETIME_UTC) from OPERS"), before);
    EXPECT_EQ(ui.progresses[0].percents.back(), 100);
}

TEST_F(MaintenanceTest, FirstLampPositionsComeFromTheOldColumnOrFromTheServer)
{
    AddObject(12, "Склад");
    AddObject(13, "Гараж");
    db.Execute("update OBJECTS set LAMP_POS=7 where NOMER=12");
    int stores = 0;
    const auto store = [&](const std::map<s_ObjAddr, int>& positions) {
        ++stores;
        EXPECT_THAT(positions, ElementsAre(Pair(s_ObjAddr{12, 3}, 7)));
        return TryDatabase([&] {
            db.Execute("insert into WS_LAM_POS (NOMER, RAZDEL, WS, LAMPOS, DELETED_MARK) values (12,3,1,7,0)");
        });
    };
    for (const quint8 workstation : {1, 1, 5, 5})
        ASSERT_TRUE(LampPos_CopyServerPositionsToWs(db, workstation, store));
    EXPECT_EQ(stores, 1);
    EXPECT_EQ(List("WS || ':' || LAMPOS", "WS_LAM_POS"), "1:7,5:7");
}

TEST_F(MaintenanceTest, FireMonitoringSettingsAreCutToFitAndAFailureIsReturned)
{
    const s_FireMonConnSetts settings{.on = true, .port = 50000, .host = QString(2000, 'h'), .parUser = "д'Арк"};
    ASSERT_TRUE(SaveToBase(db, settings));
    const Row row = db.QueryRow("select * from INTER_WS_SETTS").value();
    EXPECT_EQ(row.Int("M_FIREMONITORING_PORT"), 50000);
    EXPECT_EQ(row.Text("M_FIREMONITORING_HOST").size(), 1024);
    EXPECT_EQ(row.Text("M_FIREMONITORING_PAR_USER"), "д'Арк");
    db.Close();
    EXPECT_FALSE(SaveToBase(db, settings));
}

TEST_F(MaintenanceTest, AClientMayEditOnlyThroughTheOpenConfigurator)
{
    const struct {
        const char* name;
        int workstation;
        bool configuratorVisible;
        quint32 rights;
        bool allowed;
    } cases[] = {{"server", 1, false, 0, true},
                 {"client", 2, true, C_come_in, true},
                 {"client with its configurator closed", 2, false, ~0u, false},
                 {"client without the right", 2, true, ~C_come_in, false},
                 {"no workstation", 0, true, ~0u, false}};
    for (const auto& c : cases) {
        state.m_settings.SetWorkStation(c.workstation);
        state.m_bConfiguratorVisible = c.configuratorVisible;
        state.m_configuratorOperator.rights = c.rights;
        EXPECT_EQ(state.GetDatabaseForEdit() != nullptr, c.allowed) << c.name;
    }
    state.m_settings.SetWorkStation(1);
    db.Close();
    EXPECT_EQ(state.GetDatabaseForEdit(), nullptr);
}

} // namespace
