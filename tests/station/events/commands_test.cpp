#include "station/events/commands/journal_commands.h"
#include "station/events/commands/lamp_commands.h"
#include "station/events/commands/panel_commands.h"
#include "tests/support/events/processing_station.h"

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr quint32 kAllJournalRights = kJournalRights & ~J_viewonly;

struct Way {
    const char* name;
    quint32 needs; ///< 0: anything but view-only.
    std::function<void(ProcessingStation&)> give;
};

std::vector<Way> WaysToCommandAnObject()
{
    const auto lamp = [](auto command, auto... arguments) {
        return [=](ProcessingStation& at) { (LampCommands(at.processor, kShop).*command)(arguments...); };
    };
    const auto event = [&](OperatorEventCode code) {
        return lamp(&LampCommands::Raise, code, OperatorEventDetails{.zone = 1});
    };
    const auto panel = [](OperatorCommand command) {
        return [=](ProcessingStation& at) { SendPanelCommand(at.processor.Context(), {}, {kShop, quint8(command)}); };
    };
    return {
        {"maintenance", 0, lamp(&LampCommands::StartMaintenance, std::chrono::minutes(5))},
        {"maintenance off", 0, event(kOperMaintenanceOff)},
        {"ignore alarms", 0, lamp(&LampCommands::SetAlarmsIgnored, true)},
        {"ignore tampers", 0, event(kOperTamperIgnoringOn)},
        {"imei", 0, lamp(&LampCommands::ClearImeis)},
        {"team", 0, lamp(&LampCommands::CallTeam, quint16{3})},
        {"bottom rows", J_quiting, lamp(&LampCommands::ClearBottomRows)},
        {"patrol", J_patrul, event(kOperInspectionEnded)},
        {"disarm", J_postanovka, event(kOperDisarmed)},
        {"battery", J_accum, event(kOperBatteryRestored)},
        {"mains", J_220, event(kOperMainsRestored)},
        {"fire", J_fire, lamp(&LampCommands::SetFire, false)},
        {"periodics", J_test_zorvan, event(kOperTestRestored)},
        {"restore zone", J_alarmed_broken, event(kOperZoneRestored)},
        {"zone off", J_zonez, event(kOperZoneSwitchedOff)},
        {"high zones", J_zonez, lamp(&LampCommands::SetHighZonesOff, std::bitset<96>().set(20))},
        {"outlet", J_sendFBfrLampz, panel(OperatorCommand::Numbered)},
        {"disarm panel", J_sendFBfrLampz | J_postanovka, panel(OperatorCommand::Disarm)},
        {"panel zones", J_sendFBfrLampz | J_zonez, panel(OperatorCommand::ZonesOff)},
    };
}

class CommandsTest : public EventsTest {
protected:
    CommandsTest()
    {
        AddObject(kShop, [](ObjectConfig& object) {
            object.M_BIS_J_SERIES = object.m_FeedBackProps.throughDriver = true;
            object.m_FeedBackProps.FBCK_FLAGS32 = kFbckArmFromStation | kFbckOutletCommands;
        });
    }

    static void Prepare(ProcessingStation& at)
    {
        at.state.m_settings.m_bOnceObjectQuiting = true;
        at.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->ma_AZM = 2;
        at.data.m_a_Gbrs[3] = {3, "Сокол"};
        at.data.m_a_Operators[kOperatorNumber] = at.state.m_curOperator;
    }

    /// What the operator was told. A refused command must have left nothing behind.
    static QString RefusalOf(ProcessingStation& at, const Way& way)
    {
        const auto traces = [&at] {
            const CObjectCondition& object = *at.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop);
            return std::tuple(at.StoredCodes(), at.outputs.copies[1].size(), at.outputs.commands.size(),
                              at.data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->AreAlarmsIgnored(),
                              object.m_OffZones17to96);
        };
        const auto before = traces();
        const int told = at.ui.NoticeTexts().size();
        way.give(at);
        const QString refusal = at.ui.NoticeTexts().mid(told).join('|');
        EXPECT_TRUE(refusal.isEmpty() || traces() == before) << way.name;
        return refusal;
    }
};

TEST_F(CommandsTest, EachCommandNeedsItsOwnRightsAndNoOther)
{
    Prepare(*this);
    quint32& rights = state.m_curOperator.rights;
    for (const Way& way : WaysToCommandAnObject()) {
        for (const OperatorRightInfo& info : OperatorRightsTable()) {
            if (info.right != J_viewonly && (info.right & way.needs) == 0)
                continue;
            rights = NormalizeOperatorRights(kAllJournalRights ^ info.right);
            EXPECT_TRUE(RefusalOf(*this, way).contains("прав")) << way.name << ' ' << info.name;
        }
        rights = way.needs != 0 ? way.needs : J_movesortLamps;
        EXPECT_EQ(RefusalOf(*this, way), "") << way.name;
    }
}

TEST_F(CommandsTest, AClientNeedsItsWorkstationsRightAndItsServer)
{
    ProcessingStation client(*this, 2);
    Prepare(client);
    for (const Way& way : WaysToCommandAnObject()) {
        client.state.m_settings.m_OwnWsRecord.rights.canEditBase = false;
        EXPECT_EQ(RefusalOf(client, way), "Станция не имеет прав на управление объектами") << way.name;
        client.state.m_settings.m_OwnWsRecord.rights = {.canEditBase = true};
        client.outputs.reachesServer = false;
        EXPECT_EQ(RefusalOf(client, way), "Нет связи с сервером") << way.name;
        client.outputs.reachesServer = true;
        EXPECT_EQ(RefusalOf(client, way), "") << way.name;
    }
}

TEST_F(CommandsTest, AMenuThatStoodOpenCommandsNoOtherObjectThatHasGotTheNumber)
{
    Prepare(*this);
    CObjectCondition& object = *data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop);
    object.NAME = "Магазин";
    object.ADDRESS = "ул. Ленина, 5";
    const LampCommands menu(processor, kShop);
    object.NAME = "Аптека";
    menu.Raise(kOperDisarmed);
    EXPECT_THAT(StoredCodes(), testing::ElementsAre(kOperDisarmed)) << "only its name was corrected";

    object.ADDRESS = "пр. Мира, 1";
    menu.Raise(kOperDisarmed);
    menu.SetAlarmsIgnored(true);
    menu.CallTeam(3);
    menu.ClearImeis();
    menu.ClearBottomRows();
    EXPECT_EQ(ui.NoticeTexts().filter("объект не найден").size(), 5);

    object.ADDRESS.clear();
    const LampCommands withoutAddress(processor, kShop);
    object.NAME = "Пекарня";
    withoutAddress.Raise(kOperDisarmed);
    EXPECT_EQ(ui.NoticeTexts().filter("объект не найден").size(), 6);
    EXPECT_THAT(StoredCodes(), testing::SizeIs(1));
}

TEST_F(CommandsTest, ACommandForAPanelWithoutARouteDoesNotVanish)
{
    data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->m_FeedBackProps.throughDriver = false;
    SendPanelCommand(processor.Context(), {}, {kShop, quint8(OperatorCommand::Arm)});
    EXPECT_TRUE(ui.WasTold("Команда не отправлена"));
}

TEST_F(CommandsTest, AClientAcknowledgesWithItsOwnRightEvenWithoutTheServersLink)
{
    Receive(kShop, kMessZoneAlarm, 1);
    ProcessingStation client(*this, 2);
    client.outputs.reachesServer = false;
    client.state.m_settings.m_OwnWsRecord.rights.canQuit = false;
    EXPECT_FALSE(AcknowledgeRow(client.processor, StoredRows().back()));
    client.state.m_settings.m_OwnWsRecord.rights = {.canQuit = true};
    EXPECT_TRUE(AcknowledgeRow(client.processor, StoredRows().back()));
    EXPECT_FALSE(AcknowledgeRow(client.processor, StoredRows().back()));
    EXPECT_EQ(client.ui.NoticeTexts(), QStringList{"у станции нет прав на эту операцию"});
}

} // namespace
