#include "station/core/json.h"
#include "station/objects/exchange/object_json.h"
#include "station/objects/objects_list.h"
#include "tests/station/objects/sample_object.h"

namespace {

struct ObjectJsonTest : testing::Test {
    ObjectJsonTest() { m_a_SendWays_CheckAndFixDefaults(ways); }

    std::optional<ObjectDocument> Read(const QByteArray& members)
    {
        return m_a_ConditionsNP_LoadFrJson(ReadJson(R"({"N": 65548, "P": 1, )" + members + "}").value(), ways);
    }

    s_SendWaysSetts ways;
};

TEST_F(ObjectJsonTest, EveryFieldSurvivesTheFile)
{
    const ObjectDocument written{{16000, 16}, SampleObject(ways), kSampleIntervals};
    const Json::Value json = ReadJson(WriteJson(ObjectToJson(written))).value();
    const ObjectDocument read = m_a_ConditionsNP_LoadFrJson(json, ways).value();
    EXPECT_EQ(read.address, written.address);
    EXPECT_EQ(read.object, written.object);
    EXPECT_EQ(read.intervals, written.intervals);

    EXPECT_EQ(json["FB"]["Fl2"].asUInt(), 0x80001230u);
    EXPECT_EQ(json["FB"]["x14"]["FEEDB_IP_PORT.m_fb14_dwdObjIP"].asUInt(), 0x0100A8C0u);
    EXPECT_FALSE(ObjectToJson(written, true).isMember("Describe"));
}

TEST_F(ObjectJsonTest, MissingMembersAreZeroAndNumbersAreCutToWidth)
{
    const ObjectDocument document = Read(R"("Lati": 1.5, "HardMin": 2, "SMSR5T": "x", "msk": {"BZ": 65536},
        "FB": {"WAYGUID": {"1": "0a1b2c3d-0000-4000-8000-00000000cafe"}},
        "UserName": "1|7|Old|", "RESPONSIBLE_PERSON": 5,
        "TTb": {"BUD": {"o": 1, "H1": 8, "H2": 20}, "Delt": 300})")
                                        .value();
    const ObjectConfig& object = document.object;
    EXPECT_EQ(document.address, (s_ObjAddr{12, 1}));
    EXPECT_EQ(std::tuple(object.DEVICE_TYPE, object.WORKSTATION, object.TECHNIC_NUM, object.CRD_LAT),
              std::tuple(0, 0, 0, 0));
    EXPECT_EQ(object.m_dwdObjFlags, ObjectOptions(ObjectOption::HardMin));
    EXPECT_EQ(object.ZONE_BEING_MASK, 65536u);
    EXPECT_EQ(object.m_FeedBackProps.recipients[0].wayGuid,
              m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress));
    EXPECT_EQ(object.m_CItemsList_RESPONSIBLE_PERSON.at(0).NAME, "Old");
    EXPECT_EQ(object.m_TimeTable.Day(DayType::Friday), (s_SecurityScheduleDay{true, 480, 1200, 44}));
    EXPECT_FALSE(object.m_TimeTable.Day(DayType::Saturday).on);
    EXPECT_EQ(document.intervals, ObjectIntervals{});
}

TEST_F(ObjectJsonTest, MistypedDocumentIsNotRead)
{
    for (const char* members :
         {R"("P": 17)", R"("N": 16001)", R"("DevType": "10")", R"("WS": -1)", R"("FB": "x")", R"("msk": [1])",
          R"("CutName": {})", R"("alar": {"T": 5})", R"("TT2": 1)", R"("Lati": 1e308, "Long": 37)"})
        EXPECT_FALSE(Read(members)) << members;
    EXPECT_FALSE(m_a_ConditionsNP_LoadFrJson(Json::Value("text"), ways));
    EXPECT_TRUE(Read(R"("bIdDeleted": 1, "FB": "x")").value().deleted);
}

TEST_F(ObjectJsonTest, ReadsIntoAListedObjectWithoutTouchingItsAlarms)
{
    CZV3ObjectsList objects;
    CObjectCondition& object = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({7, 1});
    const CObjectCondition& child = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({8, 1});
    object.ma_AZM = 3;
    ObjectDocument written{{12, 1}, SampleObject(ways), kSampleIntervals};
    written.object.JOINED_OBJECTZ = "8";
    Json::Value json = ObjectToJson(written);

    EXPECT_FALSE(m_a_ConditionsNP_LoadFrJson(json, ways, objects, {12, 1}));
    ASSERT_TRUE(m_a_ConditionsNP_LoadFrJson(json, ways, objects, {7, 1}));
    json["bIdDeleted"] = 1;
    EXPECT_TRUE(m_a_ConditionsNP_LoadFrJson(json, ways, objects, {7, 1}).value().deleted);

    EXPECT_EQ(object.NAME, written.object.NAME);
    EXPECT_EQ(objects.m_a_ObjTimers_GetRawPtr({7, 1})->Intervals(), kSampleIntervals);
    EXPECT_EQ(child.m_ParentObject.NOMER, 7);
    EXPECT_EQ(object.ma_AZM, 3U);
}

} // namespace
