#include "common/bytes/crc16.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/guid.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/mess_sound_file.h"
#include "station/objects/storage/object_rows.h"
#include "station/objects/storage/send_ways_storage.h"
#include "tests/support/objects/test_station.h"

namespace {

struct ReloadTest : testing::Test {
    /// Writes a row as an editor would, later than all before it.
    void Put(const QString& table, const QString& key, const QString& columns, SqlParams values, bool deleted = false)
    {
        values.insert(values.end(), {deleted, ++now});
        server.db.Execute(
            QString("update or insert into %1 (%2, DELETED_MARK, LASTCHANGETIME_UTC) values (%3) matching (%4)")
                .arg(table, columns, SqlPlaceholders(values.size()), key),
            values);
    }

    void ChangeObject(const QString& assignments)
    {
        server.db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ?, " + assignments + " where NOMER = 12", {++now});
        server.Reload();
    }

    TestStation server;
    ReferenceData& data = server.data;
    TimeKey now = 21000101000000000;
};

TEST_F(ReloadTest, NewDatabaseLoadsAndThenComesToRest)
{
    ASSERT_TRUE(server.Object(kControlPanelAddr));
    EXPECT_EQ(server.Object(kControlPanelAddr)->NAME, "ПКП");
    EXPECT_EQ(server.Object(kControlPanelAddr)->LAMPOS, 0);
    EXPECT_TRUE(data.IsObjectOfWorkstation(kControlPanelAddr, 1));
    EXPECT_TRUE(data.MessType(80).exists);
    EXPECT_TRUE(data.m_DevTypes.DevTypes_GetByType(10));
    EXPECT_FALSE(data.m_EventCodes.GetTable(18).empty());
    EXPECT_TRUE(data.m_a_Operators.at(255).CheckPassword("1"));
    EXPECT_EQ(data.m_a_SendWays.size(), 5u);
    EXPECT_EQ(server.state.m_settings.m_OwnWsRecord.rights, WorkstationRights::All());

    // Another workstation's lamps must not keep this one reloading.
    Put("WS_LAM_POS", "NOMER, RAZDEL, WS", "NOMER, RAZDEL, WS, LAMPOS", {4000, 16, 2, 9});
    server.Reload();
    ChangeList_PollNewUids(data.m_db_changes_list, server.db, {.newMessages = true, .tables = true});
    EXPECT_FALSE(data.m_db_changes_list.AnyTableChanged());
    EXPECT_EQ(server.Object(kControlPanelAddr)->LAMPOS, 0);
}

TEST_F(ReloadTest, RowsOfASaveThatEndsAfterLaterOnesAreFound)
{
    Database importer, clientWithSlowClock;
    importer.Open(server.db.Location());
    clientWithSlowClock.Open(server.db.Location());
    Transaction import(importer), save(clientWithSlowClock);
    WriteObjectToBase(importer, {20, 1}, {}, {}, NextChangeTimeInBase(importer, WatchedTable::Objects));
    WriteObjectToBase(clientWithSlowClock, {21, 1}, {}, {},
                      SystemTimeToTimeKey(QDateTime::currentDateTimeUtc().addSecs(-20000)));
    clientWithSlowClock.Execute(
        "insert into GBRS (GBR_NUM, GBR_NAME, DELETED_MARK, LASTCHANGETIME_UTC) values (3, 'А', 0, 5)");
    for (const quint16 number : {12, 13}) {
        server.AddObject({number, 1});
        Put("GBRS", "GBR_NUM", "GBR_NUM, GBR_NAME", {int(number), "Б"});
        server.Reload();
    }

    save.Commit();
    server.Reload();
    EXPECT_TRUE(server.Object({21, 1}) && data.m_a_Gbrs.contains(3));
    EXPECT_FALSE(server.Object({20, 1}));
    import.Commit();
    server.Reload();
    EXPECT_TRUE(server.Object({20, 1}));

    // The lamps of the new objects have been stored since.
    server.Reload();
    ChangeList_PollNewUids(data.m_db_changes_list, server.db, {.tables = true});
    EXPECT_FALSE(data.m_db_changes_list.AnyTableChanged());
}

TEST_F(ReloadTest, PollMarksOnlyWhatItAsksAbout)
{
    ChangeList& changes = data.m_db_changes_list;
    server.db.Execute("insert into MESS_LOG (MESSAGE_ID, MESS_LOG_EDITING_UTC) values (5, 7)");
    ChangeList_PollNewUids(changes, server.db, {.acknowledgements = MessageIdRange{6, 9}});
    EXPECT_FALSE(changes.AnyTableChanged() || changes.newMessages.changed || changes.acknowledgements.changed);
    ChangeList_PollNewUids(changes, server.db, {.newMessages = true, .acknowledgements = MessageIdRange{5, 5}});
    EXPECT_TRUE(changes.newMessages.changed && changes.acknowledgements.changed);
    EXPECT_FALSE(changes.AnyTableChanged());
}

TEST_F(ReloadTest, SmallTablesFollowInsertionsAndDeletions)
{
    const auto putAll = [&](bool deleted) {
        Put("GBRS", "GBR_NUM", "GBR_NUM, GBR_NAME", {3, ""}, deleted);
        Put("GBRS", "GBR_NUM", "GBR_NUM, GBR_NAME", {256, "лишняя"}, deleted);
        Put("HOLIDAYS_ZV23", "H_MONTH, H_DAY", "H_MONTH, H_DAY", {3, 8}, deleted);
        Put("NUMBERSHIFTS", "REGGROUPID", "REGGROUPID, NUMBERSHIFT, REGIONNAME", {-4, -100, 0x44434241}, deleted);
        Put("BRELOK11_14_DATA", "BREL_ID", "BREL_ID, USER_NAME", {40000, "Иванов"}, deleted);
        Put("OPERS", "OPERID", "OPERID, NAME, OPERPASSWORD, RIGHTS_32SET", {7, "Ольга", "a b", 3}, deleted);
        Put("OBJ_GROUPS", "GROUP1_255", "GROUP1_255, DEST_WS", {2, "3|"}, deleted);
        Put("MESS_TYPES", "MESS_TYPE", "MESS_TYPE, MESS_TEXT", {80, "  Тревога!"}, deleted);
        server.Reload();
    };

    putAll(false);
    EXPECT_EQ(data.m_a_Gbrs, (std::map<quint16, s_GbrItem>{{3, {3, "ГБР 3", ""}}}));
    EXPECT_TRUE(data.m_a_Holidays.contains({3, 8}));
    EXPECT_EQ(data.m_a_NumberShifts.at(-4), (NumberShift{-4, -100, 0x434241}));
    EXPECT_EQ(data.m_a_KeyFobs.at(40000), "Иванов");
    EXPECT_EQ(data.m_a_Operators.at(7).rights, J_viewonly);
    EXPECT_TRUE(data.m_a_Operators.at(7).CheckPassword("ab"));
    EXPECT_FALSE(data.m_a_Operators.at(7).CheckPassword(""));
    EXPECT_TRUE(data.m_a_ObjGroups.ObjGroups_IsWsInGroup(3, 2));
    EXPECT_EQ(data.MessType(80).MESS_TEXT, "Тревога!");

    putAll(true);
    EXPECT_TRUE(data.m_a_Gbrs.empty() && data.m_a_NumberShifts.empty() && data.m_a_KeyFobs.empty());
    EXPECT_FALSE(data.m_a_Holidays.contains({3, 8}));
    EXPECT_FALSE(data.m_a_Operators.contains(7));
    EXPECT_FALSE(data.m_a_ObjGroups.ObjGroups_IsWsInGroup(3, 2));
    EXPECT_FALSE(data.MessType(80).exists);
}

TEST_F(ReloadTest, FullHolidayListStillTakesDeletions)
{
    for (int i = 0; i <= int(kMaxHolidays); ++i)
        Put("HOLIDAYS_ZV23", "H_MONTH, H_DAY", "H_MONTH, H_DAY", {i / 28 + 1, i % 28 + 1});
    server.Reload();
    EXPECT_EQ(data.m_a_Holidays.size(), kMaxHolidays);
    Put("HOLIDAYS_ZV23", "H_MONTH, H_DAY", "H_MONTH, H_DAY", {9, 1}, true);
    server.Reload();
    EXPECT_FALSE(data.m_a_Holidays.contains({9, 1}));
}

TEST_F(ReloadTest, AnAlarmWhoseRowIsLostOrIncompleteStaysOne)
{
    server.db.Execute("delete from MESS_TYPES where MESS_TYPE = 82");
    Put("MESS_TYPES", "MESS_TYPE", "MESS_TYPE, IS_QUIT", {80, std::nullopt});
    Put("POINTID_ALT", "DEVTYPE, TAG_PID_CODE", "DEVTYPE, TAG_PID_CODE, TEXT_1_2, NEEDQUIT, ACTION_PID",
        {100, 130, "Взлом", 1, 4});
    data.m_a_MessTypes.clear();
    server.Reload();
    EXPECT_TRUE(data.MessType(82).IS_QUIT);
    EXPECT_TRUE(data.MessType(80).exists && data.MessType(80).IS_QUIT);
    EXPECT_EQ(data.MessType(82).m_GetText(), "ПОЖАР-2, зона %s");
    EXPECT_FALSE(data.m_EventCodes.FindEntry(100, {130}));
}

TEST_F(ReloadTest, DeletedUserTypeLeavesNoSignalsToItsSuccessor)
{
    constexpr auto kSignal = "DEVTYPE, TAG_PID_CODE, TEXT_1_2, NEEDQUIT, COLOR_INDX, SOUND_ON, ACTION_PID";
    // As an early version left it.
    Put("DEVICESOFUSER", "DEVICE_TYPE",
        "DEVICE_TYPE, DEVICE_SUB_TYPE, DEVICE_DESC, ZONES_NUM, DEV_BZ_MASK, DEV_ALW_EZ_MASK, DEV_ALW_SZ_MASK, "
        "DEV_ALW_FZ_MASK, DEV_ALW_ABZ_MASK, DEV_ALW_UZ_MASK, DEVICE_ORDER_ZB, M_DECR_ZONE_NUM",
        {100, 3, "Свой", 16, 0xFFFF, 0, 0, 0, 0, 0, std::nullopt, std::nullopt});
    Put("POINTID_ALT", "DEVTYPE, TAG_PID_CODE", kSignal, {100, 1130, "старый", 1, 2, 1, 4});
    server.Reload();
    EXPECT_TRUE(data.m_DevTypes.DevTypes_GetByType(100));
    EXPECT_EQ(data.m_EventCodes.FindEntry(100, {130, true}),
              (s_EventCodeEntry{{130, true}, "старый", 4, true, true, 2}));

    server.db.Execute("delete from POINTID_ALT where DEVTYPE = 100");
    Put("POINTID_ALT", "DEVTYPE", "DEVTYPE", {100}, true);
    Put("POINTID_ALT", "DEVTYPE, TAG_PID_CODE", kSignal, {100, 5, "новый", 0, 0, 0, 0});
    for (const int type : {100, 10})
        Put("DEVICESOFUSER", "DEVICE_TYPE", "DEVICE_TYPE, DEVICE_DESC", {type, ""}, true);
    server.Reload();
    EXPECT_FALSE(data.m_EventCodes.FindEntry(100, {130, true}));
    EXPECT_TRUE(data.m_EventCodes.FindEntry(100, {5}));
    EXPECT_FALSE(data.m_DevTypes.DevTypes_GetByType(100));
    EXPECT_TRUE(data.m_DevTypes.DevTypes_GetByType(10));
}

TEST_F(ReloadTest, ServerAndClientTakeTheirOwnShareOfRightsAndSettings)
{
    Put("WS_RIGHTS", "WS_CLIENT_NUM", "WS_CLIENT_NUM, CAN_QUIT, CAN_REPORT, ISENABLETOCONNECT, LOGIN_FOR",
        {2, 1, 2, 1, "пост 2"});
    Put("INTER_WS_SETTS", "UID",
        "UID, M_FIREMONITORING_ISON, M_FIREMONITORING_WS, M_FIREMONITORING_SER_CONNECTED, "
        "M_FIREMONITORING_SER_TRIG_LOST, INDIC_FOR_CLI_MODEM_ON",
        {0, 1, 51, 1, 1, 1});
    server.Reload();
    const TestStation client(server, 2);

    EXPECT_EQ(server.state.m_workstations.Find(2)->login, "пост#2");
    EXPECT_EQ(client.state.m_settings.m_OwnWsRecord.rights, WorkstationRights{.canQuit = true});
    EXPECT_TRUE(client.state.m_workstations.All().empty());

    EXPECT_EQ(client.data.m_FireMonConnSetts.Get().workstation, 1);
    EXPECT_TRUE(client.data.m_FireMonConnected.Get());
    EXPECT_FALSE(data.m_FireMonConnected.Get()) << "the exchange runs here";
    EXPECT_TRUE(data.m_FireMonTrigLost && !client.data.m_FireMonTrigLost);
    EXPECT_EQ(client.data.m_IndicForCli.modemOn, 1);
}

TEST_F(ReloadTest, AnOperatorAtWorkHasHisNewRightsAtOnce)
{
    const auto grant = [&](quint32 rights) {
        Put("OPERS", "OPERID", "OPERID, NAME, RIGHTS_32SET", {7, "Ольга", SqlMask(rights)});
        server.Reload();
    };
    grant(J_viewonly);
    server.state.m_curOperator = data.m_a_Operators.at(7);
    server.state.m_configuratorOperator = {.number = 7}; // Has not logged in.
    grant(J_quiting | C_come_in);
    EXPECT_EQ(server.state.m_curOperator.rights, J_quiting | C_come_in);
    EXPECT_EQ(server.state.m_configuratorOperator.rights, kDefaultOperatorRights);
}

TEST_F(ReloadTest, StoredValuesAreBroughtIntoRange)
{
    server.AddObject({12, 1});
    ChangeObject("ZONE_BEING_MASK = 196863, ZONE_FIRE_MASK = 3855, WORKSTATION = 51, TECHNIC_NUM = 33, "
                 "M_PARTSCOUNT = 20, HARD_PERIODICS = 2, TEST_INT = null, MIN_INT = -5, ACCESS_INT = 70000");
    const CObjectCondition& object = *server.Object({12, 1});
    EXPECT_EQ(object.ZONE_BEING_MASK, 0xFFu);
    EXPECT_EQ(object.ZONE_FIRE_MASK, 0x0Fu);
    EXPECT_EQ(std::tuple(object.WORKSTATION, object.TECHNIC_NUM, object.M_PARTSCOUNT), std::tuple(50, 4, 16));
    EXPECT_EQ(data.m_Objects.m_a_ObjTimers_GetRawPtr({12, 1})->Intervals(),
              (ObjectIntervals{false, 2, false, 65000, 65000}));

    ChangeObject("HARD_PERIODICS = 7, ZONE_BEING_MASK = null");
    EXPECT_TRUE(object.Has(ObjectOption::HardTest) && !object.Has(ObjectOption::HardMin));
    EXPECT_EQ(object.ZONE_BEING_MASK, 0xFFu);
    EXPECT_EQ(object.ZONE_FIRE_MASK, 0u);
}

TEST_F(ReloadTest, FirstLoadJoinsLaterChildrenAndRestoresTheSnapshot)
{
    ObjectConfig parent;
    parent.JOINED_OBJECTZ = "20";
    StoreTestObject(server.db, {12, 1}, parent);
    StoreTestObject(server.db, {20, 1});
    data.m_Objects.m_a_SnapShot[{20, 1}] = {.flags = s_LampSnapshotEntry::Armed, .ma_AZM = 1};

    ASSERT_TRUE(LoadAllReferenceData(data, server.state, server.ui));
    EXPECT_EQ(server.Object({20, 1})->m_ParentObject, (s_ObjAddr{12, 1}));
    EXPECT_TRUE(server.Object({20, 1})->m_bIsArmed);

    ChangeObject("DELETED_MARK = 1");
    EXPECT_TRUE(server.Object({20, 1})->m_ParentObject.IsNull());
    EXPECT_EQ(server.db.QueryInt("select count(*) from WS_LAM_POS where NOMER = 12"), 0);
}

TEST_F(ReloadTest, FailedReloadReadsTheSameRowsAgain)
{
    StoreTestObject(server.db, {12, 1});
    server.db.Execute("alter table IMEI_OF_OBJECT alter IN_USE to HIDDEN");
    server.db.Execute("insert into IMEI_OF_OBJECT (NOMER, RAZDEL, IMEI) values (12, 1, 99)");
    EXPECT_FALSE(PollAndReloadTables(data, server.state, server.ui));
    EXPECT_TRUE(server.state.m_bDataLoaded) << "alarms must go on by the old data";

    server.db.Execute("alter table IMEI_OF_OBJECT alter HIDDEN to IN_USE");
    EXPECT_TRUE(ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(data, server.state, server.ui));
    EXPECT_TRUE(server.state.m_bDataLoaded);
    EXPECT_TRUE(server.Object({12, 1})->m_CItemsList_IMEI_OF_OBJECT.contains(99));
    EXPECT_TRUE(server.Object({12, 1})->LAMPOS);
}

TEST_F(ReloadTest, OwnSoundsAreExtractedUnderSafeNamesOnly)
{
    const QByteArray body("RIFF\0sound", 10);
    constexpr auto kColumns = "MESS_TYPE, MESS_SOUND_ISON, MESS_SOUND_BODY, MESS_ORIG_SOUND_BODY_SIZE, "
                              "MESS_ORIG_SOUND_BODY_CRC16, MESS_ORIG_SOUND_EXT";
    Put("MESS_TYPES", "MESS_TYPE", kColumns, {37, 1, body, body.size(), Crc16Ccitt(body), "wav"});
    Put("MESS_TYPES", "MESS_TYPE", kColumns, {38, 1, body, body.size(), Crc16Ccitt(body), "/../../x"});
    server.Reload();

    const QString path = platform::InstallationPath("MESS_SOUNDS/sound_00000037_00000000.wav");
    EXPECT_EQ(*platform::ReadFile(path), body);
    EXPECT_EQ(data.MessType(38).soundMode, MessSoundMode::Default);
    EXPECT_EQ(s_mess_sound_file::MakeName(data.MessType(38)), "");

    EXPECT_FALSE(s_mess_sound_file::ExtractTypeFile(data.MessType(37), server.db, true));
    ASSERT_TRUE(platform::ReplaceFile(path, "RIFF_sound"));
    EXPECT_TRUE(s_mess_sound_file::ExtractTypeFile(data.MessType(37), server.db, true));
    EXPECT_TRUE(s_mess_sound_file::ExtractDemoFile(data.MessType(37), server.db, false));
    EXPECT_FALSE(s_mess_sound_file::ExtractFromBase(data.MessType(37), server.db, path + "/below a file", false));
}

TEST_F(ReloadTest, SendWaysComeFromTheOldFilesOnceAndThenFollowTheTable)
{
    const QByteArray guid = "0a1b2c3d-0000-4000-8000-00000000cafe";
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath("SMSMAILsetts.json"),
                                      R"({"e_defaultness_UserSet": [{"m_GUID": ")" + guid +
                                          R"(", "m_defaultness": 4, "m_ison": 1, "m_sendtype": 2,
                                          "m_mail_setts": {"m_MailServer": "smtp.example.org"}}],
                                          "e_defaultness_ForTechnic": [{"m_defaultness": 6,
                                          "m_GUID": "0a1b2c3d-0000-4000-8000-00000000beef",
                                          "m_GUID_referent": ")" +
                                          guid + R"("}]})"));
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath("settings_common.json"),
                                      R"({"m_GBR_SmsWayGuid": ")" + guid + R"("})"));
    // As a station that moves in does while it still has its first, empty database.
    ASSERT_TRUE(server.state.m_settings.SaveLoadJson(true, data.m_a_SendWays));
    server.db.Execute("delete from SMSWAYS_LIST");
    ASSERT_TRUE(LoadAllReferenceData(data, server.state, server.ui));

    s_SendWaysSetts ways = data.m_a_SendWays;
    s_SendWay& mail = ways.at(GuidFromText(guid));
    EXPECT_EQ(mail.m_mail_setts.m_MailServer, "smtp.example.org");
    for (const e_defaultness kind : {e_defaultness_ForGBR, e_defaultness_ForTechnic})
        EXPECT_EQ(ways.at(m_a_SendWays_GetGuidOfDefaultWay(ways, kind)).GetReferentGuid(), mail.m_GUID) << kind;

    TestStation client(server, 2);
    mail.m_way_caption = "Почта д'Арк";
    mail.m_mail_setts.SetPassword("тайна");
    ASSERT_TRUE(m_a_SendWays_SaveToBase(server.db, ways));
    client.Reload();
    EXPECT_EQ(client.data.m_a_SendWays, ways);

    // Meanwhile the client adds one and changes another, of which the server has not heard.
    const s_SendWaysSetts known = ways;
    s_SendWaysSetts& clientWays = client.data.m_a_SendWays;
    const QUuid added = QUuid::createUuid();
    clientWays[added] = {.m_GUID = added, .m_defaultness = e_defaultness_UserSet};
    const QUuid rule = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForSms);
    clientWays.at(rule).SetReferentGuidFromText(GuidToText(added));
    ASSERT_TRUE(m_a_SendWays_SaveToBase(client.db, clientWays, known));

    ways.erase(GuidFromText(guid));
    ASSERT_TRUE(m_a_SendWays_SaveToBase(server.db, ways, known));
    client.Reload();
    EXPECT_FALSE(clientWays.contains(GuidFromText(guid)));
    EXPECT_TRUE(clientWays.contains(added));
    EXPECT_EQ(clientWays.at(rule).GetReferentGuid(), added);
}

} // namespace
