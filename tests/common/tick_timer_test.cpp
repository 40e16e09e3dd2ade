/*
 * Drives timers and a link state with a test clock that is advanced by hand, so that elapsed times
 * can be compared exactly. In the link tests a timer paces the repeated loss reports, and the
 * order of clock steps, state changes and polls decides what Poll returns.
 */
#include "common/threads/tick_timer.h"
#include "common/tri_state.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

using Report = s_MutexedTriState::Report;

} // namespace

TEST(TickTimer, ExpiresJustAfterItsPeriodAndRestartsFromTheCheck)
{
    TestClock clock;
    s_TickTimer timer(10s);
    clock.Advance(5s);
    EXPECT_EQ(timer.FormatState("t"), "t<50%/0/10000>");
    clock.Advance(5s);
    EXPECT_FALSE(timer.IsExpired());
    // At exactly 10 s the timer has not expired yet, so TimeToExpiry must still be above zero here
    // and lead past the limit.
    clock.Advance(timer.TimeToExpiry());
    EXPECT_TRUE(timer.IsExpired());

    clock.Advance(1h);
    // Elapsed time stops at the period, however late the check comes.
    EXPECT_EQ(timer.GetElapsed(), 10s);
    EXPECT_TRUE(timer.RestartIfExpired());
    // The new period counts from the check, so the hour that was missed does not cause a second
    // expiry.
    EXPECT_FALSE(timer.RestartIfExpired());
    EXPECT_EQ(timer.GetRemaining(), 10s);
}

TEST(TickTimer, ZeroEndlessAndPreExpiredPeriods)
{
    TestClock clock;
    s_TickTimer zero(0ms);
    EXPECT_TRUE(zero.RestartIfExpired() && zero.RestartIfExpired());
    EXPECT_EQ(zero.GetProgress(), 0);

    const s_TickTimer endless(s_TickTimer::Duration::max());
    EXPECT_GT(endless.TimeToExpiry(), 24h);

    // A timer made without a period counts as expired until its first Restart.
    s_MutexedTickTimer shared;
    EXPECT_TRUE(shared.IsExpired());
    shared.Restart();
    EXPECT_FALSE(shared.IsExpired());
}

TEST(TickTimer, ShowsLessThanADayAsATime)
{
    TestClock clock;
    const s_TickTimer timer(48h);
    clock.Advance(1h + 2min + 3004ms);
    EXPECT_EQ(timer.ElapsedAsTime(), QTime(1, 2, 3, 4));
    clock.Advance(24h);
    EXPECT_FALSE(timer.ElapsedAsTime().isValid());
}

TEST(TriState, RepeatsALossAndReportsAReturnOnce)
{
    TestClock clock;
    s_TickTimer repeat(10s);
    s_MutexedTriState link;
    EXPECT_EQ(link.Poll(repeat), Report::Nothing);
    // The first loss is reported without any SetLost before it. A SetLost between reports does not
    // shorten the wait for the next one.
    for (int period = 0; period < 2; ++period) {
        clock.Advance(11s);
        EXPECT_EQ(link.Poll(repeat), Report::Lost);
        link.SetLost();
        EXPECT_EQ(link.Poll(repeat), Report::Nothing);
    }
    link.SetPresent();
    link.SetPresent();
    EXPECT_EQ(link.Poll(repeat), Report::Restored);
    clock.Advance(11s);
    EXPECT_EQ(link.Poll(repeat), Report::Nothing);
    link.SetLost();
    EXPECT_EQ(link.Poll(repeat), Report::Lost);
    // With true, the return after a reported loss stays silent, unlike the plain SetPresent above.
    link.SetPresent(true);
    EXPECT_EQ(link.Poll(repeat), Report::Nothing);
}

TEST(TriState, AFirstAppearanceIsNoReturn)
{
    s_TickTimer repeat(1h);
    s_MutexedTriState link;
    link.SetPresent();
    EXPECT_EQ(link.Poll(repeat), Report::Nothing);
}
