#include "common/alarm_json.h"
#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/codec/lz.h"
#include "station/events/processing/row_queue.h"
#include "station/objects/lamps/lamp_sync.h"
#include "station/objects/object_edit_request.h"
#include "station/objects/object_supervision.h"
#include "tests/support/events/panel_packets.h"
#include "tests/support/events/processing_station.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kUnknown{99, 1};

class ProcessorTest : public EventsTest {
protected:
    CObjectCondition& shop = AddObject(kShop);

    void Pass(std::chrono::seconds time)
    {
        clock.Advance(time);
        processor.Tick();
    }

    void SyncLamps(ProcessingStation& client)
    {
        const quint8 number = client.state.Workstation();
        const QByteArray list =
            m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(data.m_Objects, client.data.m_a_ObjGroups, number);
        ASSERT_FALSE(list.isEmpty());
        ASSERT_TRUE(m_a_ConditionsNP_lampsyncro_bin_ParseObjectsListAndSetToLamps(client.data.m_Objects, number, list));
    }

    /// As another workstation sees it.
    qint64 CommittedRows()
    {
        Database other;
        other.Open(db.Location());
        return other.QueryInt("select count(*) from MESS_LOG");
    }

    static QString FailureLog()
    {
        const auto log = platform::ReadFile(platform::InstallationPath(JournalRowQueue::kFailureLog));
        return log ? FromCp1251(*log) : QString();
    }
};

TEST_F(ProcessorTest, AnAlarmGivesOneRowAndASirenAndItsRepeatGivesNone)
{
    const s_decoded_six_bytes alarm =
        FromJsonText(ToJsonText(AlarmRecord(kShop, kMessZoneAlarm, 3), AlarmJsonForm::Full), OnMistyped::ResetBlock);
    std::vector<s_LoaderRowTexts> loader;
    QObject::connect(&processor, &MessageProcessor::LoaderRow, [&loader](const auto& row) { loader.push_back(row); });

    EXPECT_TRUE(processor.ProMes_ProcessAlarmRecord(alarm));
    const auto rows = StoredRows();
    ASSERT_THAT(rows, SizeIs(1));
    EXPECT_EQ(rows[0].address, kShop);
    EXPECT_EQ(rows[0].kind, 'N');
    EXPECT_EQ(rows[0].quitReason, kQuitAwaited);
    EXPECT_EQ(rows[0].dataWord, 3);
    EXPECT_TRUE(rows[0].fromReceiver);
    EXPECT_THAT(TextOf(rows[0]).toStdString(), testing::HasSubstr("Нарушена зона 3"));
    EXPECT_EQ(outputs.sirens, 1);
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));
    EXPECT_EQ(journal.BottomRows().Count(), 1);

    Pass(5s);
    processor.ProMes_ProcessAlarmRecord(alarm);
    EXPECT_EQ(CommittedRows(), 1);
    Pass(17s);
    processor.ProMes_ProcessAlarmRecord(alarm);
    EXPECT_EQ(CommittedRows(), 2);

    ASSERT_THAT(loader, SizeIs(3));
    EXPECT_TRUE(!loader[0].repeat && loader[1].repeat && !loader[2].repeat);
    EXPECT_EQ(outputs.alarmRecords, 3);
    EXPECT_EQ(outputs.portActivity, 3);
    EXPECT_THAT(outputs.updatedObjects, ElementsAre(kShop, kShop));
}

TEST_F(ProcessorTest, EvenARepeatKeepsTheObjectUnderSupervision)
{
    s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop);
    timers.SetIntervals({.protectionOn = true, .protectionSeconds = 20}, false);
    Receive(kShop, kMessZoneAlarm, 1);
    Pass(15s);
    Receive(kShop, kMessZoneAlarm, 1);
    Pass(15s);
    EXPECT_THAT(StoredCodes(), SizeIs(1));
    EXPECT_FALSE(timers.protection.IsDue());
}

TEST_F(ProcessorTest, AClosedGateLeavesTheMessageWithItsSender)
{
    const std::function<void(bool)> gates[] = {
        [this](bool closed) { state.m_bDataLoaded = !closed; },
        [this](bool closed) { closed ? state.m_msgKindHold.SetAllOn() : state.m_msgKindHold.SetAllOff(); },
    };
    for (const auto& setClosed : gates) {
        setClosed(true);
        EXPECT_FALSE(processor.AcceptsDeviceMessages());
        EXPECT_FALSE(Receive(kShop, kMessZoneAlarm, 1));
        EXPECT_FALSE(processor.ProcessPanelPacket(PanelZoneEvent(kShop, kMessZoneAlarm, 1)));
        setClosed(false);
    }
    EXPECT_TRUE(Receive(kShop, kMessZoneAlarm, 1));
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm));
}

TEST_F(ProcessorTest, OnlyMessagesOfWatchedObjectsAreJournaled)
{
    AddObject({13, 1}, [](ObjectConfig& object) { object.bObjectIsIgnored = true; });
    s_decoded_six_bytes broken = AlarmRecord(kShop, kMessZoneAlarm, 1);
    broken.bIsCorrect = false;
    s_decoded_six_bytes wrapsToTheShop = AlarmRecord(kShop, kMessZoneAlarm, 1);
    wrapsToTheShop.CONT.atr.uniqnum.address.n += 0x10000;

    for (const auto& record : {broken, wrapsToTheShop, AlarmRecord({12, 0}, 80, 1), AlarmRecord({13, 1}, 80, 1),
                               AlarmRecord(kUnknown, 80, 1), AlarmRecord(kShop, kMessLinkOnly)})
        EXPECT_TRUE(processor.ProMes_ProcessAlarmRecord(record));
    EXPECT_THAT(StoredCodes(), IsEmpty());

    state.m_settings.m_bSEND_UNREGISTRED_OBJ_TO_BASE = true;
    Receive(kUnknown, kMessZoneAlarm, 2);
    ASSERT_THAT(StoredRows(), SizeIs(1));
    EXPECT_EQ(StoredRows()[0].quitReason, kQuitAutomatic);
    EXPECT_EQ(outputs.sirens, 0);

    s_decoded_six_bytes longNumber = AlarmRecord(kShop, kMessZoneAlarm, 3);
    longNumber.CONT.atr.uniqnum.address.n = 0xF0000001;
    processor.ProMes_ProcessAlarmRecord(longNumber);
    EXPECT_EQ(StoredRows().back().realNumber, 0xF0000001);
}

TEST_F(ProcessorTest, OperatorsHearOnceOfEachObjectThatAlarmsWithoutACard)
{
    constexpr s_ObjAddr kForgottenPartition{12, 2};
    constexpr s_ObjAddr kNumberOutOfRange{16500, 1};
    outputs.clients = {2};
    for (const s_ObjAddr address : {kShop, kUnknown, kForgottenPartition, kNumberOutOfRange})
        Receive(address, kMessZoneAlarm, 1);
    Receive({98, 1}, kMessArmed);
    s_decoded_six_bytes contactId = AlarmRecord({98, 1}, kMessContactId);
    contactId.CONT.atr.CID_ = AlarmContactId{.code = 602};
    processor.ProMes_ProcessAlarmRecord(contactId);
    Pass(1s);
    ASSERT_THAT(ui.Notices(), SizeIs(1));
    EXPECT_TRUE(ui.WasTold("\n99 / 1, 12 / 2, 16500\n"));
    EXPECT_THAT(outputs.clientNotices[2], ElementsAre(ui.Notices().front().text));

    Receive(kUnknown, kMessFire2, 1);
    Receive({97, 1}, kMessFire2, 1);
    contactId.CONT.atr.CID_->code = 130;
    processor.ProMes_ProcessAlarmRecord(contactId);
    Pass(2min);
    EXPECT_THAT(ui.Notices(), SizeIs(1));
    Pass(2min);
    EXPECT_TRUE(ui.WasTold("\n97 / 1, 98 / 1\n"));
}

TEST_F(ProcessorTest, AnObjectWithoutACardIsNamedAgainWhenItHasLostOneAndInTheNextShift)
{
    const auto isNamed = [this] {
        const auto told = ui.Notices().size();
        Pass(2min); // The pause after a notice.
        Receive(kUnknown, kMessZoneAlarm, 1);
        Pass(1s);
        return ui.Notices().size() > told;
    };
    EXPECT_TRUE(isNamed());
    EXPECT_FALSE(isNamed());
    emit data.m_Objects.ObjectMoved(kUnknown, {});
    EXPECT_TRUE(isNamed());
    state.m_curOperator.number = 2;
    EXPECT_TRUE(isNamed());
    EXPECT_FALSE(isNamed());
    Pass(8h);
    EXPECT_TRUE(isNamed());
}

TEST_F(ProcessorTest, AnObjectWithoutACardThatANoticeHasNoRoomForIsNamedWhenItAlarmsAgain)
{
    const auto alarmAll = [this] {
        for (quint16 number = 101; number <= 112; ++number)
            Receive({number, 1}, kMessZoneAlarm, 1);
    };
    alarmAll();
    Pass(1s);
    EXPECT_TRUE(ui.WasTold("110 / 1 и ещё 2\n"));
    alarmAll();
    Pass(11min);
    EXPECT_TRUE(ui.WasTold("\n111 / 1, 112 / 1\n"));
}

TEST_F(ProcessorTest, ALostLinkIsJournaledOnlyWhenItStaysLost)
{
    Receive(kShop, kMessBusError, 241);
    Pass(14s);
    Receive(kShop, kMessBusMessage, 245);
    Pass(30s);
    EXPECT_THAT(StoredCodes(), IsEmpty());

    Receive(kShop, kMessBusError, 241);
    Pass(10s);
    Receive(kShop, kMessBusError, 241);
    state.m_msgKindHold.SetAllOn();
    Pass(6s);
    EXPECT_THAT(StoredCodes(), IsEmpty());
    state.m_msgKindHold.SetAllOff();
    Pass(1s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessBusError));

    Receive(kShop, kMessBusMessage, 245);
    Pass(30s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessBusError, kMessBusMessage));
}

TEST_F(ProcessorTest, TheJournalEndsOnTheTrueStateOfALinkThatComesAndGoes)
{
    constexpr int kLost = kMessBusError;
    constexpr int kBack = kMessBusMessage;
    struct Report {
        int second;
        int code;
        int delay = 0; ///< Of a copy that has come over a slower channel.
    };
    const struct {
        const char* name;
        std::vector<Report> reports;
        std::vector<int> journaled;
    } cases[] = {
        {"lost again", {{0, kLost}, {16, kBack}, {18, kLost}}, {kLost, kBack, kLost}},
        {"twice back in time", {{0, kLost}, {5, kBack}, {7, kLost}, {10, kBack}}, {}},
        {"twice back too late",
         {{0, kLost}, {16, kBack}, {18, kLost}, {35, kBack}, {36, kBack}},
         {kLost, kBack, kLost, kBack}},
        {"a late copy of the return", {{0, kLost}, {5, kBack}, {7, kLost}, {9, kBack, 4}}, {kLost}},
        {"back as the wait ends", {{0, kLost}, {15, kBack}}, {kLost, kBack}},
        {"late copies of both", {{0, kLost}, {0, kBack}, {3, kLost, 3}, {3, kBack, 3}}, {}},
    };
    state.m_settings.SetKyrTimeout(60);
    ProcessingStation client(*this, 2);
    client.state.m_settings.SetKyrTimeout(60);
    client.data.m_a_MessTypes[kLost].IS_QUIT = true;
    for (const auto& test : cases) {
        db.Execute("delete from MESS_LOG");
        for (int second = 0; second < 100; ++second) {
            for (const Report& report : test.reports) {
                s_decoded_six_bytes record = AlarmRecord(kShop, report.code, report.code == kLost ? 241 : 245);
                record.CONT.time_dev_utc.FromDateTime(platform::UtcNow().addSecs(-report.delay));
                if (report.second == second)
                    processor.ProMes_ProcessAlarmRecord(record);
            }
            processor.Tick();
            client.TakeCopiesFrom(*this);
            clock.Advance(1s);
        }
        EXPECT_EQ(StoredCodes(), test.journaled) << test.name;
        EXPECT_EQ(std::exchange(client.outputs.sirens, 0), std::ranges::count(test.journaled, kLost));
    }
}

TEST_F(ProcessorTest, AZoneThatAlarmsAgainIsNewsAndAFlappingOneEndsInItsTrueState)
{
    ProcessingStation client(*this, 2);
    const auto flap = [this] {
        for (const quint16 code : {kMessZoneAlarm, kMessZoneRestored}) {
            Receive(kShop, code, 3);
            Pass(1s);
        }
    };
    flap();
    flap();
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm, kMessZoneRestored));
    flap();
    Receive(kShop, kMessZoneAlarm, 3);
    EXPECT_EQ(CommittedRows(), 4);

    Pass(16s);
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(CommittedRows(), 5);
    EXPECT_EQ(StoredRows().back().code, kMessZoneAlarm);
    EXPECT_EQ(shop.ma_AZM, 0b100u);
    EXPECT_EQ(outputs.sirens, 3);
    EXPECT_EQ(client.outputs.sirens, 3);
}

TEST_F(ProcessorTest, OfThePanelsMessagesAboutAFlappingZoneTheLastOneCounts)
{
    for (const quint16 code : {kMessZoneAlarm, kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm, kMessZoneAlarm}) {
        processor.ProcessPanelPacket(PanelZoneEvent(kShop, code, 3));
        Pass(1s);
    }
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kMessZoneRestored));
    Pass(21s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm));
}

TEST_F(ProcessorTest, ThePanelsLateAlarmCountsAfterADisarmingOnlyInAFireZone)
{
    AddObject({13, 1}, [](ObjectConfig& card) { card.ZONE_FIRE_MASK = 0b100; });
    for (const quint16 code : {kMessZoneAlarm, kMessZoneRestored, kMessDisarmed, kMessZoneAlarm}) {
        processor.ProcessPanelPacket(PanelZoneEvent(kShop, code, 3));
        processor.ProcessPanelPacket(PanelZoneEvent({13, 1}, code, 3));
        Pass(1s);
    }
    EXPECT_EQ(CommittedRows(), 6);
    Pass(21s);
    ASSERT_EQ(CommittedRows(), 7);
    EXPECT_EQ(StoredRows().back().address, (s_ObjAddr{13, 1}));
}

/// At home a door, a corridor on the way in, and a window. The "4+2" codes are 10, 11 and 12, ended by 30, 31 and 32.
void MakeHome(ObjectConfig& card, quint16 deviceType)
{
    constexpr quint8 kAlarm = 4, kRestore = 5, kArm = 2, kDisarm = 3;
    card.DEVICE_TYPE = deviceType;
    card.ZONE_ENTER_MASK = 0b001;
    card.ZONE_PASSAGE_MASK = 0b010;
    card.F_4P2[41] = {.text = "Постановка", .code = 41, .action = kArm};
    card.F_4P2[42] = {.text = "Снятие", .code = 42, .action = kDisarm};
    card.F_4P2[20] = {.text = "Пожар", .code = 20, .action = 7, .needQuit = true};
    card.F_4P2[21] = {.text = "Конец пожара", .code = 21};
    for (quint8 zone = 0; zone < 3; ++zone) {
        const QString text = QString("Зона №%1").arg(zone + 1);
        card.F_4P2[10 + zone] = {.text = text, .code = quint8(10 + zone), .action = kAlarm, .needQuit = true};
        card.F_4P2[30 + zone] = {.text = text, .code = quint8(30 + zone), .action = kRestore};
    }
}

TEST_F(ProcessorTest, WhatWaitsAboutAnObjectIsJudgedByWhatItWasBeforeItsDisarming)
{
    enum What { Door, Corridor, Window, Quiet, Disarm };
    const auto receiveCode = [this](s_ObjAddr home, What what) {
        what == Disarm ? Receive(home, kMessDisarmed)
                       : Receive(home, what == Quiet ? 81 : 80, what == Quiet ? 2 : what + 1);
    };
    const auto disarmByHand = [&](s_ObjAddr home, What what) {
        if (what == Disarm)
            processor.ProMes_MakeOperatorEvent(kOperDisarmed, home);
        else
            receiveCode(home, what);
    };
    // The disarming names another partition than the zones.
    const auto receiveSignal = [this](s_ObjAddr home, What what) {
        s_decoded_six_bytes record = AlarmRecord(home, kMessContactId);
        record.CONT.atr.CID_ = what == Disarm
                                   ? AlarmContactId{0, 401, 1, 5}
                                   : AlarmContactId{what == Quiet, 130, 2, quint8(what == Quiet ? 2 : what + 1)};
        processor.ProMes_ProcessAlarmRecord(record);
    };
    const std::map<What, quint8> codes4p2 = {{Door, 10}, {Corridor, 11}, {Window, 12}, {Quiet, 31}, {Disarm, 42}};
    const auto receive4p2 = [&](s_ObjAddr home, What what) { Receive(home, kMessCode4p2, codes4p2.at(what)); };
    const auto hearPanel = [&](s_ObjAddr home, What what) {
        processor.ProcessPanelPacket(PanelZoneEvent(home, kMessCode4p2, codes4p2.at(what)));
    };
    const struct {
        const char* name;
        quint16 deviceType;
        std::function<void(s_ObjAddr, What)> report;
    } forms[] = {{"device codes", 10, receiveCode},
                 {"by hand", 10, disarmByHand},
                 {"Contact ID", 30, receiveSignal},
                 {"4+2", kDeviceType4p2, receive4p2},
                 {"4+2 over the panel", kDeviceType4p2, hearPanel}};

    s_ObjAddr home{100, 1};
    for (const auto& form : forms) {
        ++home.NOMER;
        AddObject(home, [&form](ObjectConfig& card) { MakeHome(card, form.deviceType); });
        for (const What what : {Door, Corridor, Quiet, Corridor, Quiet, Corridor}) {
            form.report(home, what);
            Pass(1s);
        }
        const qint64 rows = CommittedRows();
        EXPECT_EQ(rows, 5) << form.name;
        form.report(home, Disarm);
        EXPECT_EQ(CommittedRows(), rows + 2) << form.name;
        Pass(130s);
        EXPECT_EQ(CommittedRows(), rows + 2) << form.name;
        EXPECT_EQ(outputs.sirens, 0) << form.name;
        db.Execute("delete from MESS_LOG");
    }
}

TEST_F(ProcessorTest, ARadioAlarmFromBeforeTheDisarmingSoundsForNobodyAtHome)
{
    enum What { Window, Quiet, Disarm };
    const auto hearCode = [this](s_ObjAddr home, What what) {
        constexpr quint8 kCodes[] = {kMessZoneAlarm, kMessZoneRestored, kMessDisarmed};
        processor.ProcessPanelPacket(PanelZoneEvent(home, kCodes[what], 3));
    };
    const auto hear4p2 = [this](s_ObjAddr home, What what) {
        constexpr quint8 kCodes[] = {12, 32, 42};
        processor.ProcessPanelPacket(PanelZoneEvent(home, kMessCode4p2, kCodes[what]));
    };
    const auto hearBoth = [&](s_ObjAddr home, What what) {
        what == Disarm ? hearCode(home, what) : hear4p2(home, what);
    };
    const auto hearSignal = [this](quint16 alarm, quint8 zone) {
        return [this, alarm, zone](s_ObjAddr home, What what) {
            s_decoded_six_bytes record = AlarmRecord(home, kMessContactId);
            record.CHAN.srcOrpu_ = {1, 1};
            record.CONT.atr.CID_ =
                what == Disarm ? AlarmContactId{0, 401, 1, 5} : AlarmContactId{what == Quiet, alarm, 1, zone};
            processor.ProMes_ProcessAlarmRecord(record);
        };
    };
    const struct {
        const char* name;
        quint16 deviceType;
        std::function<void(s_ObjAddr, What)> hear;
        bool isForHelp = false;
    } forms[] = {{"device codes", 10, hearCode},
                 {"4+2", kDeviceType4p2, hear4p2},
                 {"4+2, disarmed by a device code", kDeviceType4p2, hearBoth},
                 {"Contact ID", 30, hearSignal(130, 3)},
                 {"Contact ID with zones as panic", 18, hearSignal(123, 3)},
                 {"panic without a zone", 18, hearSignal(123, 0), true}};

    s_ObjAddr home{100, 1};
    for (const auto& form : forms) {
        for (const quint32 fireZones : {0b000, 0b100}) {
            ++home.NOMER;
            AddObject(home, [&](ObjectConfig& card) {
                MakeHome(card, form.deviceType);
                card.ZONE_FIRE_MASK = fireZones;
            });
            const auto hearsAnother = [&] {
                const qint64 rows = CommittedRows();
                form.hear(home, Window);
                return CommittedRows() > rows;
            };
            for (const What what : {Window, Quiet, Disarm, Quiet}) {
                form.hear(home, what);
                Pass(3s);
            }
            const bool sounds = form.isForHelp || fireZones != 0;
            EXPECT_EQ(hearsAnother(), sounds) << form.name;
            // The arming itself was not heard.
            processor.ProcessPanelPacket(PanelZoneEvent(home, kMessProtectionPeriodic, 0));
            Pass(1s);
            EXPECT_TRUE(sounds || hearsAnother()) << form.name;
        }
    }
}

TEST_F(ProcessorTest, ALateCopyFromAFastClockSoundsForNobodyAtHome)
{
    for (const quint8 code : {kMessZoneAlarm, kMessDisarmed}) {
        processor.ProcessPanelPacket(PanelZoneEvent(kShop, code, 3));
        Pass(6s);
    }
    const qint64 rows = CommittedRows();
    const auto receiveFromFastClock = [this] {
        s_decoded_six_bytes alarm = AlarmRecord(kShop, kMessZoneAlarm, 3);
        alarm.HDR = '(';
        alarm.CONT.time_dev_utc.FromDateTime(platform::UtcNow().addSecs(8));
        processor.ProMes_ProcessAlarmRecord(alarm);
    };
    receiveFromFastClock();
    EXPECT_EQ(CommittedRows(), rows);
    Pass(12s);
    receiveFromFastClock();
    EXPECT_EQ(CommittedRows(), rows + 1) << "no copy comes so late";
}

TEST_F(ProcessorTest, AnAlarmThatTheReceiverHasKeptIsNoCopyOfOneFromBeforeTheDisarming)
{
    for (const auto& [ago, code] : {std::pair(8h, kMessZoneAlarm), {7h, kMessDisarmed}, {3h, kMessZoneAlarm}}) {
        s_decoded_six_bytes record = AlarmRecord(kShop, code, 3);
        record.HDR = '(';
        record.CONT.time_dev_utc.FromDateTime(platform::UtcNow().addSecs(-std::chrono::seconds(ago).count()));
        if (code == kMessDisarmed)
            record.CHAN.srcOrpu_ = {1, 1};
        processor.ProMes_ProcessAlarmRecord(record);
    }
    EXPECT_EQ(CommittedRows(), 3);
}

TEST_F(ProcessorTest, ALateCopyOfAPanelsTestDisarmsNobody)
{
    for (const quint8 code : {kMessTestPeriodic, kMessArmed, kMessTestPeriodic}) {
        processor.ProcessPanelPacket(PanelZoneEvent(kShop, code, 0));
        Pass(6s);
    }
    EXPECT_TRUE(shop.m_bIsArmed);
    Pass(10s);
    processor.ProcessPanelPacket(PanelZoneEvent(kShop, kMessTestPeriodic, 0));
    EXPECT_FALSE(shop.m_bIsArmed);
}

TEST_F(ProcessorTest, TheCardTellsWhich4p2CodeOfThePanelTakesAnAlarmBack)
{
    // The panel's packets have neither a time nor a number.
    const std::pair<std::vector<int>, std::vector<int>> cases[] = {
        {{10, 11, 10, 11}, {10, 11}},
        {{11, 42, 11}, {11, 42}},
        {{11, 31, 11, 11}, {11, 31, 11}},
        {{20, 21, 20, 20}, {20, 21, 20}},
        {{10, 42, 41, 10, 42, 41, 42, 41}, {10, 42, 41, 10, 42, 41, 42, 41}},
        {{11, 31, 12, 32, 11, 31, 12, 32, 11, 31, 12, 32, 11, 12}, {11, 31, 12, 32, 11, 31, 12, 32, 31, 11, 12}},
        {{11, 31, 11, 31, 10, 30, 10, 30, 10, 11, 31, 30}, {11, 31, 11, 31, 10, 30, 10, 30, 10, 11, 31, 30}},
    };
    s_ObjAddr home{100, 1};
    for (const auto& [sent, journaled] : cases) {
        ++home.NOMER;
        AddObject(home, [](ObjectConfig& card) { MakeHome(card, kDeviceType4p2); });
        for (const int code : sent) {
            processor.ProcessPanelPacket(PanelZoneEvent(home, kMessCode4p2, quint8(code)));
            Pass(1s);
        }
        for (int second = 0; second < 130; ++second)
            Pass(1s);
        std::vector<int> codes;
        for (const CJournalElement& row : StoredRows())
            codes.push_back(row.dataWord);
        EXPECT_EQ(codes, journaled);
        db.Execute("delete from MESS_LOG");
    }
}

TEST_F(ProcessorTest, A4p2AlarmOverAnotherChannelIsALateCopyOnlyForHalfAMinute)
{
    AddObject({100, 1}, [](ObjectConfig& card) { MakeHome(card, kDeviceType4p2); });
    const auto receive = [this](quint8 code, quint8 channel) {
        s_decoded_six_bytes record = AlarmRecord({100, 1}, kMessCode4p2, code);
        record.HDR = '&';
        record.CHAN.CanPER = channel;
        processor.ProMes_ProcessAlarmRecord(record);
    };
    receive(12, 0);
    receive(32, 0);
    Pass(5s);
    receive(12, 1);
    EXPECT_EQ(CommittedRows(), 2);
    // Somebody has cut the cable.
    Pass(30s);
    receive(12, 1);
    EXPECT_EQ(CommittedRows(), 3);
}

TEST_F(ProcessorTest, AFlappingZonesLastStateFollowsARenumberingAndIsJournaledAtExit)
{
    constexpr s_ObjAddr kMoved{13, 1};
    AddObject(kMoved);
    for (const quint16 code : {kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm}) {
        s_decoded_six_bytes record = AlarmRecord(kShop, code, 3);
        record.CONT.atr.uniqnum.IMEIorMAC = 861234567890123;
        processor.ProMes_ProcessAlarmRecord(record);
        Pass(1s);
    }
    EXPECT_EQ(CommittedRows(), 4);
    emit data.m_Objects.ObjectMoved(kShop, kMoved);
    state.m_msgKindHold.SetAllOn();
    processor.LogProgramStopEvents();
    EXPECT_EQ(StoredRows()[4].code, kMessZoneAlarm);
    EXPECT_EQ(StoredRows()[4].address, kMoved);
    EXPECT_EQ(db.QueryInt("select count(*) from IMEI_OF_OBJECT where NOMER=13"), 1);
}

TEST_F(ProcessorTest, ClientsHearOfALostLinkWhenItIsJournaled)
{
    ProcessingStation client(*this, 2);
    client.data.m_a_MessTypes[kMessBusError].IS_QUIT = true;
    Receive(kShop, kMessBusError, 241);
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(client.outputs.sirens, 0);
    Pass(15s);
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(client.outputs.sirens, 1);
}

TEST_F(ProcessorTest, ALostLinkThatStillWaitsIsJournaledAtExit)
{
    Receive(kShop, kMessBusError, 242);
    state.m_msgKindHold.SetAllOn();
    processor.LogProgramStopEvents();
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessBusError, kOperShiftHandedOver, kSysWorkstationStopped));
}

TEST_F(ProcessorTest, AClientKeepsTheEntryDelayThroughASyncForAsLongAsTheServerDoes)
{
    AddObject(kShop, [](ObjectConfig& object) { object.ZONE_ENTER_MASK = 0b001, object.ZONE_PASSAGE_MASK = 0b110; });
    ProcessingStation client(*this, 2);
    const auto sirensAfterZone = [&](quint8 zone) {
        Receive(kShop, kMessZoneAlarm, zone);
        client.TakeCopiesFrom(*this);
        return std::pair(std::exchange(outputs.sirens, 0), std::exchange(client.outputs.sirens, 0));
    };
    const auto tick = [&](int seconds) {
        for (; seconds > 0; --seconds) {
            clock.Advance(1s);
            CZorvanNView_ticktimers(data.m_Objects, state.m_settings, processor);
            CZorvanNView_ticktimers(client.data.m_Objects, client.state.m_settings, client.processor);
        }
    };

    Receive(kShop, kMessArmed);
    EXPECT_EQ(sirensAfterZone(1), std::pair(0, 0));
    tick(10);
    SyncLamps(client);
    tick(19);
    EXPECT_EQ(sirensAfterZone(2), std::pair(0, 0));

    // The client's filter may keep from it the event that the delay has run out.
    tick(2);
    outputs.copies.clear();
    outputs.sirens = 0;
    EXPECT_EQ(sirensAfterZone(3), std::pair(1, 1));

    // It may miss a disarming too.
    tick(200);
    EXPECT_EQ(sirensAfterZone(1), std::pair(0, 0));
    Receive(kShop, kMessDisarmed);
    outputs.copies.clear();
    SyncLamps(client);
    EXPECT_EQ(sirensAfterZone(2), std::pair(1, 1));
}

TEST_F(ProcessorTest, AClientThatLearnsOfAMaintenanceByASyncStaysQuietToItsEnd)
{
    processor.ProMes_MakeOperatorEvent(kOperMaintenanceOn, kShop, {.value = 180});
    ProcessingStation client(*this, 2);
    SyncLamps(client);
    clock.Advance(2h);
    Receive(kShop, kMessBusMessage, 247);
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(outputs.sirens + client.outputs.sirens, 0);
}

TEST_F(ProcessorTest, AnAlarmWithoutAZoneIsNotTakenForASwitchedOffOne)
{
    state.m_settings.m_bDontShowShutedDownZonezMessages = true;
    for (const quint16 code : {kMessZoneAlarm, kMessFire2, kMessPanicButton})
        Receive(kShop, code);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kMessFire2, kMessPanicButton));
    EXPECT_EQ(outputs.sirens, 3);
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));
}

TEST_F(ProcessorTest, IgnoredAlarmsAreJournaledQuietlyAndBlackListedUsersAreNeverSkipped)
{
    state.m_settings.m_bOnceObjectQuiting = true;
    data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->ignoring.emplace(1h);
    Receive(kShop, kMessZoneAlarm, 1);
    EXPECT_EQ(outputs.sirens, 0);
    Receive(kShop, kMessPanicButton, 2);
    EXPECT_EQ(outputs.sirens, 0);
    Receive(kShop, kMessHiddenAlarm);
    EXPECT_EQ(outputs.sirens, 1);

    processor.Context().blackListedUsers = {kShop, kShop};
    Pass(1s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kMessPanicButton, kMessHiddenAlarm, kSysBlackListedUser,
                                           kSysBlackListedUser));
}

TEST_F(ProcessorTest, APanelPacketIsShiftedIntoItsRegion)
{
    data.m_a_NumberShifts[5] = {.REGGROUPID = 5, .NUMBERSHIFT = 10, .REGIONNAME = 'A'};
    // Zone 3 of object 2, in group 5.
    processor.ProcessPanelPacket(
        SealPanelPacket(QByteArray::fromHex("18 fe 01 09 000002 01 d0 02 01 1122 0a000001 1f90 0000 00000005")));
    EXPECT_TRUE(processor.ProcessPanelPacket("noise"));

    const auto rows = StoredRows();
    ASSERT_THAT(rows, SizeIs(1));
    EXPECT_EQ(rows[0].address, kShop);
    EXPECT_EQ(rows[0].dataWord, 3);
    EXPECT_EQ(rows[0].realNumber, 2);
    EXPECT_EQ(rows[0].RegionText(), "A");
    EXPECT_EQ(rows[0].ChannelText(true), "П9");
    EXPECT_FALSE(rows[0].fromReceiver);
}

TEST_F(ProcessorTest, EventsAreJournaledByTheirCodeAndObject)
{
    processor.ProMes_MakeSystemEvent(kSysNoArmSignal, kShop);
    processor.ProMes_MakeSystemEvent(kSysProtectionLost);
    processor.ProMes_MakeOperatorEvent(kOperObjectChanged);
    processor.ProMes_MakeOperatorEvent(kOperMaintenance1Hour, kShop);
    EXPECT_THAT(StoredCodes(), IsEmpty());

    processor.ProMes_MakeSystemEvent(kSysModemLost);
    processor.ProMes_MakeSystemEventWithText(kSysModemError, {}, "'" + QString(200, u'Я'));
    processor.ProMes_MakeOperatorEvent(kOperArmed, kShop);
    const qint64 id = processor.ProMes_MakeOperatorEvent(kOperTeamCalled, kShop, {.team = 4});

    const auto rows = StoredRows();
    ASSERT_THAT(rows, SizeIs(4));
    EXPECT_EQ(rows[1].comment, "'" + QString(127, u'Я'));
    EXPECT_EQ(rows[3].id, id);
    EXPECT_EQ(rows[3].teamNumber, 4);
    EXPECT_EQ(rows[3].operatorNumber, kOperatorNumber);
    EXPECT_TRUE(rows[3].wasArmed);
}

TEST_F(ProcessorTest, AnEventRaisedInTheMiddleOfAMessageFollowsIt)
{
    QObject::connect(&processor, &MessageProcessor::LoaderRow,
                     [this] { processor.ProMes_MakeSystemEvent(kSysBackupFailed); });
    Receive(kShop, kMessZoneAlarm, 1);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kSysBackupFailed));
}

TEST_F(ProcessorTest, TheSoundFollowsTheTypeAndTheSettings)
{
    using Switch = bool s_ProgramSettings::*;
    const struct {
        MessSoundMode mode;
        Switch setting;
        int sirens;
        std::size_t ownSounds;
    } cases[] = {
        {MessSoundMode::Off, nullptr, 0, 0},
        {MessSoundMode::Own, nullptr, 0, 1},
        {MessSoundMode::Own, &s_ProgramSettings::m_bSoundOff_MAttach, 1, 0},
        {MessSoundMode::Own, &s_ProgramSettings::m_bSoundOff_SirenIfHasOwnSound, 0, 1},
        {MessSoundMode::Own, &s_ProgramSettings::m_bSoundOff_Siren, 0, 1},
        {MessSoundMode::Own, &s_ProgramSettings::m_bSoundOff, 0, 0},
        {MessSoundMode::Default, &s_ProgramSettings::m_bSoundOff_SirenIfHasOwnSound, 1, 0},
        {MessSoundMode::Default, &s_ProgramSettings::m_bSoundOff_Siren, 0, 0},
        {MessSoundMode::Default, &s_ProgramSettings::m_bAlienWSsoundOff, 1, 0},
    };
    quint8 zone = 0;
    for (const auto& test : cases) {
        state.m_settings = {};
        if (test.setting)
            state.m_settings.*test.setting = true;
        data.m_a_MessTypes[kMessZoneAlarm].soundMode = test.mode;
        Receive(kShop, kMessZoneAlarm, ++zone);
        EXPECT_EQ(std::exchange(outputs.sirens, 0), test.sirens) << int{zone};
        EXPECT_THAT(std::exchange(outputs.ownSounds, {}), SizeIs(test.ownSounds)) << int{zone};
    }
    shop.WORKSTATION = 2;
    data.m_a_ObjGroups.ObjGroups_ParseGroup(2, "3|");
    Receive(kShop, kMessZoneAlarm, ++zone);
    EXPECT_EQ(outputs.sirens, 0);
}

TEST_F(ProcessorTest, EveryDeviceOfAnObjectIsStoredOnce)
{
    auto report = [this, zone = quint8{0}](quint64 imei) mutable {
        clock.Advance(1s);
        s_decoded_six_bytes record = AlarmRecord(kShop, kMessZoneAlarm, ++zone);
        record.CONT.atr.uniqnum.IMEIorMAC = imei;
        processor.ProMes_ProcessAlarmRecord(record);
        return db.QueryInt("select LASTCHANGETIME_UTC from OBJECTS where NOMER=12");
    };
    const qint64 first = report(861234567890123);
    const qint64 second = report(351234567890123);
    EXPECT_GT(second, first);
    EXPECT_EQ(report(351234567890123), second);
    EXPECT_EQ(report(861234567890123), second);
    EXPECT_EQ(db.QueryInt("select count(*) from IMEI_OF_OBJECT"), 2);
    EXPECT_EQ(ObjItemsMap_FindFirstUsed(shop.m_CItemsList_IMEI_OF_OBJECT)->IMEI, 861234567890123u);
}

TEST_F(ProcessorTest, TheNewDevicesOfAPassAreStoredTogether)
{
    const auto storedAfter = [this](quint16 code, quint8 imei) {
        s_decoded_six_bytes record = AlarmRecord(kShop, code, imei);
        record.CONT.atr.uniqnum.IMEIorMAC = imei;
        processor.ProMes_ProcessAlarmRecord(record);
        return db.QueryInt("select count(*) from IMEI_OF_OBJECT");
    };
    {
        const MessageProcessor::IntakePass pass(processor);
        EXPECT_EQ(storedAfter(kMessZoneAlarm, 1), 0);
        EXPECT_EQ(storedAfter(kMessZoneAlarm, 2), 0);
        EXPECT_EQ(storedAfter(kMessArmingRequest, 2), 2) << "its answer names the device in use";
        EXPECT_EQ(storedAfter(kMessZoneAlarm, 3), 2);
    }
    EXPECT_EQ(storedAfter(kMessZoneRestored, 3), 3);
    EXPECT_THAT(shop.m_CItemsList_IMEI_OF_OBJECT, SizeIs(3));
}

TEST_F(ProcessorTest, APassCommitsEveryHundredRowsAndAtItsEnd)
{
    {
        const MessageProcessor::IntakePass pass(processor);
        for (quint8 zone = 1; zone <= 150; ++zone)
            Receive(kShop, kMessZoneAlarm, zone);
        EXPECT_EQ(CommittedRows(), 100);
        EXPECT_FALSE(db.InTransaction());
    }
    EXPECT_EQ(CommittedRows(), 150);
}

TEST_F(ProcessorTest, ARefusedRowIsReportedAndTakesNoOtherWithIt)
{
    db.Execute("create exception NO_ROOM 'no room'");
    db.Execute(
        "create trigger REFUSE for MESS_LOG before insert as begin if (new.DATAWORD in (2, 4)) then exception NO_ROOM; end");
    {
        const MessageProcessor::IntakePass pass(processor);
        for (quint8 zone = 1; zone <= 5; ++zone)
            Receive(kShop, kMessZoneAlarm, zone);
    }
    EXPECT_EQ(CommittedRows(), 3);
    EXPECT_EQ(outputs.sirens, 5);
    EXPECT_THAT(ui.Notices(), SizeIs(1));
    EXPECT_TRUE(ui.WasTold("no room"));
    EXPECT_EQ(FailureLog().count("объект 12/1"), 2);
}

TEST_F(ProcessorTest, RowsOutlastALostDatabase)
{
    Database administrator;
    administrator.Open(db.Location());
    administrator.Execute("delete from MON$ATTACHMENTS where MON$ATTACHMENT_ID = ?",
                          {db.QueryInt("select current_connection from RDB$DATABASE")});
    const QDateTime firstAlarm = platform::LocalNow();
    for (quint8 zone = 1; zone <= 3; ++zone) {
        Receive(kShop, kMessZoneAlarm, zone);
        Pass(1h);
    }
    EXPECT_EQ(outputs.sirens, 3);
    EXPECT_THAT(ui.Notices(), SizeIs(1));
    EXPECT_EQ(FailureLog().count("объект 12/1"), 3);
    EXPECT_TRUE(processor.HasUnwrittenAlarms());

    db.Reopen();
    Pass(1s);
    EXPECT_FALSE(processor.HasUnwrittenAlarms());
    Receive(kShop, kMessZoneAlarm, 4);
    const auto rows = StoredRows();
    ASSERT_THAT(rows, SizeIs(4));
    EXPECT_EQ(rows[0].dataWord, 1);
    EXPECT_EQ(rows[3].dataWord, 4);
    EXPECT_LT(std::abs(rows[0].time.secsTo(firstAlarm)), 2);
    EXPECT_EQ(rows[0].time.secsTo(rows[2].time), 7200);
}

TEST_F(ProcessorTest, ClientsHearWhatTheirFiltersAllow)
{
    ProcessingStation client(*this, 2);
    Receive(kShop, kMessZoneAlarm, 1);
    processor.ProcessPanelPacket(PanelZoneEvent(kShop, kMessZoneAlarm, 2));
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(client.outputs.sirens, 2);
    EXPECT_EQ(client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->ma_AZM, 0b11u);
    EXPECT_THAT(client.outputs.copies, IsEmpty());
    EXPECT_EQ(CommittedRows(), 2);

    s_WorkstationRecord& record = *state.m_workstations.Find(2);
    record.filter.on = true;
    Receive(kShop, kMessZoneAlarm, 3);
    processor.ProMes_MakeSystemEvent(kSysTestLost, kShop);
    record.withoutNewMessages = true;
    Receive(kShop, kMessZoneAlarm, 4);
    EXPECT_THAT(outputs.copies[2], SizeIs(2));
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(client.outputs.sirens, 2);
}

TEST_F(ProcessorTest, AClientSoundsForWhatTheServerJournals)
{
    ProcessingStation client(*this, 2);
    const std::pair<int, int> windows[] = {{60, 21}, {21, 60}};
    for (const auto& [ofServer, ofClient] : windows) {
        state.m_settings.SetKyrTimeout(ofServer);
        client.state.m_settings.SetKyrTimeout(ofClient);
        Receive(kShop, kMessZoneAlarm, ofServer);
        Pass(30s);
        Receive(kShop, kMessZoneAlarm, ofServer);
        client.TakeCopiesFrom(*this);
    }
    EXPECT_THAT(StoredCodes(), SizeIs(3));
    EXPECT_EQ(client.outputs.sirens, 3);
}

TEST_F(ProcessorTest, AClientTakesOverTheServersLampsUnlessTheFileIsBroken)
{
    ProcessingStation client(*this, 2);
    const CObjectCondition& copy = *client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop);
    shop.m_bIsArmed = true;
    const QByteArray list =
        m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(data.m_Objects, client.data.m_a_ObjGroups, 2);

    const auto take = [&client](const QByteArray& sent) {
        return ApplyPackedLampStates(client.data.m_Objects, 2, ARCH::LZ::Compress(sent, ARCH::LZ::Mode::Raw),
                                     client.data.m_NewerThanServerLamps);
    };
    EXPECT_FALSE(take(list.chopped(1)));
    EXPECT_FALSE(copy.m_bIsArmed);
    EXPECT_TRUE(take(list));
    EXPECT_TRUE(copy.m_bIsArmed);

    // This list was made before the alarm and comes after it.
    Receive(kShop, kMessZoneAlarm, 1);
    client.TakeCopiesFrom(*this);
    ASSERT_EQ(copy.ma_AZM, 1u);
    EXPECT_TRUE(take(list));
    EXPECT_EQ(copy.ma_AZM, 1u);
}

TEST_F(ProcessorTest, AClientsCommandsReachTheServerWhole)
{
    ProcessingStation client(*this, 2);
    client.state.m_curOperator.number = 9;
    client.processor.ProMes_MakeOperatorEvent(kOperMaintenanceOn, kShop, {.value = 90});
    client.processor.ProMes_MakeOperatorEvent(kOperZoneSwitchedOff, kShop, {.zone = 5});
    client.processor.LogProgramStopEvents();
    EXPECT_THAT(StoredCodes(), IsEmpty());
    TakeCopiesFrom(client);

    const auto rows = StoredRows();
    ASSERT_THAT(StoredCodes(),
                ElementsAre(kOperMaintenanceOn, kOperZoneSwitchedOff, kOperShiftHandedOver, kSysWorkstationStopped));
    EXPECT_EQ(rows[0].DurationText(), "(1 час. 30 мин. )");
    EXPECT_EQ(rows[0].operatorNumber, 9);
    EXPECT_EQ(rows[1].dataWord, 5);
    EXPECT_EQ(rows[3].dataWord, 2);
    EXPECT_EQ(shop.ZONE_SHUTDOWN_MASK, 0x10u);

    Pass(89min);
    Receive(kShop, kMessZoneAlarm, 1);
    EXPECT_EQ(StoredRows().back().quitReason, kQuitAutomatic);
    EXPECT_EQ(outputs.sirens, 0);
}

TEST_F(ProcessorTest, AnAlarmThatWaitedForAClientsLoginKeepsItsTime)
{
    ProcessingStation client(*this, 2);
    Receive(kShop, kMessZoneAlarm, 1);
    s_NetMess copy = outputs.copies[2].front();
    copy.received = platform::LocalNow();
    Pass(1min);
    EXPECT_TRUE(client.processor.ProcessNetMessage(copy));
    EXPECT_EQ(client.journal.BottomRows().ItemAtRow(0)->time, copy.received);
}

TEST_F(ProcessorTest, AllClientsHearOfAFireThatTheServiceRefusedToOneOfThem)
{
    ProcessingStation other(*this, 3);
    const s_MessForProcessing refusal(kMessKindSystem, kSysFireMonitoringLost, kShop);
    EXPECT_TRUE(processor.ProcessNetMessage(refusal.ToNetMessage(2)));
    other.TakeCopiesFrom(*this);
    EXPECT_EQ(outputs.sirens, 1);
    EXPECT_EQ(other.outputs.sirens, 1);
    EXPECT_THAT(StoredCodes(), ElementsAre(kSysFireMonitoringLost));
}

TEST_F(ProcessorTest, ACopyWaitsForAReloadButAnImproperOneIsDiscarded)
{
    s_MessForProcessing forged(kMessKindDevice);
    forged.m_abyRaw = PanelZoneEvent(kShop, kMessZoneAlarm, 1);
    const s_MessForProcessing patrol(kMessKindOperator, kOperPatrol, kShop);
    for (const s_NetMess& copy : {forged.ToNetMessage(2), s_MessForProcessing(kMessKindStop).ToNetMessage(2),
                                  patrol.ToNetMessage(0), patrol.ToNetMessage(1), patrol.ToNetMessage(51)})
        EXPECT_TRUE(processor.ProcessNetMessage(copy));
    EXPECT_THAT(StoredCodes(), IsEmpty());

    state.m_bDataLoaded = false;
    EXPECT_FALSE(processor.ProcessNetMessage(patrol.ToNetMessage(2)));
    state.m_bDataLoaded = true;
    EXPECT_TRUE(processor.ProcessNetMessage(patrol.ToNetMessage(2)));
    EXPECT_THAT(StoredCodes(), ElementsAre(kOperPatrol));
}

TEST_F(ProcessorTest, TheCompanionGetsWhatItAskedFor)
{
    outputs.serviceMode = MessageService::kObjectStates;
    Receive(kUnknown, kMessMainsLost);
    Receive(kUnknown, kMessMainsLost);
    outputs.serviceOptions = MessageService::kWithRepeats;
    Receive(kUnknown, kMessMainsLost);
    outputs.serviceOptions |= MessageService::kRegisteredOnly;
    Receive(kUnknown, kMessMainsRestored);
    EXPECT_THAT(outputs.serviceStates, ElementsAre(kMessMainsLost, kMessMainsLost));

    outputs.serviceMode = MessageService::kAlarms;
    Receive(kShop, kMessZoneAlarm, 1);
    Receive(kShop, kMessZoneRestored, 1);
    processor.Acknowledge(StoredRows().front());
    EXPECT_THAT(outputs.serviceAlarms, ElementsAre(kMessZoneAlarm, MessageService::kAcknowledgedCode));
}

TEST_F(ProcessorTest, ARenumberingIsJournaledUnderBothAddresses)
{
    s_ObjEditRequest request;
    request.m_OldAddr = kUnknown;
    request.m_Addr = kShop;
    processor.ApplyObjectEditThroughSluice(request, [this] {
        EXPECT_FALSE(processor.AcceptsDeviceMessages());
        return kOperObjectChanged;
    });
    processor.ApplyObjectEditThroughSluice(request, [] { return 0; });
    EXPECT_TRUE(processor.AcceptsDeviceMessages());

    state.m_msgKindHold.SetAllOn();
    processor.LogProgramStopEvents();
    ASSERT_THAT(StoredCodes(),
                ElementsAre(kOperObjectRenumbered, kOperObjectChanged, kOperShiftHandedOver, kSysWorkstationStopped));
    EXPECT_EQ(StoredRows()[0].address, kUnknown);
}

} // namespace
