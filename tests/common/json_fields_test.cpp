#include "common/text/json_fields.h"

#include <gtest/gtest.h>

namespace {

TEST(ParseJsonVariant, RefusesTheRepeatedNamesOnWhichQtLeaks)
{
    for (const char* text : {R"({"a":{"b":1},"a":2})", R"({"x":[{"a":[1], "b":"}", "a" : {}}]})",
                             R"({"a":{"b":1},"\u0061":2})", R"({"\u0416\"":[1],"Ж\"":2})"})
        EXPECT_TRUE(ParseJsonVariant(text).isNull()) << text;

    for (const char* text : {R"({"a":1,"a":{"b":1}})", R"({"a":{"a":{"a":[]}},"b":{"a":[]}})",
                             R"({"a":[{"b":{}},{"b":{}}],"c":"a","d":"\",\"a\":{"})"})
        EXPECT_TRUE(ParseJsonVariant(text).toMap().contains("a")) << text;
}

} // namespace
