#include "station/core/records/event_code_dict.h"
#include "station/core/records/lamp_layout.h"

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

} // namespace
