#include "station/core/json.h"
#include "tests/support/events/processing_station.h"

#include <gmock/gmock.h>

#include <thread>

using testing::ElementsAre;
using testing::Pair;

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kBank{13, 1};

class JournalTest : public EventsTest {
protected:
    CObjectCondition& shop = AddObject(kShop);
    CObjectCondition& bank = AddObject(kBank);
    CWatcherGridArray& rows = journal.Rows();

    void Load() { journal.safe_LoadNewWatcherMessagesFromBase(); }

    /// By operator 9, whose commit comes while this workstation is acknowledging, too.
    static std::jthread AcknowledgeAt(ProcessingStation& other, qint64 row)
    {
        auto transaction = std::make_unique<Transaction>(other.db);
        other.db.Execute("update MESS_LOG set QUIT_REASON = ?, OPERID = 9 where MESSAGE_ID = ?",
                         {kQuitByOperator, row});
        return std::jthread([transaction = std::move(transaction)] {
            std::this_thread::sleep_for(50ms);
            transaction->Commit();
        });
    }
};

TEST_F(JournalTest, KeepsTheNewestRowsAndAnnouncesEachLoadOnce)
{
    state.m_settings.m_dwdRowsInWatcherGrid = 3;
    state.m_settings.m_bAutoSetWatcherCursorOnTop_byNewMess = true;
    std::vector<std::pair<int, int>> batches;
    std::vector<qint64> cursors;
    QObject::connect(&rows, &JournalRowArray::RowsAdded,
                     [&](int added, int dropped) { batches.emplace_back(added, dropped); });
    QObject::connect(&journal, &Journal::CursorWanted, [&](qint64 id) { cursors.push_back(id); });

    for (quint8 zone = 1; zone <= 4; ++zone)
        Receive(kBank, kMessZoneAlarm, zone);
    Load();
    Load();
    EXPECT_EQ(rows.ItemAtRow(0)->dataWord, 4);
    EXPECT_EQ(rows.ItemAtRow(2)->dataWord, 2);
    EXPECT_THAT(cursors, ElementsAre(rows.ItemAtRow(0)->id));
    EXPECT_EQ(data.m_db_changes_list.newMessages.value, rows.LastItemId());

    for (quint8 zone = 1; zone <= 3; ++zone)
        Receive(kShop, kMessZoneAlarm, zone);
    Load();
    EXPECT_THAT(batches, ElementsAre(Pair(3, 0), Pair(3, 3)));

    // Nobody could acknowledge the bank's rows any more.
    journal.CorrectRedLamps();
    EXPECT_FALSE(bank.Has(LampFlag::NotAcknowledged));
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));
}

TEST_F(JournalTest, AnAcknowledgementReachesTheOtherWorkstationAndCountsOnce)
{
    ProcessingStation client(*this, 2);
    client.state.m_curOperator.number = 9;
    Receive(kShop, kMessZoneAlarm, 1);
    Receive(kShop, kMessZoneAlarm, 2);
    Load();
    client.journal.safe_LoadNewWatcherMessagesFromBase();
    const CJournalElement first = *rows.ItemAt(0);

    client.processor.Acknowledge(first);
    Load();
    EXPECT_EQ(rows.ItemAt(0)->quitReason, kQuitByOperator);
    EXPECT_EQ(rows.ItemAt(0)->operatorNumber, 9);
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));

    clock.Advance(5s);
    const auto stored = StoredRows();
    processor.Acknowledge(first);
    EXPECT_EQ(StoredRows(), stored);

    // A clock that is behind must not hide an acknowledgement.
    clock.SetWallTime(platform::UtcNow().addSecs(-3600));
    client.processor.Acknowledge(stored[1]);
    Load();
    EXPECT_EQ(rows.UnquitedCount(), 0);
    EXPECT_FALSE(shop.Has(LampFlag::NotAcknowledged));
}

TEST_F(JournalTest, TwoOperatorsAcknowledgeTheSameAlarmAtOnce)
{
    ProcessingStation other(*this, 2);
    Receive(kShop, kMessZoneAlarm, 1);
    Load();
    const std::jthread colleague = AcknowledgeAt(other, rows.ItemAt(0)->id);
    processor.Acknowledge(*rows.ItemAt(0));
    EXPECT_EQ(ui.NoticeTexts(), QStringList());
    EXPECT_EQ(rows.ItemAt(0)->operatorNumber, 9);
}

TEST_F(JournalTest, ForceWaitsForAColleagueWhoIsAcknowledging)
{
    ProcessingStation other(*this, 2);
    for (quint8 zone = 1; zone <= 2; ++zone)
        Receive(kShop, kMessZoneAlarm, zone);
    Load();
    const std::jthread colleague = AcknowledgeAt(other, rows.ItemAt(0)->id);
    journal.NoteCovered();
    ASSERT_TRUE(journal.AcknowledgeAllByForce(kOperatorNumber));
    EXPECT_EQ(db.QueryInt("select count(*) from MESS_LOG where OPERID = 9"), 1);
    EXPECT_EQ(rows.ItemAt(1)->quitReason, kQuitForced);
}

TEST_F(JournalTest, AcknowledgingAnOperatorsActionLeavesItHis)
{
    for (const quint16 code : {kOperDisarmed, kOperArmed})
        data.m_a_MessTypes[code].IS_QUIT = true;
    processor.ProMes_MakeOperatorEvent(kOperDisarmed, kShop, {.by = s_OperatorRecord{.number = 3}});
    processor.ProMes_MakeOperatorEvent(kOperArmed, kShop, {.by = s_OperatorRecord{.number = 4}});
    Load();

    processor.Acknowledge(*rows.ItemAt(0));
    EXPECT_EQ(rows.ItemAt(0)->quitReason, kQuitByOperator);
    EXPECT_EQ(rows.ItemAt(0)->operatorNumber, 3);
    journal.NoteCovered();
    ASSERT_TRUE(journal.AcknowledgeAllByForce(kOperatorNumber));
    EXPECT_EQ(rows.ItemAt(1)->quitReason, kQuitForced);
    EXPECT_EQ(rows.ItemAt(1)->operatorNumber, 4);
}

TEST_F(JournalTest, TheOutsidersHearOnceOfEachAcknowledgementWhereverItIsMade)
{
    ProcessingStation client(*this, 2);
    state.m_settings.m_Cabinet_ison = client.state.m_settings.m_Cabinet_ison = true;
    outputs.serviceMode = client.outputs.serviceMode = MessageService::kAlarms;
    client.state.m_curOperator.number = 9;
    processor.ProMes_MakeSystemEvent(kSysProtectionLost, kShop);
    for (quint8 zone = 1; zone <= 4; ++zone)
        Receive(kShop, kMessZoneAlarm, zone);
    Load();
    Receive(kShop, kMessZoneAlarm, 5);
    outputs.cabinet.Take();
    outputs.serviceAlarms.clear();

    // The first is no device's message. The second is seen at the next poll, the third when the server's operator is
    // late, and the last before the server has loaded its row. The fourth is the server's own.
    const auto stored = StoredRows();
    for (const int row : {0, 1, 5})
        client.processor.Acknowledge(stored[row]);
    Load();
    client.processor.Acknowledge(stored[2]);
    processor.Acknowledge(stored[2]);
    processor.Acknowledge(stored[3]);
    Load();

    std::vector<std::pair<qint64, int>> lines;
    for (const JournalInsert& line : outputs.cabinet.Take())
        lines.emplace_back(line.rowIdText.toLongLong(), line.operatorIdText.toInt());
    EXPECT_THAT(lines, ElementsAre(Pair(stored[1].id, 9), Pair(stored[5].id, 9), Pair(stored[2].id, 9),
                                   Pair(stored[3].id, kOperatorNumber)));
    EXPECT_THAT(outputs.serviceAlarms, testing::Each(MessageService::kAcknowledgedCode));
    EXPECT_EQ(outputs.serviceAlarms.size(), 4u);
    EXPECT_TRUE(client.outputs.cabinet.Take().empty());
}

TEST_F(JournalTest, AWorkstationThatStartsWithASlowClockStillHasItsAcknowledgementsSeen)
{
    Receive(kShop, kMessZoneAlarm, 1);
    Receive(kShop, kMessZoneAlarm, 2);
    Load();
    processor.Acknowledge(*rows.ItemAt(0));

    clock.SetWallTime(platform::UtcNow().addSecs(-3600));
    ProcessingStation client(*this, 2);
    // The row with the latest acknowledgement is not among the client's.
    client.state.m_settings.m_dwdRowsInWatcherGrid = 1;
    client.journal.Reload();
    client.processor.Acknowledge(*client.journal.Rows().ItemAt(0));
    Load();
    EXPECT_EQ(rows.UnquitedCount(), 0);
}

TEST_F(JournalTest, NeitherAnOldAlarmNorAForcedAcknowledgementMakesEachRefreshReadTheJournal)
{
    const auto rowsReadByRefresh = [this] {
        const auto rowsRead = [this] {
            return db.QueryInt("select MON$RECORD_SEQ_READS + MON$RECORD_IDX_READS from MON$RECORD_STATS "
                               "join MON$ATTACHMENTS using (MON$STAT_ID) where MON$ATTACHMENT_ID = current_connection");
        };
        Load();
        const qint64 before = rowsRead();
        Load();
        return rowsRead() - before;
    };
    Receive(kShop, kMessZoneAlarm, 1);
    db.Execute("execute block as declare N integer = 11000; begin while (N > 0) do begin N = N - 1; "
               "insert into MESS_LOG (MESSAGE_ID, QUIT_REASON) values (gen_id(NEW_MESS_ID, 1), 1); end end");
    Receive(kShop, kMessZoneAlarm, 2);
    EXPECT_LT(rowsReadByRefresh(), 100);

    db.Execute("update MESS_LOG set QUIT_REASON = ?", {kQuitAwaited});
    journal.NoteCovered();
    ASSERT_TRUE(journal.AcknowledgeAllByForce(kOperatorNumber));
    Receive(kShop, kMessZoneAlarm, 3);
    EXPECT_LT(rowsReadByRefresh(), 100);
}

TEST_F(JournalTest, AcknowledgingNeedsTheRightsAndAWorkingDatabase)
{
    ProcessingStation client(*this, 2);
    Receive(kShop, kMessZoneAlarm, 1);
    Load();
    const CJournalElement row = *rows.ItemAt(0);
    const auto expectRefused = [&](ProcessingStation& station) {
        EXPECT_FALSE(station.processor.CanAcknowledge(row));
        station.processor.Acknowledge(row);
    };
    client.state.m_settings.m_OwnWsRecord.rights.canQuit = false;
    expectRefused(client);
    for (const s_OperatorRecord& who :
         {s_OperatorRecord{.rights = J_zonez, .number = 7}, s_OperatorRecord{.rights = J_quiting, .number = 0},
          s_OperatorRecord{.rights = J_quiting, .number = 256}}) {
        state.m_curOperator = who;
        expectRefused(*this);
    }
    state.m_curOperator = {.rights = J_quiting, .number = 7};
    s_MessForProcessing fromStranger(kMessKindAcknowledgement);
    fromStranger.m_bySourceWs = 3;
    fromStranger.m_Operator = state.m_curOperator;
    fromStranger.m_Quit = {.id = row.id};
    processor.ProMes_ProcessIncomingMessage(fromStranger);
    EXPECT_TRUE(StoredRows()[0].QuitReasonIs4());

    Transaction locking(client.db);
    client.db.Execute("update MESS_LOG set COLOR=1");
    processor.Acknowledge(row);
    EXPECT_TRUE(ui.WasTold("Ошибка при квитировании"));
    EXPECT_EQ(rows.UnquitedCount(), 1);

    locking.Rollback();
    processor.Acknowledge(row);
    EXPECT_EQ(rows.UnquitedCount(), 0);
    EXPECT_FALSE(shop.Has(LampFlag::NotAcknowledged));
}

TEST_F(JournalTest, FiltersChangeWhatIsShownButNotWhatWaits)
{
    bank.WORKSTATION = 2;
    data.m_a_ObjGroups.ObjGroups_ParseGroup(2, "3|");
    Receive(kBank, kMessZoneAlarm, 1);
    Receive(kShop, kMessZoneAlarm, 1);
    processor.ProMes_MakeOperatorEvent(kOperShiftTaken);
    Load();
    const auto counts = [this] { return std::pair(rows.Count(), rows.UnquitedCount()); };
    EXPECT_THAT(counts(), Pair(2, 1));

    rows.SetFilterObject({99, 1}, true);
    EXPECT_THAT(counts(), Pair(0, 1));
    rows.SetFilterObject(kShop, true);
    EXPECT_THAT(counts(), Pair(1, 1));
    rows.SetFilterObject(kShop, false);
    journal.SetGroupFilter(false);
    EXPECT_THAT(counts(), Pair(3, 2));

    // The bank's row is acknowledged elsewhere while it is hidden here.
    journal.SetGroupFilter(true);
    db.Execute("update MESS_LOG set QUIT_REASON=1, MESS_LOG_EDITING_UTC=? where NOMER=13", {GetUtcNowTimeKey()});
    Load();
    journal.SetGroupFilter(false);
    EXPECT_THAT(counts(), Pair(3, 1));
}

TEST_F(JournalTest, TheServerShowsWhatNoOtherWorkstationWould)
{
    bank.WORKSTATION = 2;
    Receive(kBank, kMessZoneAlarm, 1);
    Load();
    EXPECT_THAT(std::pair(rows.Count(), rows.UnquitedCount()), Pair(1, 1));

    const auto showsAlarm = [this] {
        journal.Refilter();
        journal.CorrectRedLamps();
        return rows.Count() == 1 && bank.Has(LampFlag::NotAcknowledged);
    };
    data.m_a_ObjGroups.ObjGroups_ParseGroup(2, "3|");
    EXPECT_FALSE(showsAlarm());
    data.m_AwayWorkstations.set(3);
    EXPECT_TRUE(showsAlarm());
    EXPECT_TRUE(processor.CanAcknowledge(*rows.ItemAt(0)));

    data.m_AwayWorkstations.reset(3);
    EXPECT_EQ(journal.BottomRows().Count(), 1);
    Receive(kBank, kMessDisarmed, {}, 1);
    EXPECT_EQ(journal.BottomRows().Count(), 0);
}

TEST_F(JournalTest, AReloadRestoresTheRowsTheLampsAndTheDevicesAddress)
{
    s_decoded_six_bytes alarm = AlarmRecord(kShop, kMessZoneAlarm, 1);
    alarm.CONT.atr.uniqnum.address.gr = 0xF0000001;
    processor.ProMes_ProcessAlarmRecord(alarm);
    processor.ProMes_MakeSystemEvent(kSysTestLost, kShop);
    shop.Live() = {};
    bank.Set(LampFlag::NotAcknowledged);

    journal.Reload();
    EXPECT_EQ(rows.Count(), 2);
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));
    EXPECT_FALSE(bank.Has(LampFlag::NotAcknowledged));
    EXPECT_EQ(shop.m_GroupId, 0xF0000001);
    EXPECT_EQ(ui.openBanners, 0);
}

TEST_F(JournalTest, ALampFollowsItsRowsButNeverGoesOutBeforeTheRowOfAnAlarm)
{
    Receive(kBank, kMessZoneAlarm, 1);
    ProcessingStation client(*this, 2);
    const auto isRed = [&client] {
        client.journal.safe_LoadNewWatcherMessagesFromBase();
        return client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->Has(LampFlag::NotAcknowledged);
    };
    const auto acknowledgeAll = [this] {
        Load();
        for (const CJournalElement& row : rows.UnquitedOfObject(kShop))
            processor.Acknowledge(row);
    };
    EXPECT_FALSE(isRed());

    // Another workstation is faster than the client's poll.
    Receive(kShop, kMessZoneAlarm, 1);
    client.TakeCopiesFrom(*this);
    acknowledgeAll();
    EXPECT_FALSE(isRed());

    Receive(kShop, kMessDisarmed, {}, 1);
    {
        const MessageProcessor::IntakePass rowsAreYetToBeWritten(processor);
        Receive(kShop, kMessZoneAlarm, 2);
        client.TakeCopiesFrom(*this);
        EXPECT_TRUE(isRed());
    }
    EXPECT_TRUE(isRed());
    acknowledgeAll();
    EXPECT_FALSE(isRed());

    Receive(kShop, kMessZoneAlarm, 4);
    client.TakeCopiesFrom(*this);
    EXPECT_TRUE(isRed());
    client.processor.Acknowledge(client.journal.Rows().UnquitedOfObject(kShop).at(0));
    Load();
    EXPECT_FALSE(shop.Has(LampFlag::NotAcknowledged)) << "the client was faster than the server's own poll";

    // Its operator logs in when the row has long been loaded.
    Receive(kShop, kMessZoneAlarm, 3);
    acknowledgeAll();
    EXPECT_FALSE(isRed());
    client.TakeCopiesFrom(*this);
    clock.Advance(11s);
    Receive(kBank, kMessArmed, {}, 1);
    EXPECT_FALSE(isRed());
}

TEST_F(JournalTest, TheLampsOfOtherGroupsAreRedOnceTheirRowsAreShown)
{
    ProcessingStation client(*this, 2);
    CObjectCondition& foreign = *client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kBank);
    foreign.WORKSTATION = 2;
    client.data.m_a_ObjGroups.ObjGroups_ParseGroup(2, "3|");
    Receive(kShop, kMessArmed, {}, 1);
    client.journal.safe_LoadNewWatcherMessagesFromBase();
    Receive(kBank, kMessZoneAlarm, 1);
    client.TakeCopiesFrom(*this);
    client.journal.safe_LoadNewWatcherMessagesFromBase();
    client.journal.SetGroupFilter(false);

    // The rows cannot be read just now.
    client.db.Create(db.Location().path + ".empty");
    client.journal.CorrectRedLamps();
    client.db.Open(db.Location());
    client.journal.CorrectRedLamps();
    EXPECT_TRUE(foreign.Has(LampFlag::NotAcknowledged));
}

TEST_F(JournalTest, AFailingLoadIsReportedOnceAndCatchesUpLater)
{
    Receive(kShop, kMessZoneAlarm, 1);
    const s_DBLocation location = db.Location();
    db.Create(location.path + ".empty");
    Load();
    Load();
    EXPECT_EQ(ui.NoticeTexts().filter("ОШИБКА10").size(), 1);
    db.Open(location);
    Load();
    EXPECT_EQ(rows.Count(), 1);
}

TEST_F(JournalTest, AHiddenAlarmStaysInTheBottomTableUntilAnOperatorClearsIt)
{
    for (const CJournalElement& row : {CJournalElement{.address = kShop, .code = kMessZoneAlarm, .dataWord = 1},
                                       CJournalElement{.address = kShop, .code = kMessZoneAlarm, .dataWord = 1},
                                       CJournalElement{.address = kShop, .code = kMessHiddenAlarm},
                                       CJournalElement{.address = kBank, .code = kMessZoneAlarm, .dataWord = 1}})
        journal.AddJournalItemLocked(row);
    EXPECT_EQ(journal.BottomRows().Count(), 3);
    journal.SetObjectQuitedMark(kShop, false);
    EXPECT_EQ(journal.BottomRows().Count(), 2);

    state.m_msgKindHold.SetAllOn();
    journal.SetObjectQuitedMark_Locked(kShop, true);
    EXPECT_EQ(journal.BottomRows().Count(), 2);
    journal.SetObjectQuitedMark(kShop, true);
    EXPECT_EQ(journal.BottomRows().Count(), 1);
}

TEST_F(JournalTest, ANewRowComesBackFromTheDatabaseWithAllItsValues)
{
    JournalInsert row{{.timeUtc = 20210305140607008,
                       .deviceTimeUtc = 20210305140606001,
                       .comment = "Ёж",
                       .address = {16000, 16},
                       .code = 0xFFFE,
                       .kind = 'U',
                       .colorIndex = 200,
                       .quitReason = kQuitAwaited,
                       .operatorNumber = 255,
                       .user = 254,
                       .dataWord = 0xFFFD,
                       .contactId = 0xFFFFFFFC,
                       .busSubAddress = 251,
                       .teamNumber = 0xFFFA,
                       .channelPri = 249,
                       .channelPer = 248,
                       .gsmLevel = 247,
                       .levelLetter = u'П',
                       .levelDigit = 'A',
                       .realNumber = 0xFFFFFFF6,
                       .region = 0xFFFFFFF5,
                       .regionGroup = 0xFFFFFFF4,
                       .newCoding = true,
                       .wasArmed = true,
                       .fromReceiver = true,
                       .deviceTimeWasNull = true,
                       .deviceTimeWasOld = true}};
    row.fireMark = {true, 101, 505};
    row.filterKind = 3;
    row.id = row.InsertIntoMessLog(db);

    CJournalElement stored = StoredRows().back();
    EXPECT_TRUE(stored.time.isValid());
    stored.time = {};
    EXPECT_EQ(stored, row);
    const Row rest = *db.QueryRow("select FIREMON_IS_FOR, FIREMON_IS_SENT, FIREMON_STATUS, FIREMON_ALARM, "
                                  "TYPEFOR_CLIENTFILTER from MESS_LOG");
    int column = 0;
    for (const int value : {1, 0, 101, 505, 3})
        EXPECT_EQ(rest.Int(column++), value);

    db.Execute("update MESS_LOG set DMESSAGE_UTC=null, M_TIME_DEV_UTC=null, CANAL_NUMBER=null, BISLEVEL_FORRD=0");
    const CJournalElement old = StoredRows().back();
    EXPECT_EQ(old.timeUtc, SystemTimeToTimeKey(old.LocalMessageDateTimeToUtc()));
    EXPECT_EQ(old.deviceTimeUtc, old.timeUtc);
    EXPECT_EQ(old.channelPri, kNoPrimaryChannel);
    EXPECT_FALSE(old.busSubAddress);
}

TEST_F(JournalTest, TheCabinetLinesNameTheRowAndItsAcknowledgement)
{
    state.m_settings.m_Cabinet_ison = true;
    clock.SetWallTime(QDateTime({2021, 3, 5}, {14, 5, 9}, Qt::UTC));
    data.m_a_Colors[data.MessType(kMessProcessorReset).COLOR].COLOR_CODE = 0x332211;
    s_decoded_six_bytes reset = AlarmRecord(kShop, kMessProcessorReset);
    reset.CONT.atr.devinfo_ = {13, 2, 7};
    reset.CHAN = {.CanPRI = 20, .CanPER = 5, .SigLvlGSM = 12, .srcRetr_ = {}, .srcOrpu_ = {}, .levelForRD = {}};
    processor.ProMes_ProcessAlarmRecord(reset);
    Receive(kShop, kMessZoneAlarm, 3);
    const CJournalElement alarm = StoredRows().back();
    processor.Acknowledge(alarm);

    std::vector<Json::Value> lines;
    while (const auto row = outputs.cabinet.TakeOldest()) {
        const QByteArray line = row->ToJsonLine(data.m_EventCodes);
        EXPECT_EQ(line.indexOf('\n'), line.size() - 1);
        lines.push_back(ReadJson(line, JsonEncoding::Utf8).value()["ZV3+"]);
    }
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0]["DMESSAGE_UTC"], "2021-03-05 14:05:09,");
    EXPECT_EQ(lines[0]["TIME_DEV_UTC"], "20210305140509000");
    EXPECT_EQ(lines[0]["TXT_LVL_CPRI_CPER"], "GC,S5,G5");
    EXPECT_EQ(lines[0]["TXT_CPU_INFO"], "Сброс ЦПУ прибор Кирел-13 v.2.7");
    EXPECT_EQ(lines[0]["COLOR_RGB"], "0x00112233");
    EXPECT_EQ(lines[1]["uniqnum"]["n"], 12);
    EXPECT_EQ(lines[1]["NEEDQUIT"], 4);
    EXPECT_EQ(lines[1]["STATUS"]["BZ"], "FFFF");
    EXPECT_EQ(lines[1]["STATUS"]["ALARMEDZ"], "4");
    EXPECT_FALSE(lines[1]["STATUS"].isMember("FZ"));
    EXPECT_EQ(lines[1]["ZORVAN_UID"], std::to_string(alarm.id));
    EXPECT_THAT(lines[2].getMemberNames(), ElementsAre("DMESSAGE_UTC", "NUATYPE", "OPER_ID", "ZORVAN_UID"));
    EXPECT_EQ(lines[2]["ZORVAN_UID"], lines[1]["ZORVAN_UID"]);
}

} // namespace
