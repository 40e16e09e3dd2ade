#include "receiver/settings/number_ranges.h"

#include <gtest/gtest.h>

TEST(NumberRanges, ReadsLooseListsAndWritesThemInOrder)
{
    const std::pair<const char*, const char*> cases[] = {
        {"9, 5 - 3,1", "1,3-5,9"},   {"7-,-8", "7,8"}, {"1--3", "1-3"}, {"1-2-3", ""}, {",,2,,2", "2,2"},
        {"x,-,4294967296", "0,0,0"}, {"", ""},
    };
    s_number_ranges list;
    for (const auto& [typed, written] : cases) {
        list.ParseNumberRanges(typed);
        EXPECT_EQ(list.NumberRangesToText(), written) << typed;
    }

    list.ParseNumberRanges("3-9,4-5,4294967295");
    for (const std::uint32_t value : {3U, 7U, 9U, 4294967295U})
        EXPECT_TRUE(list.RangesContain(value)) << value;
    for (const std::uint32_t value : {0U, 2U, 10U})
        EXPECT_FALSE(list.RangesContain(value)) << value;
}
