#include "station/core/interval.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

struct Interval : s_IntervalXxxx {
    explicit Interval(Duration period) : s_IntervalXxxx(period, true) {}
};

using PollResult = s_IntervalXxxx::PollResult;

} // namespace

TEST(Interval, LastsItsPeriodAcross49DaysOfUptimeAndAClockChange)
{
    TestClock clock;
    constexpr auto kWrap = std::chrono::milliseconds(1LL << 32);
    clock.Advance(kWrap - platform::MonotonicNow() % kWrap - 1ms);
    const Interval interval(3h);
    clock.SetWallTime(platform::UtcNow().addDays(-1));
    clock.Advance(3h);
    EXPECT_FALSE(interval.IsDue());
    clock.Advance(1ms);
    EXPECT_TRUE(interval.IsDue());
}

TEST(Interval, StaysDueUntilItsLatchIsCleared)
{
    TestClock clock;
    Interval interval(1min);
    clock.Advance(30s);
    interval.CheckDue(true, true);
    clock.Advance(31s);
    EXPECT_EQ(interval.Poll(false), (PollResult{true, true}));
    EXPECT_EQ(interval.Poll(true), (PollResult{true, false}));
    EXPECT_EQ(interval.Poll(true), PollResult{});
    interval.CheckDue(true, false);
    EXPECT_TRUE(interval.IsDue());
    interval.CheckDueOrForce(false, true);
    EXPECT_FALSE(interval.IsDue());

    interval.CheckDueOrForce(true, true);
    EXPECT_EQ(interval.Poll(false), (PollResult{true, false}));
    interval.SetEnabled(false);
    EXPECT_FALSE(interval.IsDue());
    EXPECT_EQ(interval.Poll(false), PollResult{});
}

TEST(Interval, ANewPeriodCanKeepTheElapsedTime)
{
    TestClock clock;
    Interval interval(1h);
    clock.Advance(10min);
    interval.Start(135min, true);
    EXPECT_EQ(FormatReglamentRemaining(interval), "Регламент   (ещё 2 ч.  5 мин. )");
    interval.Start(1h, false);
    clock.Advance(1s);
    EXPECT_EQ(FormatReglamentRemaining(interval), "Регламент   (ещё 59 мин. )");
    interval.SetEnabled(false);
    EXPECT_EQ(FormatReglamentRemaining(interval), "Регламент");
}
