#include "station/objects/lamps/lamp_net_data.h"
#include "station/objects/object_edit_request.h"
#include "station/objects/objects_list.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ObjectsList : public testing::Test {
protected:
    CObjectCondition& At(quint16 number, quint8 partition = 1)
    {
        return *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({number, partition});
    }

    void Join(quint16 parent, const QString& children)
    {
        At(parent).JOINED_OBJECTZ = NormalizeJoinedObjects(children);
        objects.ResolveJoinedObjects();
    }

    std::vector<int> ChildrenOf(quint16 number)
    {
        std::vector<int> numbers;
        for (const s_ObjAddr child : At(number).m_JoinedChildren) {
            EXPECT_EQ(At(child.NOMER).m_ParentObject.NOMER, number);
            numbers.push_back(child.NOMER);
        }
        return numbers;
    }

    CZV3ObjectsList objects;
};

TEST_F(ObjectsList, HoldsOnlyValidAddresses)
{
    At(16000, 16);
    At(1, 1);
    for (const s_ObjAddr bad : {s_ObjAddr{0, 0}, {0, 1}, {1, 0}, {16001, 1}, {1, 17}, {65535, 255}}) {
        EXPECT_EQ(objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(bad), nullptr);
        EXPECT_FALSE(objects.m_a_ConditionsNP_contains(bad));
        objects.m_a_ConditionsNP_deleteObjectAndLamp(bad, true);
    }
    EXPECT_EQ(objects.m_a_ConditionsNP_size(), 2);
    EXPECT_TRUE(objects.m_a_ConditionsNP_contains({16000, 16}));
}

TEST_F(ObjectsList, WalksByPartitionAndSortsByNumberWhileTheVisitorMayDelete)
{
    At(10, 2), At(10, 1), At(2, 5);
    EXPECT_THAT(objects.m_a_ConditionsNP_GetSortedNPs_notfast(),
                ElementsAre(s_ObjAddr{2, 5}, s_ObjAddr{10, 1}, s_ObjAddr{10, 2}));

    std::vector<s_ObjAddr> walked;
    objects.ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers&) {
        objects.m_a_ConditionsNP_deleteObjectAndLamp(key, true);
        object.NAME = "ещё жив";
        walked.push_back(key);
    });
    EXPECT_THAT(walked, ElementsAre(s_ObjAddr{10, 1}, s_ObjAddr{10, 2}, s_ObjAddr{2, 5}));
    EXPECT_EQ(objects.m_a_ConditionsNP_size(), 0);
}

TEST_F(ObjectsList, AnObjectMadeAgainStartsAfresh)
{
    At(5).NAME = "Склад";
    objects.m_a_ObjTimers_GetRawPtr({5, 1})->test.SetEnabled(true);
    objects.m_a_SnapShot[{5, 1}].ma_AZM = 1;

    EXPECT_TRUE(*objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({5, 1}, true) == CObjectCondition());
    EXPECT_FALSE(objects.m_a_ObjTimers_GetRawPtr({5, 1})->test.IsEnabled());
    EXPECT_THAT(objects.m_a_SnapShot, IsEmpty());
}

TEST_F(ObjectsList, ApplyingAnEditKeepsTheAlarmThatArrivedMeanwhile)
{
    At(7).ADDRESS = "Ленина, 5";
    objects.m_a_ObjTimers_GetRawPtr({7, 1})->test.SetMinutes(true, 45, false);
    s_ObjEditRequest card(objects, {7, 1}, {7, 1}, ObjectCardMode::Edit, 0);
    EXPECT_EQ(card.m_Timers, (ObjectIntervals{.testOn = true, .testMinutes = 45}));
    card.m_Object.Set(ObjectOption::Debtor);

    At(7).ma_AZM = 4;
    At(7).Set(ObjectLiveFlag::DisarmDelay);
    At(7).Config() = card.m_Object;

    EXPECT_EQ(At(7).ADDRESS, "Ленина, 5");
    EXPECT_TRUE(At(7).Has(ObjectOption::Debtor));
    EXPECT_EQ(At(7).ma_AZM, 4u);
    EXPECT_TRUE(At(7).Has(ObjectLiveFlag::DisarmDelay));
}

TEST_F(ObjectsList, JoinsAtMostThreeFreeObjects)
{
    for (quint16 number = 1; number <= 9; ++number)
        At(number);
    Join(5, " 6. 0,7,,8,9");
    EXPECT_EQ(At(5).JOINED_OBJECTZ, "6,7,8");
    EXPECT_THAT(ChildrenOf(5), ElementsAre(6, 7, 8));

    // Itself, a parent and another's child; and 65538 is not object 2.
    for (const char* text : {"1,5,6", "65538"}) {
        Join(1, text);
        EXPECT_THAT(ChildrenOf(1), IsEmpty()) << text;
    }

    Join(5, "7,8");
    EXPECT_TRUE(At(6).m_ParentObject.IsNull());
    objects.m_a_ConditionsNP_deleteObjectAndLamp({8, 1}, true);
    EXPECT_THAT(ChildrenOf(5), ElementsAre(7));
    objects.m_a_ConditionsNP_deleteObjectAndLamp({5, 1}, true);
    EXPECT_TRUE(At(7).m_ParentObject.IsNull());
}

TEST_F(ObjectsList, ResolvesChildrenLoadedAfterTheirParent)
{
    At(100).JOINED_OBJECTZ = "101,102";
    At(101), At(102);
    objects.ResolveJoinedObjects();
    EXPECT_THAT(ChildrenOf(100), ElementsAre(101, 102));

    At(100).JOINED_OBJECTZ = "101";
    At(50).JOINED_OBJECTZ = "101,102";
    objects.ResolveJoinedObjects();
    EXPECT_THAT(ChildrenOf(100), ElementsAre(101));
    EXPECT_THAT(ChildrenOf(50), ElementsAre(102));
}

TEST_F(ObjectsList, DisarmingAChildEndsOnlyTheAlarmOfTheCommonZones)
{
    CObjectCondition& parent = At(100);
    At(101);
    Join(100, "101");
    parent.JOINED_ZONEZ = 0b011;
    parent.m_LiveFlags = ObjectLiveFlag::DisarmDelay | ObjectLiveFlag::InBottomTable;

    parent.ma_AZM = 0b101;
    EXPECT_FALSE(objects.m_a_ConditionsNP_SayToParentObjectThatThereWasSnatieFromChild({101, 1}));
    EXPECT_EQ(parent.ma_AZM, 0b101u);
    EXPECT_TRUE(parent.Has(ObjectLiveFlag::DisarmDelay));

    parent.ma_AZM = 0b001;
    EXPECT_EQ(objects.m_a_ConditionsNP_SayToParentObjectThatThereWasSnatieFromChild({101, 1}), (s_ObjAddr{100, 1}));
    EXPECT_EQ(parent.ma_AZM, 0u);
    EXPECT_FALSE(parent.Has(ObjectLiveFlag::DisarmDelay));
}

TEST_F(ObjectsList, ShowsTheNewCodingWithoutAPartition)
{
    At(125).m_bLastMessShser = true;
    EXPECT_EQ(GetDisplayText({125, 1}, objects), "125");
    EXPECT_EQ(GetDisplayText({126, 1}, objects), "126 / 1");
    EXPECT_EQ(ObjAddrDisplayTextForMess(objects, {125, 1}, false, false), "125");
    EXPECT_EQ(ObjAddrDisplayTextForMess(objects, {125, 1}, true, false), "125 / 1");
    EXPECT_EQ(ObjAddrDisplayTextForMess(objects, {126, 1}, false, true), "126");
    EXPECT_EQ(ObjAddrDisplayTextForMess(objects, {126, 0}, true, true), "ошибка 126 / 0");
}

TEST_F(ObjectsList, FindsTheNextTakenOrFreeAddress)
{
    At(1);
    At(2);
    At(16000);
    At(5, 3);
    const std::tuple<s_ObjAddr, bool, std::optional<s_ObjAddr>> cases[] = {
        {{0, 0}, true, {{1, 1}}},       {{0, 0}, false, {{3, 1}}},     {{1, 1}, true, {{2, 1}}},
        {{2, 1}, true, {{16000, 1}}},   {{15999, 1}, false, {{1, 2}}}, {{65535, 1}, true, {{5, 3}}},
        {{0, 3}, true, {{5, 3}}},       {{5, 3}, true, std::nullopt},  {{16000, 16}, false, std::nullopt},
        {{1, 17}, false, std::nullopt},
    };
    for (const auto& [after, registered, found] : cases)
        EXPECT_EQ(objects.FindObjectAddress(after, registered), found) << after.NOMER << '/' << int(after.RAZDEL);
}

TEST_F(ObjectsList, ASharedRecordOutlivesItsObject)
{
    At(1).NAME = "Склад";
    const auto record = objects.m_a_ConditionsNP_GetShrPtr({1, 1});
    objects.m_a_ConditionsNP_deleteObjectAndLamp({1, 1}, true);
    EXPECT_FALSE(objects.m_a_ConditionsNP_GetShrPtr({1, 1}));
    EXPECT_EQ(record.use_count(), 1);
    EXPECT_EQ(record->NAME, "Склад");
}

TEST_F(ObjectsList, TakesALampFromAnotherWorkstation)
{
    CObjectCondition& object = At(1);
    s_ObjTimers& timers = *objects.m_a_ObjTimers_GetRawPtr({1, 1});
    timers.SetIntervals({.testOn = true, .protectionOn = true}, false);
    LampNetData data;
    data.lamp.ma_AZM = 5;
    EXPECT_FALSE(ObjCond_ApplyLampState(objects, {2, 1}, data, true));

    for (int bit = 0; bit < 6; ++bit) {
        data.flags = quint8(1 << bit);
        ASSERT_TRUE(ObjCond_ApplyLampState(objects, {1, 1}, data, true));
        const bool states[] = {timers.test.IsDue(), timers.protection.IsDue(),    object.m_bTimeTableAlarm,
                               object.m_bIsArmed,   timers.reglament.IsEnabled(), object.Has(ObjectOption::Debtor)};
        for (int state = 0; state < 6; ++state)
            EXPECT_EQ(states[state], state == bit) << bit;
    }
    EXPECT_EQ(object.ma_AZM, 5U);
}

} // namespace
