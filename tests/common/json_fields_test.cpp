#include "common/text/json_fields.h"

#include <gtest/gtest.h>

TEST(ParseJsonVariant, OfAMembersRepetitionsTheLastCounts)
{
    EXPECT_EQ(ParseJsonVariant(R"({"a":{"b":1},"a":[1],"a":2})").toMap()["a"].toInt(), 2);
}
