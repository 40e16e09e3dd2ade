#include "station/core/records/mess_filter.h"

#include <gtest/gtest.h>

namespace {

TEST(MessFilter, TextsAreReadFromTheirEndAndWrittenBack)
{
    const MessFilterTexts texts{"101RFT", "100000000RF", "1000000000000001RF"};
    const s_MessFilter filter = MessFilter_ParseTexts(texts);
    EXPECT_EQ(filter.classes, 0b101);
    EXPECT_EQ(filter.kinds, 0x100);
    EXPECT_EQ(filter.zones, 0x8001);
    EXPECT_EQ(MessFilter_BuildTexts(filter), texts);
    EXPECT_EQ(MessFilter_BuildTexts({}), MessFilterTexts{});

    // Digits beyond the set's size or left of a stray character are dropped; "F" of the kind text switches on.
    EXPECT_EQ(MessFilter_BuildTexts(MessFilter_ParseTexts({"11?010", "1000000001FT", "T"})),
              (MessFilterTexts{"10F", "1F", ""}));
}

TEST(MessFilter, CompactForm)
{
    const std::pair<const char*, MessFilterTexts> cases[] = {
        {"x0A, xL0 xS3", {"1000000000F", "100F", ""}},
        {"x81x00x02x0", {"10", "", ""}},
        {"xL0xL1xR1xSA", {"R", "R", ""}},
        {"xS0x01xZ1x02", {"1", "R", ""}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(MessFilter_BuildTexts(MessFilter_ParseTexts({text, "111", "111F"})), expected) << text;
}

TEST(MessFilter, ClassesKindsAndContactIdCodes)
{
    s_MessFilter filter;
    EXPECT_TRUE(MessFilter_TestClass(filter, 92, 0, 0, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, 92, 0, 0, false));
    EXPECT_FALSE(MessFilter_TestClass(filter, 129, 0, 0, true));

    filter.on = true;
    filter.classes.set(91).set(92);
    filter.kinds.set(2);
    EXPECT_TRUE(MessFilter_TestClass(filter, 92, 3, 0, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, 92, 0, 0, true));
    filter.commonKind = true;
    EXPECT_TRUE(MessFilter_TestClass(filter, 92, 10, 0, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, 92, 4, 0, true));

    EXPECT_TRUE(MessFilter_TestClass(filter, 93, 0, 999, true));
    MessFilter_SetCidTexts(filter, "130,990-999", "0,2");
    EXPECT_TRUE(MessFilter_TestClass(filter, 93, 0, 1130, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, 93, 0, 131, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, 93, 0, 999, true));
    EXPECT_TRUE(MessFilter_TestCidPart(filter, 93, 0));
    EXPECT_FALSE(MessFilter_TestCidPart(filter, 93, 1));
    EXPECT_TRUE(MessFilter_TestCidPart(filter, 92, 1));
}

TEST(MessFilter, ZonesCountOnlyWhenTheMessageHasThem)
{
    const s_MessFilter filter = MessFilter_ParseTexts({"1", "", "100F"});
    EXPECT_TRUE(MessFilter_TestMessage(filter, {1, 0, true, 0b110}));
    EXPECT_FALSE(MessFilter_TestMessage(filter, {1, 0, true, 0b011}));
    EXPECT_TRUE(MessFilter_TestMessage(filter, {1, 0, false, 0}));
    EXPECT_FALSE(MessFilter_TestMessage(filter, {2, 0, false, 0}));
    EXPECT_FALSE(MessFilter_TestMessage(MessFilter_ParseTexts({"1", "", "F"}), {1, 0, true, 0xFFFF}));
}

TEST(MessFilter, WhatHasNoBoxFollowsTheBoxForTheOthers)
{
    constexpr int kUserAlarm = 55;
    constexpr int kZoneAlarm = 80;
    s_MessFilter filter;
    const auto passes = [&filter](int code, bool needsQuit) {
        return MessFilter_TestMessage(filter, {.messageClass = code, .needsQuit = needsQuit});
    };
    EXPECT_FALSE(passes(kUserAlarm, true));
    filter.classOption = true;
    EXPECT_TRUE(passes(kUserAlarm, true));
    EXPECT_FALSE(passes(kUserAlarm, false));
    for (const int code : {kZoneAlarm, 92, 275})
        EXPECT_FALSE(passes(code, true)) << code;
    filter.on = true;
    EXPECT_TRUE(MessFilter_TestClass(filter, kUserAlarm, 0, 0, true));
    EXPECT_FALSE(MessFilter_TestClass(filter, kZoneAlarm, 0, 0, true));

    filter.classes.set(kZoneAlarm - 1);
    filter.zonesOn = true;
    const FilteredMessage zone17{.messageClass = kZoneAlarm, .hasZones = true};
    EXPECT_FALSE(MessFilter_TestMessage(filter, zone17));
    filter.zoneOption = true;
    EXPECT_TRUE(MessFilter_TestMessage(filter, zone17));
}

} // namespace
