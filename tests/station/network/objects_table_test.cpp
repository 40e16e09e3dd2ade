#include "platform/storage/files.h"
#include "station/core/json.h"
#include "station/network/receiverlink/objects_table.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

using Headers = QMap<QString, quint32>;

TEST(ObjectsTable, CountsHeadersAndForgetsObjectsAfterADay)
{
    TestClock clock;
    s_objects_table table;
    EXPECT_FALSE(table.UpdateObject({9, 1}, {}, 0, true));
    EXPECT_FALSE(table.UpdateObject({9, 1}, {}, 5, false));
    table.UpdateObject({1, 0}, {.HD = 0x99}, 5, true);
    table.UpdateObject({2, 1}, {.TS = 1, .RA = 0}, 5, true);
    table.UpdateObject({2, 2}, {}, 5, true);
    table.UpdateObject({3, 1}, {.RA = 2, .HD = 0x0A}, 5, true);
    clock.Advance(23h);
    table.UpdateObject({1, 1}, {.TS = 1, .RA = 1, .HD = 0x24}, 5, true);
    table.PurgeExpired();
    EXPECT_EQ(ReadJson(table.HeadersStats().ToJsonString()),
              ReadJson(R"({"headers_list": {"0x24T": 1, "0x0AM": 1, "0x??": 2}, "m_table_count_curr": 4})"));

    clock.Advance(2h);
    table.PurgeExpired();
    EXPECT_EQ(table.HeadersStats().headers_list, (Headers{{"0x24T", 1}}));
}

TEST(ObjectsTable, SurvivesARestartInItsFile)
{
    const QString path = s_objects_table::StatisticsPath();
    ASSERT_TRUE(platform::ReplaceFile(path, R"(// edited by hand
        {"objects_list": [{"n": {"n": 7}, "i": {"HD": 1}}, {"n": {"n": 7, "p": 1}, "i": {"HD": 292, "RA": 1}}]})"));
    s_objects_table table;
    ASSERT_TRUE(table.LoadFromFile(path));
    ASSERT_TRUE(table.SaveToFile(path));
    EXPECT_EQ(ReadJson(*platform::ReadFile(path)),
              ReadJson(R"({"objects_list": [{"i": {"HD": 36, "RA": 1}, "n": {"d": 0, "gr": 0, "n": 7, "p": 1}}]})"));
    EXPECT_FALSE(table.SaveToFile(path + "/not/a/folder"));
}

TEST(ObjectsTable, BrokenFileGivesAnEmptyTable)
{
    const QString path = s_objects_table::StatisticsPath();
    s_objects_table table;
    EXPECT_FALSE(table.LoadFromFile(path));
    for (const char* broken : {"{", "[1]", R"({"objects_list": [{"n": {"n": 1}}, {"n": {"n": "x"}}]})"}) {
        table.UpdateObject({1, 1}, {}, 5, true);
        ASSERT_TRUE(platform::ReplaceFile(path, broken));
        EXPECT_FALSE(table.LoadFromFile(path)) << broken;
        EXPECT_EQ(table.ToJson(), ReadJson(R"({"objects_list": []})")) << broken;
    }
}

} // namespace
