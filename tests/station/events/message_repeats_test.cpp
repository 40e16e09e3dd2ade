#include "station/core/settings/program_settings.h"
#include "station/events/processing/message_repeats.h"
#include "station/objects/reference_data.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

class MessageRepeatsTest : public testing::Test {
protected:
    MessageRepeatsTest() { settings.SetKyrTimeout(30); }

    bool IsRepeat(const QDateTime& deviceTime, quint32 contactId = 0, quint8 user = 0)
    {
        DecodedMessage decoded{.address = {12, 1}, .code = kMessUserAlarm, .contactId = contactId, .user = user};
        decoded.stamp.utc = deviceTime;
        s_MessForProcessing message(kMessKindDevice);
        message.m_pDevState = &decoded;
        repeats.Check(message, settings, data);
        return message.Has(kMessFlagRepeat);
    }

    static QDateTime At(int second) { return QDateTime({2024, 12, 31}, {18, 0}, Qt::UTC).addSecs(second); }

    TestClock clock;
    s_ProgramSettings settings;
    ReferenceData data;
    MessageRepeats repeats;
};

TEST_F(MessageRepeatsTest, TheWindowCountsFromTheFirstMessageOfASeries)
{
    const std::pair<int, bool> series[] = {{0, false}, {10, true}, {29, true}, {30, false}, {31, true}};
    for (const auto& [second, isRepeat] : series)
        EXPECT_EQ(IsRepeat(At(second)), isRepeat) << second;
    EXPECT_FALSE(IsRepeat(At(31), 0, 2));
    // An older message is no copy, but it may have copies of its own.
    EXPECT_FALSE(IsRepeat(At(25)));
    EXPECT_TRUE(IsRepeat(At(25)));
}

TEST_F(MessageRepeatsTest, ABrokenDeviceClockRepeatsUntilTheWindowHasPassed)
{
    IsRepeat({});
    clock.Advance(29s);
    repeats.TakeLastWords();
    EXPECT_TRUE(IsRepeat({}));
    clock.Advance(2s);
    repeats.TakeLastWords();
    EXPECT_FALSE(IsRepeat({}));
}

TEST_F(MessageRepeatsTest, AFullFilterLetsNewMessagesThroughAndStillKnowsTheOld)
{
    for (quint32 signal = 0; signal < kMostRepeatKeys; ++signal)
        IsRepeat(At(0), signal);
    EXPECT_FALSE(IsRepeat(At(0), kMostRepeatKeys));
    EXPECT_FALSE(IsRepeat(At(0), kMostRepeatKeys));
    EXPECT_TRUE(IsRepeat(At(0), 5));
}

} // namespace
