#include "station/database/schema/conversions/old_text_forms.h"

#include <gtest/gtest.h>

TEST(OldTextForms, ZoneTexts)
{
    const std::pair<const char*, std::map<int, OldZoneText>> cases[] = {
        {"2|0|1|2|a~b~c|9|0|1|d|", {{1, {"a", 2, 1, "b-c"}}, {10, {"d", 1, 0, ""}}}},
        {"10|9|0|1|d|", {{10, {"d", 1, 0, ""}}}},
        {"1|0|1|2|A|junk", {}},
        {"x|0|1|2|A|", {}},
        {"", {}},
    };
    for (const auto& [text, zones] : cases)
        EXPECT_TRUE(ParseOldZoneTexts(text) == zones) << text;
}

TEST(OldTextForms, ObjectUsers)
{
    const std::pair<const char*, std::vector<OldObjectUser>> cases[] = {
        {"2|0| A |30|B|", {{0, "A"}, {30, "B"}}},
        {"3|31|A|300|B|5|C|", {{31, "A"}, {0, "B"}, {5, "C"}}},
        {"2|5|A|x|7|B|y|", {{5, "A"}}},
        {"2|5|A|7|", {}},
        {"2|5|7|", {}},
        {"-1|5|A|", {}},
        {"1", {}},
        {"", {}},
    };
    for (const auto& [text, users] : cases)
        EXPECT_TRUE(ParseOldObjectUsers(text) == users) << text;
}
