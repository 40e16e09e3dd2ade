#include "station/core/time_key.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

#include <ctime>

namespace {

/// Runs a test in central European time, which has a summer offset.
class TimeKeyInZone : public testing::Test {
protected:
    TimeKeyInZone() { SetZone("CET-1CEST,M3.5.0,M10.5.0/3"); }
    ~TimeKeyInZone() override { SetZone(m_previous); }

    static void SetZone(const QByteArray& zone)
    {
        zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    }

    const QByteArray m_previous = qgetenv("TZ");
};

TEST(TimeKey, SpellsTheDateAndComesBack)
{
    const QDateTime time({2020, 12, 31}, {23, 59, 59, 999}, Qt::UTC);
    EXPECT_EQ(SystemTimeToTimeKey(time), 20201231235959999);
    EXPECT_EQ(TimeKeyToSystemTime(20201231235959999), time);
    EXPECT_EQ(VariantTimeToTimeKey(time), 20201231235959000);
    EXPECT_EQ(TimeKeyToVariantTime(20201231235959999), time.addMSecs(-999));

    TestClock clock;
    clock.SetWallTime(time);
    EXPECT_EQ(GetUtcNowTimeKey(), 20201231235959999);
}

TEST(TimeKey, ImpossibleDatesAreInvalid)
{
    for (const TimeKey key :
         {0LL, -20210101000000000LL, 20211301000000000LL, 20210229000000000LL, 20210101240000000LL}) {
        EXPECT_FALSE(TimeKeyToSystemTime(key).isValid()) << key;
        EXPECT_FALSE(TimeKeyToLocalVariantTime(key).isValid()) << key;
    }
    EXPECT_EQ(SystemTimeToTimeKey({}), 0);
    EXPECT_FALSE(LocalOleDateTimeToUtc({}).isValid());
}

TEST(TimeKey, ShiftsAlongTheCalendarEvenFromATimeThatCountingHasSpoilt)
{
    EXPECT_EQ(ShiftTimeKey(20201231235959999, 1ms), 20210101000000000);
    EXPECT_EQ(ShiftTimeKey(20210101000000000, -60s), 20201231235900000);
    EXPECT_EQ(ShiftTimeKey(20201231235960000, 1ms), 20210101000000001);
    EXPECT_EQ(ShiftTimeKey(20201231107599001, 0ms), 20201231111639001);
    EXPECT_EQ(ShiftTimeKey(0, 1ms), 1);
}

TEST_F(TimeKeyInZone, UnixTimeIgnoresTheZone)
{
    EXPECT_EQ(TimeKeyToUnixTimeText(19700101000001000), "1");
    EXPECT_EQ(TimeKeyToUnixTimeText(19691231235959000), "-1");
}

TEST_F(TimeKeyInZone, ConvertsByTheRulesOfThatDate)
{
    EXPECT_EQ(SystemTimeToTimeKey(TimeKeyToLocalVariantTime(20210115120000250)), 20210115130000000);
    EXPECT_EQ(SystemTimeToTimeKey(TimeKeyToLocalVariantTime(20210715120000000)), 20210715140000000);
    EXPECT_EQ(SystemTimeToTimeKey(LocalOleDateTimeToUtc(QDateTime({2021, 7, 15}, {14, 0}))), 20210715120000000);
}

TEST_F(TimeKeyInZone, ATimeInTheSpringGapMovesForward)
{
    EXPECT_EQ(SystemTimeToTimeKey(LocalOleDateTimeToUtc(QDateTime({2021, 3, 28}, {2, 30}))), 20210328013000000);
}

} // namespace
