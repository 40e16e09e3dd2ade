#include "station/objects/record/security_schedule.h"

#include <gtest/gtest.h>

namespace {

TEST(SecuritySchedule, PackedTextIsReadWithinItsRanges)
{
    EXPECT_EQ(s_SecurityScheduleDay::FromPackedText("101508301800"), (s_SecurityScheduleDay{true, 510, 1080, 15}));
    const std::pair<const char*, const char*> cases[] = {
        {"101508301800", "101508301800"}, {"199925702460", "118023592359"}, {"", "200000000"}, {"-5", "200000000"}};
    for (const auto& [stored, written] : cases)
        EXPECT_EQ(s_SecurityScheduleDay::FromPackedText(stored).ToPackedText(), written);
}

TEST(SecuritySchedule, ClassifiesTheEdgesOfAWindow)
{
    // The phase of each listed minute: Outside, Grace or Inside.
    const struct {
        s_SecurityScheduleDay day;
        std::vector<int> minutes;
        QString phases;
    } cases[] = {
        {{true, 510, 1080, 15}, {509, 510, 524, 525, 1080, 1081}, "OGGIIO"},
        {{true, 1320, 360, 30}, {1319, 1320, 1350, 1351, 0, 360, 361}, "OGGIIIO"},
        {{true, 1430, 360, 30}, {1439, 0, 21, 22}, "GGGI"},
        {{true, 600, 600, 30}, {0, 600}, "II"},
        {{true, 0, 1439, 30}, {0}, "I"},
        {{false, 0, 1439, 30}, {700}, "O"},
    };
    for (const auto& [day, minutes, expected] : cases) {
        QString phases;
        for (const int minute : minutes)
            phases += "OGI"[static_cast<int>(day.Classify(minute))];
        EXPECT_EQ(phases, expected);
    }
    EXPECT_EQ(cases[0].day.Classify(510, true), SchedulePhase::Inside);
}

} // namespace
