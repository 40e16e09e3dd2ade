#include "station/core/records/event_code_dict.h"
#include "station/core/records/lamp_layout.h"
#include "station/core/records/repeat_window.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

TEST(EventCodeDict, KeysSortByCodeThenRestoral)
{
    EXPECT_LT(s_CidCode::FromValue(130), s_CidCode::FromValue(1130));
    EXPECT_LT(s_CidCode::FromValue(1130), s_CidCode::FromValue(131));
    EXPECT_EQ(s_CidCode::FromValue(1130).GetValue(), 1130);
    EXPECT_EQ((s_CidCode{1500, true}.GetValue()), 1999);
    EXPECT_EQ(CidPointText({7, true}, 0x0205), "P_ID   3 007 , данные  5  2");
    EXPECT_EQ(s_EventCodeEntry{.text = "зона %1, %2, %1 %s"}.FormatText(0x0205), "зона 5, 2, 5 %s");
}

TEST(EventCodeDict, OnlyContactIdTypesGetATable)
{
    CEventCodeDict dict;
    const s_EventCodeEntry entry{{130}, QString(300, 'x')};
    EXPECT_FALSE(dict.Put(entry, 5, true));
    EXPECT_FALSE(dict.Put(entry, 150, false));
    EXPECT_TRUE(dict.Put(entry, 150, true));
    EXPECT_EQ(dict.FindEntry(150, {130}).value().text.size(), 255);
    EXPECT_FALSE(dict.FindEntry(150, {130, true}));
    EXPECT_FALSE(dict.GetOrCreate(0, {130}));

    dict.ClearAll();
    EXPECT_TRUE(dict.GetTable(150).empty());
    EXPECT_TRUE(dict.Put(entry, 150, false));
}

TEST(EventCodeDict, FindsTheFirstGapUntilTheTableIsFull)
{
    CEventCodeDict dict;
    EXPECT_FALSE(dict.FindFirstFreeKey(150));
    for (quint32 value = 0; value < 2000; ++value)
        dict.GetOrCreate(7, s_CidCode::FromValue(value));
    EXPECT_FALSE(dict.FindFirstFreeKey(7));
    dict.EraseByKey(7, {2, false});
    dict.EraseByKey(7, {1, true});
    EXPECT_EQ(dict.FindFirstFreeKey(7), (s_CidCode{1, true}));
}

TEST(LampLayout, NormalizeKeepsDependentSizesConsistent)
{
    s_LampLayout layout;
    layout.Normalize();
    EXPECT_EQ(layout, s_LampLayout{});
    EXPECT_EQ(layout.LampCorner(10, 21), QPoint(133, 341));
    EXPECT_FALSE(layout.LampCorner(30, 0));

    layout.m_LDBigLampWidth = 40;
    layout.m_LDZoneSlotSize = layout.m_LDlampCornerShift = 30;
    layout.m_wLDmaxLampsInGroup_nzb = 0;
    layout.Normalize();
    EXPECT_EQ(layout.m_LDtopSpaceForLamps, 66);
    EXPECT_EQ(layout.m_LDZoneSlotSize, 20);
    EXPECT_EQ(layout.m_LDlampCornerShift, 6);
    EXPECT_EQ(layout.m_wLDmaxLampsInGroup_nzb, 1);
}

s_DevTimeStamp At(int second)
{
    return {QDateTime({2024, 12, 31}, {18, 0}, Qt::UTC).addSecs(second)};
}

TEST(RepeatWindow, CountsFromTheFirstMessageOfASeries)
{
    using enum RepeatVerdict;
    RepeatMap map;
    const std::pair<int, RepeatVerdict> series[] = {{0, New},       {10, Repeated},     {29, Repeated}, {30, New},
                                                    {31, Repeated}, {25, TimeWentBack}, {25, Repeated}};
    for (const auto& [second, verdict] : series)
        EXPECT_EQ(map.RepeatWindowCheck({1}, At(second), 30s), verdict) << second;
    EXPECT_EQ(map.RepeatWindowCheck({.number = 1, .user = 2}, At(25), 30s), New);
    EXPECT_EQ(map.RepeatWindowCheck({1}, At(25), 0s), New);
    EXPECT_EQ(map.RepeatWindowCheck({1}, {At(25).utc, true}, 30s), New);
}

TEST(RepeatWindow, ABrokenDeviceClockRepeatsUntilTheEntryExpires)
{
    TestClock clock;
    RepeatMap map;
    s_DevTimeStamp broken;
    broken.SetFromDeviceTime({{0, 0, 0, 0x13, 1, 0x24}}, false, false);
    map.RepeatWindowCheck({1}, broken, 30s);
    clock.Advance(29s);
    map.RemoveExpired();
    EXPECT_EQ(map.RepeatWindowCheck({1}, broken, 30s), RepeatVerdict::Repeated);
    clock.Advance(2s);
    map.RemoveExpired();
    EXPECT_EQ(map.RepeatWindowCheck({1}, broken, 30s), RepeatVerdict::New);
}

TEST(RepeatWindow, AFullMapLetsNewMessagesThroughAndStillKnowsTheOld)
{
    RepeatMap map;
    const s_DevTimeStamp stamp = At(0);
    for (quint32 id = 0; id < RepeatMap::kMaxEntries; ++id)
        map.RepeatWindowCheck({.contactId = id}, stamp, 30s);
    EXPECT_EQ(map.RepeatWindowCheck({1}, stamp, 30s), RepeatVerdict::MapFull);
    EXPECT_EQ(map.RepeatWindowCheck({.contactId = 5}, stamp, 30s), RepeatVerdict::Repeated);
}

} // namespace
