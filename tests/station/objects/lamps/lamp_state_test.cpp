#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/objects/lamps/lamp_filter.h"
#include "station/objects/lamps/lamp_sync.h"
#include "station/objects/reference_data.h"
#include "tests/support/station/test_database.h"

#include <QFile>

namespace {

constexpr s_ObjAddr kKey{258, 3};
constexpr quint8 kClient = 3;

/// A workstation with one supervised object of four zones, which other clients show, and one that nobody shows.
struct Station : ReferenceData {
    Station()
    {
        m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({7, 1})->WORKSTATION = 2;
        m_a_ObjGroups.ObjGroups_ParseGroup(1, "1|2|");
        m_a_ObjGroups.ObjGroups_ParseGroup(2, "-1|");
        object.ZONE_BEING_MASK = 0xF;
        object.ZONE_ALARM_BUTTON_MASK = 0x1;
        timers.SetIntervals({.testOn = true, .protectionOn = true}, false);
    }

    void GetIntoTrouble()
    {
        static_cast<s_ObjLampState&>(object) = {LampFlag::Fire | LampFlag::BatteryDown, 0x80000001, 2, 3, 4, 5, 6};
        object.m_bIsArmed = object.m_bTimeTableAlarm = true;
        object.m_BurningZones.set(0).set(20);
        object.Set(ObjectLiveFlag::DisarmDelay);
        timers.protection.ForceDue();
    }

    QByteArray List() const
    {
        return m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(m_Objects, m_a_ObjGroups, kClient);
    }
    auto Fingerprint() const
    {
        return m_a_ConditionsNP_lampsyncro_bin_Make_CRC_list(m_Objects, m_a_ObjGroups, kClient).value();
    }
    bool Apply(const QByteArray& list, quint8 workstation = kClient)
    {
        return m_a_ConditionsNP_lampsyncro_bin_ParseObjectsListAndSetToLamps(m_Objects, workstation, list);
    }

    CObjectCondition& object = *m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kKey);
    s_ObjTimers& timers = *m_Objects.m_a_ObjTimers_GetRawPtr(kKey);
};

void PutFile(const char* name, const QByteArray& content)
{
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath(name), content));
}

TEST(LampFilters, AnObjectIsInAlarmAlsoWithoutAZoneInTheMask)
{
    Station station;
    const auto isShown = [&] { return PassesLampFilter(LampFilter::InAlarm, station, station.object, station.timers); };
    EXPECT_FALSE(isShown());
    station.object.Set(LampFlag::Fire);
    EXPECT_TRUE(isShown());
    station.object.Set(LampFlag::Fire, false);
    station.object.pm_a = 0b10;
    EXPECT_FALSE(isShown()) << "Nothing would end it once the card has no partitions any more";
    station.object.M_PARTSISUSED = true;
    EXPECT_TRUE(isShown());
}

TEST(LampSnapshotFile, ARestartedServerShowsTheSameLamps)
{
    Station before, after, client;
    before.GetIntoTrouble();
    before.object.Set(ObjectLiveFlag::LossIsOld);
    ASSERT_TRUE(m_a_SnapShot_ToFile(before.m_Objects));
    const auto text = platform::ReadFile(platform::InstallationPath("snap_shot.json"));
    EXPECT_EQ(WriteJson(ReadJson(*text).value(), JsonLayout::Compact).trimmed(),
              R"([{"burning":[0,20],"f_AccD":1,"f_Entry":1,"f_Fire1":1,"f_IsZv":1,"f_OldLoss":1,"f_TTA":1,"f_ZrvA":1,)"
              R"("ma_AZM":2,"ma_BZM":2147483649,"ma_GZM":3,"n":258,"p":3,"pm_a":5,"pm_b":6,"pm_g":4}])");

    ASSERT_TRUE(m_a_SnapShot_FrFile(after.m_Objects, 1, {}));
    m_a_SnapShot_Recompile_lampStates(after.m_Objects, 1, kKey);
    EXPECT_TRUE(after.object == before.object);
    EXPECT_TRUE(after.timers.protection.IsDue());
    EXPECT_FALSE(after.timers.test.IsDue());

    ASSERT_TRUE(m_a_SnapShot_FrFile(client.m_Objects, kClient, {}));
    m_a_SnapShot_Recompile_lampStates(client.m_Objects, kClient, kKey);
    EXPECT_FALSE(client.object.m_bIsArmed);
}

TEST(LampSnapshotFile, StatesThatCameBeforeTheirObjectsAreKept)
{
    PutFile("snap_shot.json", R"([{"n":12,"p":1,"f_IsZv":1},{"n":14,"p":1,"f_IsZv":1}])");
    CZV3ObjectsList trial, restored;
    ASSERT_TRUE(m_a_SnapShot_FrFile(trial, 1, {}));
    trial.m_a_ConditionsNP_EnsureObjectToBeInArrays({12, 1});
    ASSERT_TRUE(m_a_SnapShot_ToFile(trial));
    ASSERT_TRUE(m_a_SnapShot_FrFile(restored, 1, {}));
    EXPECT_EQ(restored.m_a_SnapShot, (LampSnapshot{{{14, 1}, {s_LampSnapshotEntry::Armed}}}));
}

TEST(LampSnapshotFile, ABrokenFileGivesNothingAndIsReported)
{
    CZV3ObjectsList objects;
    EXPECT_FALSE(m_a_SnapShot_FrFile(objects, 1, {})) << "The database came without it";
    for (const char* text : {"", "[{", R"({"n":1,"p":1})", R"([{"n":0,"p":0}])", R"([{"n":1,"p":1},{"n":"x"}])"}) {
        PutFile("snap_shot.json", text);
        EXPECT_EQ(bool(m_a_SnapShot_FrFile(objects, 1, {})), QString(text).endsWith("0}]")) << text;
        EXPECT_TRUE(objects.m_a_SnapShot.empty()) << text;
        EXPECT_TRUE(m_a_SnapShot_FrFile(objects, kClient, {})) << "A client has its lamps from the server";
    }
}

using OldLampSnapshot = DatabaseTest;

TEST_F(OldLampSnapshot, IsReadOnceByTheNumberingOfTheJournal)
{
    EXPECT_EQ(GetObjectNumberingLimits(db).partitions, 16);
    db.Execute("insert into MESS_LOG (MESSAGE_ID, NOMER, RAZDEL) values (1, 4001, 1)");
    const ObjectNumbering numbering = GetObjectNumberingLimits(db);

    constexpr int kSize = 64000 * 26;
    ByteWriter file;
    file.U8(1).U32(kSize).Fill((257 * 4 + 2) * 26).U16(0x09).U32(1).U32(2).U32(3).U32(4).U32(5).U32(6).PadTo(5 + kSize);
    CZV3ObjectsList objects;
    PutFile("snapshot.sso", file.Data().chopped(1));
    EXPECT_FALSE(m_a_SnapShot_FrFile(objects, 1, numbering));
    EXPECT_TRUE(objects.m_a_SnapShot.empty());
    EXPECT_TRUE(QFile::exists(platform::InstallationPath("snapshot.sso")));

    PutFile("snapshot.sso", file.Data());
    EXPECT_TRUE(m_a_SnapShot_FrFile(objects, 1, numbering));
    EXPECT_TRUE(objects.m_a_SnapShot == (LampSnapshot{{kKey, {0x09, 1, 2, 3, 4, 5, 6}}}));
    EXPECT_FALSE(QFile::exists(platform::InstallationPath("snapshot.sso")));
    EXPECT_TRUE(QFile::exists(platform::InstallationPath("snapshot.sso-")));

    ByteWriter allDisarmed;
    allDisarmed.U8(1).U32(kSize).PadTo(5 + kSize);
    PutFile("snapshot.sso", allDisarmed.Data());
    EXPECT_TRUE(m_a_SnapShot_FrFile(objects, 1, numbering) && objects.m_a_SnapShot.empty());
}

TEST(LampSync, AClientThatAppliedTheListHasTheServersFingerprint)
{
    Station server, client;
    server.GetIntoTrouble();
    server.object.Set(ObjectLiveFlag::DisarmDelay);
    server.timers.access.ForceDue();
    server.timers.reglament.SetEnabled(true);
    EXPECT_EQ(server.List().toHex(' '), "02 01 03 7e 02 01 00 02 00 03 00 06 00 05 00 04 00 05");
    EXPECT_EQ(server.Fingerprint().count, 1u);

    EXPECT_FALSE(client.Apply(server.List() + server.List().chopped(1)));
    EXPECT_FALSE(client.Apply(server.List(), 1));
    EXPECT_NE(client.Fingerprint(), server.Fingerprint());
    EXPECT_TRUE(client.Apply(server.List()));
    EXPECT_EQ(client.Fingerprint(), server.Fingerprint());

    // The server may not show this object, and then has no red lamp for its alarm.
    client.object.Set(LampFlag::NotAcknowledged);
    EXPECT_EQ(client.Fingerprint(), server.Fingerprint());
    client.Apply(server.List());
    EXPECT_TRUE(client.object.Has(LampFlag::NotAcknowledged));

    m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug__for_all(client.m_Objects, kClient);
    EXPECT_EQ(client.List().mid(3), QByteArray(15, 0));

    client.Apply(server.List());
    m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug(client.m_Objects, kServerWorkstation, kKey);
    m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug(client.m_Objects, kClient, {});
    EXPECT_EQ(client.Fingerprint(), server.Fingerprint());
    m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug(client.m_Objects, kClient, kKey);
    EXPECT_EQ(client.List().mid(3), QByteArray(15, 0));

    const Station calmServer;
    client.Apply(server.List());
    client.Apply(calmServer.List());
    EXPECT_EQ(client.Fingerprint(), calmServer.Fingerprint());
}

TEST(LampCodes, EachStateOutranksThoseBeforeIt)
{
    Station station;
    CObjectCondition& object = station.object;
    const std::pair<std::function<void()>, LampCode> steps[] = {
        {[] {}, kLampDisarmed | kLampNoTrouble},
        {[&] { object.m_bIsArmed = true, object.ma_AZM = 0x10; }, kLampArmed | kLampNoTrouble},
        {[&] { object.Set(LampFlag::MainsDown), station.timers.access.ForceDue(); }, kLampArmed | kLampTrouble},
        {[&] { object.Set(ObjectLiveFlag::DisarmDelay); }, kLampDisarmDelayOver},
        {[&] { station.timers.test.ForceDue(); }, kLampTestLost},
        {[&] { station.timers.protection.ForceDue(); }, kLampProtectionLost},
        {[&] { object.ma_AZM = 0x2; }, kLampAlarm | kLampTrouble},
        {[&] { station.timers.ignoring.emplace(1h); }, kLampAlarmsIgnored},
        {[&] { station.m_Objects.CorrectRedOfNonquitedLampsByFlagOfDeletedRecords({kKey}); }, kLampNotAcknowledged},
        {[&] { object.Set(ObjectOption::Debtor); }, kLampDebtor},
        {[&] { object.bObjectIsIgnored = true; }, kLampIgnored},
    };
    for (const auto& [change, code] : steps) {
        change();
        EXPECT_EQ(station.LampCodeOf(kKey), code);
    }
    EXPECT_EQ(station.LampCodeOf({9, 9}, true), kLampBig);
}

TEST(LampCodes, MarkWhatIsSwitchedOff)
{
    Station station;
    station.object.ZONE_SHUTDOWN_MASK = 0x3;
    station.timers.protection.SetEnabled(false);
    EXPECT_EQ(station.LampCodeOf(kKey), kLampDisarmedMarked | kLampNoTroubleMarked | kLampPeriodicsOff);
    station.object.Set(ObjectOption::DontShowOffedPeriodics);
    EXPECT_EQ(station.LampCodeOf(kKey), kLampDisarmedMarked | kLampNoTroubleMarked);
    station.object.Set(ObjectOption::DontShowOffedPeriodics, false);

    station.m_DevTypes.DevTypes_Put({.DEVICE_TYPE = 10, .DEV_ALW_SZ_MASK = 0x1});
    EXPECT_EQ(station.LampCodeOf(kKey), kLampDisarmed | kLampNoTroubleMarked | kLampPeriodicsOff);

    station.object.DEVICE_TYPE = kDeviceType4p2;
    EXPECT_EQ(station.LampCodeOf(kKey), kLampDisarmedMarked | kLampNoTrouble);

    station.timers.test.SetEnabled(false);
    station.object.Set(ObjectOption::HideSpecialSymbols);
    EXPECT_EQ(station.LampCodeOf(kKey), kLampDisarmed | kLampNoTrouble);
}

} // namespace
