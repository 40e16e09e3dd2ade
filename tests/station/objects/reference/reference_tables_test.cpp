#include "station/core/json.h"
#include "station/core/xml/xml_document.h"
#include "station/objects/reference/device_type_file.h"
#include "station/objects/reference/object_groups.h"

#include <gmock/gmock.h>

#include <numeric>

namespace {

TEST(DeviceTypes, ProposeAFreeUserType)
{
    std::vector<quint16> all(201);
    std::iota(all.begin(), all.end(), 100);
    const std::pair<std::vector<quint16>, std::optional<quint16>> cases[] = {
        {{}, 100}, {{5, 400}, 100}, {{100, 101, 102}, 103}, {{100, 105}, 104}, {{300}, 100}, {all, std::nullopt}};
    for (const auto& [used, free] : cases) {
        s_DevTypesRegistry registry;
        for (const quint16 type : used)
            registry.DevTypes_Put({.DEVICE_TYPE = type});
        EXPECT_EQ(registry.DevTypes_FindFreeType(), free);
    }
}

TEST(DeviceTypes, ListUserTypesFirstAndCompareNamesLoosely)
{
    s_DevTypesRegistry registry;
    for (const auto& [type, order] : {std::pair<quint16, int>{31, 0}, {8, 7}, {120, 1}, {110, 9}})
        registry.DevTypes_Put({.DEVICE_DESC = "Прибор Ёж ", .DEVICE_TYPE = type, .DEVICE_ORDER_ZB = order});
    std::vector<int> types;
    for (const s_DeviceTypeItem& item : registry.DevTypes_CopyAll())
        types.push_back(item.DEVICE_TYPE);
    EXPECT_THAT(types, testing::ElementsAre(110, 120, 31, 8));
    EXPECT_TRUE(registry.DevTypes_IsNameUsed(" прибор ёЖ"));
    EXPECT_FALSE(registry.DevTypes_IsNameUsed("прибор"));
}

TEST(DeviceTypeFiles, AnOlderXmlFileIsReadAndSurvivesTheJsonForm)
{
    CXmlDocument xml;
    xml.SetDocumentText(R"(<device name="Мой прибор" subtype="3" zoneznum="16" BZmask="65535" m_decr_zone_num="1">
        <signals>
            <signal dwdTagPID="110" bDeleted="1"><work><t>удалён</t></work></signal>
            <signal dwdTagPID="1130"><dflt a="9"><t>было</t></dflt><work a="5" q="2" s="1" c="3"><t>Зона %1</t></work></signal>
            <signal dwdTagPID="602"/>
        </signals></device>)");
    const DeviceTypeFile expected{{.DEVICE_DESC = "Мой прибор",
                                   .ZONES_NUM = 16,
                                   .DEVICE_SUB_TYPE = 3,
                                   .DEV_BZ_MASK = 0xFFFF,
                                   .M_DECR_ZONE_NUM = true},
                                  {{{130, true}, {{130, true}, "Зона %1", 5, true, true, 3}},
                                   {{602, false}, {{602, false}, "?", 0, false, false, 4}}}};
    EXPECT_TRUE(DevTypes_ReadFromXml(xml) == expected);
    EXPECT_FALSE(DevTypes_ReadFromXml(xml));

    s_DeviceTypeItem device = expected.device;
    device.DEVICE_TYPE = 150;
    CEventCodeDict dictionary;
    dictionary.SetTable(150, expected.codes);
    Json::Value json = ReadJson(WriteJson(DevTypeRec_ToJson(device, dictionary))).value();
    EXPECT_EQ(json["signals"][0]["_CID"].asInt(), 1130);
    EXPECT_TRUE(DevTypes_ReadFromJson(json) == expected);

    json["m_decr_zone_num"] = true;
    json["subtype"] = 1;
    EXPECT_FALSE(DevTypes_ReadFromJson(json).value().device.M_DECR_ZONE_NUM);
    json["signals"][1]["act"] = "x";
    EXPECT_FALSE(DevTypes_ReadFromJson(json));
    EXPECT_FALSE(DevTypes_ReadFromJson(json["signals"]));
}

TEST(ObjectGroups, TextsAreNormalised)
{
    const std::pair<const char*, const char*> cases[] = {
        {"-3|5|", "-3|5|"}, {"+50|1|1", "1|50|"}, {"2|70|4|", "2|"}, {"", ""}, {"-", "-"}};
    s_ObjGroupsTable groups;
    for (const auto& [read, written] : cases) {
        EXPECT_TRUE(groups.ObjGroups_ParseGroup(50, read));
        EXPECT_EQ(groups.ObjGroups_GroupText(50), written);
    }
    EXPECT_FALSE(groups.ObjGroups_ParseGroup(51, "1|"));
}

TEST(ObjectGroups, AreShownSomewhereUnlessSwitchedOffByHand)
{
    WorkstationSet away;
    away.set(3).set(5);
    const struct {
        const char* text; // "" is also the group of a new station that nobody has set up.
        bool atServer;
        bool atClient3;
        bool atServerWhileAway;
        bool isSilenced;
    } cases[] = {
        {"1|3|", true, true, true, false}, {"3|", false, true, true, false}, {"2|3|", false, true, false, false},
        {"", true, false, true, false},    {"-", true, false, true, false},  {"-1|3|", false, false, false, true},
    };
    s_ObjGroupsTable groups;
    for (const auto& expected : cases) {
        groups.ObjGroups_ParseGroup(4, expected.text);
        EXPECT_EQ(groups.ObjGroups_IsShownAt(1, 4), expected.atServer) << expected.text;
        EXPECT_EQ(groups.ObjGroups_IsShownAt(3, 4), expected.atClient3) << expected.text;
        EXPECT_EQ(groups.ObjGroups_IsShownAt(1, 4, away), expected.atServerWhileAway) << expected.text;
        EXPECT_EQ(groups.ObjGroups_IsSilenced(4), expected.isSilenced) << expected.text;
    }
    EXPECT_TRUE(groups.ObjGroups_IsShownAt(1, 51));
    EXPECT_FALSE(groups.ObjGroups_IsShownAt(200, 4));
}

} // namespace
