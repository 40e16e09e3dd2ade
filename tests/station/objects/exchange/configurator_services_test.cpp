#include "common/command_frame.h"
#include "common/link_envelope.h"
#include "station/core/settings/program_settings.h"
#include "station/objects/exchange/feedback_dispatcher.h"
#include "station/objects/exchange/object_export.h"
#include "station/objects/exchange/object_search.h"
#include "station/objects/reference_data.h"

namespace {

struct RecordingTransport : FeedbackTransport {
    bool ForwardToServer(const FeedbackCommand&) override { return ++forwarded; }
    bool SendToPanelPort(const QByteArray&) override { return ++toPanelPort; }
    bool QueueForReceiver(const QByteArray& frame) override
    {
        frames.push_back(frame);
        return hasReceiver;
    }

    bool hasReceiver = true;
    int forwarded = 0;
    int toPanelPort = 0;
    std::vector<QByteArray> frames;
};

struct ConfiguratorServicesTest : testing::Test {
    CObjectCondition& Add(s_ObjAddr address, const QString& street = {})
    {
        CObjectCondition& object = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(address);
        object.ADDRESS = street;
        return object;
    }

    ReferenceData data;
};

TEST_F(ConfiguratorServicesTest, SearchNeedsEveryWordInAnyOrderAndCase)
{
    Add({12, 1}, "ул.\u00A0Ле\u00ADнина, 5");
    Add({12, 2}, "Ленина 7");
    ItemsMap32_Put(Add({13, 1}, "5-я линия").m_CItemsList_RESPONSIBLE_PERSON,
                   {0, "Ёжиков", {"89001234567", "+79007654321"}});
    const std::vector<s_ObjAddr> keys = {{13, 1}, {99, 1}, {12, 2}, {12, 1}};

    const std::pair<ObjectSearch, std::vector<s_ObjAddr>> cases[] = {
        {{}, {{13, 1}, {12, 2}, {12, 1}}},
        {{.number = "12"}, {{12, 2}, {12, 1}}},
        {{.address = "5,*ЛЕНИНА"}, {{12, 1}}},
        {{.address = "Ле\u00ADнина\u00A05"}, {{12, 1}}},
        {{.address = "ёжиков"}, {}},
        {{.anyText = "ёжик линия"}, {{13, 1}}},
        {{.anyText = "ежик"}, {{13, 1}}},
        {{.anyText = "+7 (900) 123"}, {{13, 1}}},
        {{.anyText = "79001234567"}, {{13, 1}}},
        {{.anyText = "89007654321"}, {{13, 1}}},
    };
    for (const auto& [search, expected] : cases) {
        std::vector<s_ObjAddr> found;
        for (const ObjectTableRow& row :
             m_a_ConditionsNP_CPConfDialog_PrintTableData(data.m_Objects, keys, search).rows)
            found.push_back(row.address);
        EXPECT_EQ(found, expected);
    }
    EXPECT_EQ(m_a_ConditionsNP_CPConfDialog_PrintTableData(data.m_Objects, keys, {}, {12, 1}).selectedRow, 2);
}

TEST_F(ConfiguratorServicesTest, ExportsHoldTheRightObjectsAndCells)
{
    CObjectCondition& object = Add({12, 3}, "Ленина 5");
    object.NAME = "Кафе \"Уют\"";
    object.bObjectIsIgnored = true;
    object.CHANCTRL_ON = kImportantObject;
    object.WORKSTATION = 2;
    data.m_a_ObjectTypes[0] = "Магазин";
    EXPECT_EQ(m_a_ConditionsNP_CPConfDialog_PutToExcel(data, {.separator = "|", .quote = ""}),
              "12|3|Откл.|Магазин|ВАЖНЫЙ объект|Кафе 'Уют'|Ленина 5||2|??|??||\r\n");

    Add({13, 1});
    data.m_a_ObjGroups.ObjGroups_ParseGroup(2, "5|");
    const auto exported = [this](const ObjectExportOptions& options) {
        return m_a_ConditionsNP_CPConfDialog_objectToJson__whenNOTdeleting_1(data, options).size();
    };
    EXPECT_EQ(exported({}), 2u);
    EXPECT_EQ(exported({.onlyObject = s_ObjAddr{13, 1}}), 1u);
    EXPECT_EQ(exported({.workstation = 5}), 1u);
    EXPECT_EQ(exported({.workstation = 6}), 0u);
}

TEST_F(ConfiguratorServicesTest, FeedbackCommandTakesTheRoutesOfTheCard)
{
    CObjectCondition& object = Add({12, 1});
    object.m_FeedBackProps.throughDriver = true;
    object.m_FeedBackProps.Set(kFbckOutletCommands, true);
    object.m_District = 3;
    object.m_GroupId = 77;
    object.m_AdminCode = 1234;
    ObjItemsMap_Put4(object.m_CItemsList_IMEI_OF_OBJECT, {861234567890123, true});
    s_ProgramSettings settings;
    RecordingTransport transport;
    FeedbackDispatcher dispatcher(data.m_Objects, settings, transport);
    const FeedbackCommand command{{12, 1}, FeedbackCommand::kSwitchOutlet, 3};

    ASSERT_TRUE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    LinkFrameReader reader(kMaxFrameToReceiver);
    reader.Append(transport.frames.at(0));
    const s_link_frame frame = reader.ExtractLinkFrame(kDefaultLinkKey).value();
    EXPECT_EQ(frame.header, (s_encode_info_header{LinkDirection::ToReceiver, LinkPayload::DeviceCommand, 1234,
                                                  s_MessSourceId{{3, 12, 77}, 861234567890123}}));
    const QByteArray record = FbckCmd_BuildDriverPacket(object, settings, command)->mid(5, 7);
    EXPECT_EQ(frame.payload, MakeCommandFrame26({record, 3, 12, 77, 0, 1234}, kDefaultDeviceKey));
    EXPECT_EQ(transport.toPanelPort, 0);

    EXPECT_TRUE(dispatcher.CZorvanNView_SendPKPfeedback({.setClock = true}));
    EXPECT_EQ(transport.toPanelPort, 1);
    settings.m_deviceKey = "short";
    ASSERT_TRUE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    reader.Append(transport.frames.back());
    EXPECT_EQ(reader.ExtractLinkFrame(kDefaultLinkKey).value().payload,
              MakeCommandFrame26({record, 3, 12, 77, 1, 1234}, "short           "));

    settings.SetWorkStation(2);
    EXPECT_TRUE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    object.bObjectIsIgnored = true;
    EXPECT_FALSE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    EXPECT_EQ(transport.forwarded, 1);
    EXPECT_EQ(transport.frames.size(), 2u);
}

TEST_F(ConfiguratorServicesTest, AFeedbackCommandIsSentWhenAnyRouteTakesIt)
{
    s_ObjFeedbackProps& routes = Add({12, 1}).m_FeedBackProps;
    routes.Set(kFbckOutletCommands, true);
    const s_ProgramSettings settings;
    RecordingTransport transport;
    transport.hasReceiver = false;
    FeedbackDispatcher dispatcher(data.m_Objects, settings, transport);
    const FeedbackCommand command{{12, 1}, FeedbackCommand::kSwitchOutlet, 3};

    routes.throughInternet = true;
    EXPECT_FALSE(dispatcher.CZorvanNView_SendPKPfeedback(command)) << "The settings name no server";
    routes.throughDriver = true;
    EXPECT_FALSE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    routes.throughObx = true;
    EXPECT_TRUE(dispatcher.CZorvanNView_SendPKPfeedback(command));
    EXPECT_EQ(transport.toPanelPort, 1);
}

} // namespace
