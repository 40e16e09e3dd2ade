#include "station/events/actions/notices/cabinet.h"
#include "tests/support/events/processing_station.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr s_ObjAddr kShop{12, 1};

class Notifications : public EventsTest {
protected:
    Notifications()
    {
        clock.SetWallTime({{2021, 3, 5}, {9, 7}});
        s_MessFilter everything;
        everything.classes.set();
        state.m_settings.m_technicsAddress = "T";
        state.m_settings.m_technicsFilter = everything;
        props.FBCK_FLAGS32 = 0xF000 | kFbckNotificationsOn | kFbckNotifyTechnician;
        for (int number = 0; AutoSendRecipient & recipient : props.recipients)
            recipient = {QUuid::createUuid(), QString::number(++number), 0, everything};
    }

    QString TakeAddressees()
    {
        QString addressees;
        for (const s_SendQueueItem& item : std::exchange(outputs.notifications, {}))
            addressees += item.recipient;
        return addressees;
    }

    QString AddresseesOf(const s_decoded_six_bytes& record)
    {
        processor.ProMes_ProcessAlarmRecord(record);
        return TakeAddressees();
    }

    CObjectCondition& shop = AddObject(kShop);
    s_ObjFeedbackProps& props = shop.m_FeedBackProps;
};

TEST_F(Notifications, NameTheObjectAndTheTimeAndTellTheTechnicianOfTheLink)
{
    props.FBCK_FLAGS32 &= ~0xD000u;
    m_a_SendWays_CheckAndFixDefaults(data.m_a_SendWays);
    s_decoded_six_bytes record = AlarmRecord(kShop, kMessZoneAlarm, 3);
    record.CHAN.CanPRI = kNoPrimaryChannel;
    processor.ProMes_ProcessAlarmRecord(record);

    const QString text = "12 / 1 Нарушена зона 3 (05 мар 09:07)";
    ASSERT_THAT(outputs.notifications, SizeIs(2));
    EXPECT_EQ(outputs.notifications[0].text, text + " уП0|пр.|пе.");
    EXPECT_EQ(outputs.notifications[0].wayGuid,
              m_a_SendWays_GetGuidOfDefaultWay(data.m_a_SendWays, e_defaultness_ForTechnic));
    EXPECT_EQ(outputs.notifications[1], (s_SendQueueItem{props.recipients[1].wayGuid, text, "2", kShop}));
}

TEST_F(Notifications, TellWhenALateAlarmHappened)
{
    for (const auto& [hours, time] : {std::pair(7, "02:07"), {10, "04 мар 23:07"}}) {
        s_decoded_six_bytes late = AlarmRecord(kShop, kMessZoneAlarm, hours);
        // Of the second the receiver heard in time, but there was no station.
        late.CONT.time_dev_was_old = hours == 7;
        late.CONT.time_dev_utc.FromDateTime(platform::UtcNow().addSecs(-hours * 3600));
        processor.ProMes_ProcessAlarmRecord(late);
        EXPECT_EQ(outputs.notifications.back().text,
                  QString("12 / 1 Нарушена зона %1 (05 мар 09:07, по прибору %2)").arg(hours).arg(time));
    }
}

TEST_F(Notifications, NameTheSameZoneAsTheJournal)
{
    Receive(kShop, kMessFireAttention, 2);
    const QString text = "\"Внимание\" пожарной зоны 3";
    EXPECT_EQ(TextOf(StoredRows().back()), text);
    EXPECT_EQ(outputs.notifications.at(1).text, "12 / 1 " + text + " (05 мар 09:07)");
}

TEST_F(Notifications, GoToThoseWhoseFiltersAndUsersMatch)
{
    props.recipients[0].filter.classes.reset(kMessArmed - 1);
    props.recipients[1].userNumber = 5;
    props.recipients[2].filter.zonesOn = true;
    props.recipients[2].filter.zones = 0b10;
    MessFilter_SetCidTexts(props.recipients[3].filter, "130", "2");
    const auto contactId = [](quint16 code, quint8 group) {
        s_decoded_six_bytes record = AlarmRecord(kShop, kMessContactId);
        record.CONT.atr.CID_ = AlarmContactId{.code = code, .group = group};
        return record;
    };

    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessArmed, {}, 5)), "T234");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessDisarmed, {}, 6)), "T134");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 1)), "T124");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 2)), "T1234");
    EXPECT_EQ(AddresseesOf(contactId(130, 2)), "T1234");
    EXPECT_EQ(AddresseesOf(contactId(130, 3)), "T123");
    EXPECT_EQ(AddresseesOf(contactId(131, 2)), "T123");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessTestPeriodic)), "") << "not journaled";

    ProcessingStation client(*this, 2);
    client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->m_FeedBackProps = props;
    props.Set(kFbckNotificationsOn, false);
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 3)), "");
    client.TakeCopiesFrom(*this);
    EXPECT_EQ(client.outputs.sirens, 1);
    EXPECT_THAT(client.outputs.notifications, IsEmpty());
}

TEST_F(Notifications, EveryTickedBoxTellsOfEveryAlarm)
{
    props.FBCK_FLAGS32 &= ~(0xE000u | kFbckNotifyTechnician);
    s_MessFilter& filter = props.recipients[0].filter;
    filter = MessFilter_ParseTexts({"R", "", "1111111111111111RF"});
    for (const DeviceCode& code : DeviceCodes()) {
        if (code.filter.groups != 0)
            filter.classes.set(code.code - 1);
    }
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessUserAlarm, {}, 3)), "1");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 17)), "1");
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessArmingRequest, {}, 3)), "") << "calm, and without a box";

    filter.zoneOption = false;
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessFire1)), "1") << "names no zone that could be excluded";
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 18)), "");
}

TEST_F(Notifications, ACodeOfAFourPlusTwoDeviceGoesToThoseWhoWantItsKind)
{
    props.FBCK_FLAGS32 &= ~0xC000u & ~quint32{kFbckNotifyTechnician};
    props.recipients[0].filter.kinds.set(2);
    props.recipients[1].filter.kinds.set(3);
    shop.DEVICE_TYPE = kDeviceType4p2;
    shop.F_4P2[5] = {.text = "Склад", .action = 4, .filterType = 3, .needQuit = true};
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessCode4p2, 5)), "1");
}

TEST_F(Notifications, CanBeLimitedToAViolatedSchedule)
{
    shop.Set(ObjectOption::SmsOnlyIfScheduleBroken);
    props.recipients[2].filter.withCode275 = true;
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 1)), "");

    shop.m_bTimeTableAlarm = true;
    EXPECT_EQ(AddresseesOf(AlarmRecord(kShop, kMessZoneAlarm, 2)), "T1234");
    processor.ProMes_MakeSystemEvent(kSysScheduleViolated, kShop);
    EXPECT_EQ(outputs.notifications.at(0).text, "12 / 1 <>Нарушение расписания (05 мар 09:07)");
    EXPECT_EQ(TakeAddressees(), "3");
    EXPECT_EQ(journal.BottomRows().ItemAtRow(0)->code, kSysScheduleViolated);
}

TEST_F(Notifications, TheCabinetGetsEachRowWithTheStateOfItsMoment)
{
    state.m_settings.m_Cabinet_ison = state.m_settings.m_bSEND_UNREGISTRED_OBJ_TO_BASE = true;
    {
        const MessageProcessor::IntakePass pass(processor);
        Receive(kShop, kMessArmed);
        Receive({13, 1}, kMessArmed);
        Receive(kShop, kMessZoneAlarm, 3);
    }
    state.m_settings.m_Cabinet_send_unreg_obj = true;
    Receive({13, 1}, kMessDisarmed);

    const std::vector<JournalInsert> rows = outputs.cabinet.Take();
    ASSERT_THAT(rows, SizeIs(3));
    EXPECT_EQ(rows[0].status.value().statusBits, kStatusArmed);
    EXPECT_EQ(rows[1].status.value().statusBits, 0x206u);
    EXPECT_EQ(rows[1].status.value().ma_AZM, 0b100u);
    EXPECT_FALSE(rows[2].status);

    shop.bObjectIsIgnored = true;
    EXPECT_EQ(InsertObjectStatusForJsonUsing(data.m_Objects, kShop).value().statusBits, 1u);
}

} // namespace
