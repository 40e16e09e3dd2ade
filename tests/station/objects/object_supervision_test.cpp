#include "station/core/settings/program_settings.h"
#include "station/objects/event_sink.h"
#include "station/objects/object_supervision.h"
#include "station/objects/objects_list.h"
#include "tests/support/test_clock.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ObjectSupervision : public testing::Test, public SystemEventSink {
protected:
    static constexpr s_ObjAddr kKey{12, 1};

    ObjectSupervision()
    {
        timers.SetIntervals({.testOn = true, .testMinutes = 10, .protectionOn = true, .protectionSeconds = 60}, false);
    }

    bool AcceptsSystemEvents() const override { return !held; }
    void ProMes_MakeSystemEvent(SystemEventCode code, s_ObjAddr, bool repeatMark) override
    {
        events.push_back(repeatMark ? -code : code);
        held = eventStartsHold;
    }

    /// The codes raised by one tick after that time; negative for a marked repeat.
    std::vector<int> TickAfter(std::chrono::milliseconds span)
    {
        clock.Advance(span);
        CZorvanNView_ticktimers(objects, settings, *this);
        return std::exchange(events, {});
    }

    void Receive(quint16 code)
    {
        CZorvanNView_ResetSomeTimersByNewMessage_N(objects, settings.GetWorkStation(), kKey, code);
    }

    TestClock clock;
    s_ProgramSettings settings;
    CZV3ObjectsList objects;
    CObjectCondition& object = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kKey);
    s_ObjTimers& timers = *objects.m_a_ObjTimers_GetRawPtr(kKey);
    std::vector<int> events;
    bool held = false;
    bool eventStartsHold = false;
};

TEST_F(ObjectSupervision, ASilentArmedObjectIsLostRepeatedOnRequestAndRestoredByAMessage)
{
    object.m_bIsArmed = true;
    object.Set(ObjectOption::RepeatPeriodicAlarms, false);
    EXPECT_THAT(TickAfter(60s), IsEmpty());
    EXPECT_THAT(TickAfter(1s), ElementsAre(256));
    EXPECT_THAT(TickAfter(1h), IsEmpty());
    EXPECT_TRUE(timers.IsPeriodicLost());

    object.Set(ObjectOption::RepeatPeriodicAlarms);
    EXPECT_THAT(TickAfter(61s), ElementsAre(-256));
    settings.m_bQuitPeriodikaRepeatings = true;
    EXPECT_THAT(TickAfter(61s), ElementsAre(256));

    settings.m_bQuitPeriodikaRepeatings = false;
    Receive(kMessZoneAlarm);
    EXPECT_THAT(TickAfter(1s), ElementsAre(258));
    EXPECT_FALSE(timers.IsPeriodicLost());
    EXPECT_THAT(TickAfter(61s), ElementsAre(256));
}

TEST_F(ObjectSupervision, TheLongestTestIntervalOutlastsThe32BitMillisecondCounter)
{
    timers.test.SetMinutes(true, 70000, false);
    for (int round = 0; round < 2; ++round) {
        EXPECT_THAT(TickAfter(65000min), IsEmpty());
        Receive(kMessTestPeriodic);
    }
    EXPECT_THAT(TickAfter(65001min), ElementsAre(257));
}

TEST_F(ObjectSupervision, APanelsOwnReportOfALossIsNotReportedAgainAsNew)
{
    object.m_bIsArmed = true;
    object.Set(ObjectOption::RepeatPeriodicAlarms, false);
    Receive(kMessProtectionLostByPanel);
    EXPECT_THAT(TickAfter(1s), IsEmpty());
    EXPECT_TRUE(timers.protection.IsDue());
    Receive(kMessProtectionPeriodic);
    EXPECT_THAT(TickAfter(1s), ElementsAre(258));
}

TEST_F(ObjectSupervision, TheDisarmDelayRunsOutOnceAndOnlyWhileWatched)
{
    object.m_bIsArmed = true;
    timers.protection.SetEnabled(false);
    EXPECT_THAT(TickAfter(5min), IsEmpty());
    object.Set(ObjectLiveFlag::DisarmDelay);
    EXPECT_THAT(TickAfter(30s), IsEmpty());
    EXPECT_THAT(TickAfter(1s), ElementsAre(260));
    EXPECT_THAT(TickAfter(5min), IsEmpty());
}

TEST_F(ObjectSupervision, EventsWaitWhileHeldIgnoredOrOnAClientAndThenComeInOrder)
{
    using enum ObjectLiveFlag;
    object.m_LiveFlags = PendingAlarmIgnoringEnded | PendingNoArmSignal | PendingNoDisarmSignal | InBottomTable |
                         PendingControlByProtection | PendingControlByTest | PendingLinkRestored | PendingTechnician;
    held = true;
    EXPECT_THAT(TickAfter(11min), IsEmpty());
    held = false;
    object.bObjectIsIgnored = true;
    EXPECT_THAT(TickAfter(1s), IsEmpty());
    object.bObjectIsIgnored = false;
    settings.SetWorkStation(2);
    Receive(kMessTestPeriodic);
    EXPECT_THAT(TickAfter(1s), IsEmpty());

    settings.SetWorkStation(1);
    eventStartsHold = true;
    EXPECT_THAT(TickAfter(11min), ElementsAre(257));
    eventStartsHold = held = false;
    EXPECT_THAT(TickAfter(1s), ElementsAre(260, 262, 263, 258, 261, 259, 268));
    EXPECT_EQ(object.m_LiveFlags, ObjectLiveFlags(InBottomTable));
}

TEST_F(ObjectSupervision, ASwitchedOffObjectMayBeSilentAndHasAWholePeriodOnceItIsConnected)
{
    object.bObjectIsIgnored = true;
    EXPECT_THAT(TickAfter(1h), IsEmpty());
    object.bObjectIsIgnored = false;
    EXPECT_THAT(TickAfter(10min), IsEmpty());
    EXPECT_THAT(TickAfter(1s), ElementsAre(257));

    object.bObjectIsIgnored = true;
    timers.test.SetEnabled(false);
    EXPECT_THAT(TickAfter(1h), IsEmpty());
    object.bObjectIsIgnored = false;
    timers.test.SetEnabled(true);
    EXPECT_TRUE(timers.IsPeriodicLost());
    Receive(kMessProtectionLostByPanel);
    EXPECT_THAT(TickAfter(10min), IsEmpty());
    EXPECT_THAT(TickAfter(1s), ElementsAre(257)) << "not as a mere repeat";
    EXPECT_THAT(TickAfter(10min + 1s), ElementsAre(-257));

    object.bObjectIsIgnored = true;
    EXPECT_THAT(TickAfter(1h), IsEmpty());
    object.bObjectIsIgnored = false;
    Receive(kMessTestPeriodic);
    EXPECT_THAT(TickAfter(1s), ElementsAre(258)) << "whoever was told of the loss waits for its end";
}

TEST_F(ObjectSupervision, AClientShowsOnlyTheLossesThatTheServerSends)
{
    settings.SetWorkStation(2);
    object.m_bIsArmed = true;
    for (int round = 0; round < 30; ++round) {
        EXPECT_THAT(TickAfter(25s), IsEmpty());
        ASSERT_FALSE(timers.IsPeriodicLost() || timers.access.IsDue()) << round;
    }
    timers.protection.ForceDue();
    EXPECT_THAT(TickAfter(1s), IsEmpty());
    EXPECT_TRUE(timers.protection.IsDue());
}

TEST_F(ObjectSupervision, MaintenanceEndsByItself)
{
    timers.test.SetEnabled(false);
    timers.reglament.SetIntervalMinutes(true, 30, false);
    TickAfter(30min);
    EXPECT_TRUE(objects.m_a_ObjTimers_GetIsReglamentNow(kKey));
    EXPECT_THAT(TickAfter(1s), IsEmpty());
    EXPECT_FALSE(timers.reglament.IsEnabled());
}

TEST_F(ObjectSupervision, MaintenanceOfAnArmedObjectEndsWhenItsHoursBeginAndNotWithinThem)
{
    object.m_TimeTable.Day(DayType::Monday).Set(true, 18, 0, 23, 0, 30);
    object.m_TimeTable.Day(DayType::Tuesday).Set(true, 0, 0, 23, 59, 30);
    const auto lastsAt = [this](int day, int hour, int minute) {
        clock.SetWallTime(QDateTime({2025, 3, day}, {hour, minute}));
        std::set<s_ObjAddr> violated;
        CZorvanNView_CheckTimeTableForAllObjects_retIfAnyAlarmed(objects, {}, violated);
        return timers.reglament.IsRunning();
    };
    const auto begin = [this] { timers.reglament.SetIntervalMinutes(true, 300, false); };

    object.m_bIsArmed = true;
    begin();
    EXPECT_TRUE(lastsAt(3, 19, 0)) << "A client that has just started has it from the server";
    EXPECT_TRUE(lastsAt(10, 18, 29));
    EXPECT_FALSE(lastsAt(10, 18, 45)) << "Nothing was checked when they began";
    begin();
    EXPECT_TRUE(lastsAt(10, 18, 45) && lastsAt(10, 23, 1));
    EXPECT_FALSE(lastsAt(11, 0, 0));
    begin();
    EXPECT_TRUE(lastsAt(11, 0, 1) && lastsAt(12, 12, 0));
    object.m_TimeTable.Day(DayType::Wednesday).Set(true, 8, 0, 20, 0, 30);
    EXPECT_FALSE(lastsAt(12, 12, 1)) << "The schedule has been changed";

    // Somebody is still at work there, and what comes next may be the periodic message of a panel that is always armed.
    object.m_bIsArmed = false;
    begin();
    EXPECT_TRUE(lastsAt(17, 12, 0) && lastsAt(17, 19, 0));
    object.m_bIsArmed = true;
    EXPECT_TRUE(lastsAt(17, 19, 1));
}

TEST_F(ObjectSupervision, AViolatedScheduleIsNotedOnceAndAHolidayHasItsOwnRow)
{
    clock.SetWallTime(QDateTime({2025, 3, 3}, {23, 0}));
    object.m_TimeTable.Day(DayType::Monday).Set(true, 22, 0, 6, 0, 30);
    std::set<s_ObjAddr> violated;
    const auto check = [&](const HolidaySet& holidays) {
        violated.clear();
        return CZorvanNView_CheckTimeTableForAllObjects_retIfAnyAlarmed(objects, holidays, violated);
    };

    EXPECT_FALSE(check({{.month = 3, .day = 3}}));
    EXPECT_TRUE(check({}));
    EXPECT_THAT(violated, ElementsAre(kKey));
    EXPECT_TRUE(check({}));
    EXPECT_THAT(violated, IsEmpty());
    EXPECT_TRUE(CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(objects, kKey, {}));

    object.m_bIsArmed = true;
    EXPECT_FALSE(check({}));
    EXPECT_FALSE(object.m_bTimeTableAlarm);
    EXPECT_FALSE(CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(objects, kKey, {}));
}

TEST(IntervalInput, IsRefusedOutsideItsRange)
{
    EXPECT_EQ(IntervalInputCheck(IntervalKind::Protection, 1).Reason(), "охранный интервал должен быть = 2...65000");
    EXPECT_FALSE(IntervalInputCheck(IntervalKind::Test, 65001));
    EXPECT_TRUE(IntervalInputCheck(IntervalKind::Access, 65000));
}

} // namespace
