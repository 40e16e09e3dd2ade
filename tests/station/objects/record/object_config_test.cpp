#include "station/objects/record/object_condition.h"

#include <gtest/gtest.h>

namespace {

TEST(ObjectSets, CommonZonesAreReadTo32AndWrittenTo16)
{
    ObjectConfig object;
    ObjCond_ParseZoneList16(object, "3, 40, 17, 14-16");
    EXPECT_EQ(object.JOINED_ZONEZ, 0x1E004u);
    EXPECT_EQ(ObjCond_JoinedZonesText(object), "3,14,15,16");
}

TEST(ObjectSets, BlackChannelsAre1To15)
{
    using enum ChannelDirection;
    ObjectConfig object;
    ObjCond_SetBlackChannelsFromText(object, "0, 2, 5-7, 15, 16", Return);
    EXPECT_EQ(object.BLACK_CHANNZ_RET, 0x80E4u);
    EXPECT_EQ(ObjCond_GetBlackChannelsText(object, Return), "2, 5-7, 15");
    EXPECT_EQ(ObjCond_GetBlackChannelsText(object, Direct), "");
    EXPECT_FALSE(ObjCond_IsChannelBlack(object, 34, Return));
}

TEST(ObjectSets, UsersAndEntryZonesKeepTheirNumbersInBothForms)
{
    ObjectConfig object;
    ObjCond_SetUsersSetFromText(object, "1,3,32,33");
    EXPECT_EQ(ObjCond_UsersBlackListBits(object), "1" + QString(28, '0') + "101");
    EXPECT_TRUE(ObjCond_IsUserInSet31(object, 3));
    EXPECT_FALSE(ObjCond_IsUserInSet31(object, 32));
    ObjCond_SetUsersBlackListFromBits(object, "110");
    EXPECT_EQ(ObjCond_UsersBlackListText(object), "2-3");

    ObjCond_SetEnterZones17FromText(object, "5,16-18,256");
    ObjCond_SetEnterZones17FromBits(object, ObjCond_EnterZones17Bits(object));
    EXPECT_EQ(ObjCond_EnterZones17Text(object), "17-18,256");
    EXPECT_TRUE(ObjCond_IsZoneInSet256(object, 256));
    EXPECT_FALSE(ObjCond_IsZoneInSet256(object, 257));
}

TEST(ObjectSets, AStrayCharacterEmptiesTheUsersButOnlyEndsAFeedbackList)
{
    ObjectConfig object;
    ObjCond_SetUsersBlackListFromBits(object, "1x10");
    EXPECT_EQ(ObjCond_UsersBlackListBits(object), "");

    FbckProps_SetUserBlackListFromBits(object.m_FeedBackProps, FeedbackBlackList::Disarming, "1x10");
    EXPECT_EQ(FbckProps_UserBlackListText(object.m_FeedBackProps, FeedbackBlackList::Disarming), "2");
    EXPECT_TRUE(FbckProps_IsUserBlackListed(object.m_FeedBackProps, FeedbackBlackList::Disarming, 2));
    EXPECT_FALSE(FbckProps_IsUserBlackListed(object.m_FeedBackProps, FeedbackBlackList::Arming, 2));
}

TEST(CodeTables, TextsAreNormalisedAndStopAtTheFirstBadEntry)
{
    const std::pair<const char*, const char*> codes4p2[] = {
        {"2|1f|3|0|2|Д'Артаньян %1|4|A|5|7|1||0|", "2|A|5|1|1||0|1F|3|0|2|Д\"Артаньян %1|4|"},
        {"3|A|5|1|1|a|0|B|100|1|1|b|0|C|5|1|1|c|0|", "1|A|5|1|1|a|0|"},
        {"2|A|5|1|1|a|0|B|5|", "1|A|5|1|1|a|0|"},
        {"3|A|5|1|1|a|B|6|0|2|b|C|7|1|1|c|", "3|A|5|1|1|a|0|B|6|0|2|b|0|C|7|1|1|c|0|"}, // of an early version
        {"", "0|"},
    };
    for (const auto& [read, written] : codes4p2)
        EXPECT_EQ(ObjCond_Codes4p2Text(ObjCond_Codes4p2FromText(read)), written);

    // Bus devices all have action 0 and differ by their system numbers.
    EXPECT_EQ(ObjCond_ObxMessText(ObjCond_ObxMessFromText("3|17|0|1|2|Окно|9|0|0|1|Дверь|256|0|0|1|x|")),
              "2|9|0|0|1|Дверь|17|0|1|2|Окно|");
}

TEST(CodeTables, InsertingEscapesTheTextAndReplacesOnlyOnRequest)
{
    Codes4p2Table table;
    EXPECT_TRUE(ObjCond_Codes4p2Insert(table, {.text = "a|b" + QString(70, u'я'), .code = 1}, false));
    EXPECT_FALSE(ObjCond_Codes4p2Insert(table, {.text = "c", .code = 1}, false));
    EXPECT_EQ(table.at(1).text, "a!b" + QString(57, u'я'));
}

TEST(Recipients, AnUnknownWayFallsBackToTheRuleByAddress)
{
    s_SendWaysSetts ways;
    m_a_SendWays_CheckAndFixDefaults(ways);
    const QUuid forMail = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForMail);
    AutoSendRecipient recipient;
    recipient.SetKnownWay(forMail, ways);
    EXPECT_EQ(recipient.wayGuid, forMail);
    recipient.SetKnownWay(QUuid::createUuid(), ways);
    EXPECT_EQ(ways.at(recipient.wayGuid).m_defaultness, e_defaultness_byAddress);
}

TEST(ObjectTemplate, KeepsTheEquipmentAndDropsTheCustomerAndTheState)
{
    CObjectCondition expected;
    expected.DEVICE_TYPE = 6;
    expected.ZONE_FIRE_MASK = 3;
    expected.F_4P2[1] = {};
    expected.Set(ObjectOption::HardTest);

    CObjectCondition object = expected;
    object.NAME = "Склад";
    object.ZONE_SHUTDOWN_MASK = object.ma_AZM = 1;
    object.m_bIsArmed = object.FIREMON_ISON = true;
    object.m_ParentObject = {3, 1};
    object.Set(ObjectOption::Debtor);
    ObjItemsMap_Put4(object.m_CItemsList_IMEI_OF_OBJECT, {355000000000001, true});
    ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {.NAME = "Иванов"});
    object.m_CItemsList_OBJZ_ADD_EVE_NEW[3] = {.ZONE = 3, .onBreak = {"Касса"}};
    object.m_FeedBackProps.recipients[2].SetAddress("a@b.ru");
    EXPECT_EQ(ObjCond_DescriptionText(object).simplified(), "Склад Иванов a@b.ru 355000000000001");

    object.m_FeedBackProps.Reset();
    ObjCond_ResetForNew(object);
    EXPECT_TRUE(object == expected);
}

} // namespace
