#include "platform/time/timer.h"
#include "platform/time/wakeup.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <gtest/gtest.h>

#include <future>

TEST(Timer, FiresOncePerPeriodAndDoesNotCatchUp)
{
    TestClock clock;
    int fired = 0;
    platform::Timer timer([&] { ++fired; });
    timer.Start(1h);

    clock.Advance(1h - 1ms);
    EXPECT_EQ(fired, 0);
    clock.Advance(1ms);
    EXPECT_EQ(fired, 1);
    clock.Advance(10h);
    EXPECT_EQ(fired, 2);
    timer.Stop();
    clock.Advance(10h);
    EXPECT_EQ(fired, 2);
}

TEST(Timer, OnTheBeatOnlyTheFirstPeriodIsShortAndAStallDoesNotLoseTheBeat)
{
    TestClock clock;
    const auto beat = platform::MonotonicNow();
    std::vector<qint64> firedAt;
    platform::Timer timer([&] { firedAt.push_back((platform::MonotonicNow() - beat).count()); });
    clock.Advance(30ms);
    timer.StartOnBeat(200ms);

    clock.AdvanceInSteps(370ms, 10ms);
    clock.Advance(1050ms);
    clock.AdvanceInSteps(350ms, 10ms);
    EXPECT_EQ(firedAt, (std::vector<qint64>{200, 400, 1450, 1600, 1800}));
}

TEST(Timer, IgnoresTheWallClockAndOutlasts32Bits)
{
    TestClock clock;
    int fired = 0;
    platform::Timer timer([&] { ++fired; });
    timer.StartOnce(60 * 24h);

    clock.SetWallTime(platform::UtcNow().addYears(1));
    clock.Advance(59 * 24h);
    EXPECT_EQ(fired, 0);
    clock.Advance(24h);
    EXPECT_EQ(fired, 1);
    EXPECT_FALSE(timer.IsActive());
}

TEST(Timer, StaysQuietInsideItsOwnHandlerAndGoesOnAfterwards)
{
    TestClock clock;
    int depth = 0;
    int fired = 0;
    platform::Timer timer([&] {
        EXPECT_EQ(++depth, 1);
        if (++fired == 1) {
            timer.Start(1s);
            clock.AdvanceInSteps(3s, 1s);
        }
        --depth;
    });
    timer.Start(1s);
    clock.Advance(1s);
    EXPECT_TRUE(WaitFor([&] { return fired == 2; }));
}

TEST(Wakeup, KeepsAnEarlyWakeUpAndTimesOutOnTheReplacedClock)
{
    TestClock clock;
    platform::Wakeup wakeup;
    wakeup.Wake();
    EXPECT_TRUE(wakeup.WaitFor(1h));

    auto woken = std::async(std::launch::async, [&] { return wakeup.WaitFor(1h); });
    ASSERT_TRUE(WaitFor([&] {
        clock.Advance(1h);
        return woken.wait_for(0s) == std::future_status::ready;
    }));
    EXPECT_FALSE(woken.get());
}

TEST(TestClock, JumpsOnlyOnceABusyWorkerHasSetItsDeadline)
{
    TestClock clock;
    platform::Wakeup wakeup;
    auto woken = std::async(std::launch::async, [&] {
        const auto busyUntil = platform::SystemClock().Monotonic() + 50ms;
        while (platform::SystemClock().Monotonic() < busyUntil) {
        }
        return wakeup.WaitFor(1h);
    });
    clock.Advance(1h);
    EXPECT_TRUE(WaitFor([&] { return woken.wait_for(0s) == std::future_status::ready; }));
    wakeup.Wake();
    EXPECT_FALSE(woken.get());
}
