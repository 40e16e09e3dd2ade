#include "station/console/lamps/object_menu.h"
#include "station/events/response_team.h"
#include "station/notify/sendways/user_ways.h"
#include "station/objects/record/item_list_rows.h"
#include "station/objects/reload/reload.h"
#include "tests/station/console/lamps/lamp_panel_fixture.h"

namespace {

class LampMenusTest : public LampPanelTest {
protected:
    /// The names of the commands that can be chosen.
    QStringList Available(MessageProcessor& station, s_ObjAddr address)
    {
        const ObjectMenu menu(&panel, station, address, false);
        QStringList names;
        for (const QAction* action : menu.findChildren<QAction*>()) {
            if (action->isEnabled() && !action->objectName().isEmpty())
                names << action->objectName();
        }
        return names;
    }

    /// Opens the panel's menu, chooses the item and works the dialog that it opens.
    void AdjustLayout(const std::function<void(QWidget&)>& work)
    {
        ModalScript script;
        script.Menu("Настройка вида окна объектов").Dialog(work);
        panel.LampsMenu_ShowPanelMenu();
    }
};

TEST_F(LampMenusTest, AViewOnlyOperatorAndAClientWithoutTheRightCanChangeNothing)
{
    state.m_settings.m_bOnceObjectQuiting = true;
    Object(kFirst).ma_AZM = 1;
    Object(kFirst).ma_BZM = 4;
    Object(kFirst).Set(LampFlag::MainsDown);
    Object(kFirst).m_FeedBackProps.throughDriver = true;
    ObjectMenu menu(&panel, processor, kFirst, false);
    menu.resize(menu.sizeHint());
    SaveScreenshot(menu, "lamps-object-menu");
    EXPECT_THAT(
        Available(processor, kFirst),
        testing::IsSupersetOf<QString>({"clearImeis", "ignoreAlarms", "maintenance1", "restoreFault3", "askState"}));

    ProcessingStation client(*this, 2);
    EXPECT_THAT(Available(client.processor, kFirst), testing::Contains("armed"));
    client.state.m_settings.m_OwnWsRecord.rights.canEditBase = false;
    EXPECT_EQ(Available(client.processor, kFirst), QStringList());
    EXPECT_EQ(Find<QAction>(ObjectMenu(&panel, client.processor, kFirst, false), "armed").toolTip(),
              "Станция не имеет прав на управление объектами");

    state.m_curOperator.rights = J_viewonly;
    EXPECT_EQ(Available(processor, kFirst), QStringList());
    state.m_curOperator.rights = J_220;
    EXPECT_THAT(Available(processor, kFirst), testing::Contains("mains"));
    EXPECT_THAT(Available(processor, kFirst),
                testing::Each(testing::Not(testing::AnyOf("clearBottomRows", "battery", "armed", "fire", "zone1"))));

    Object(kFirst).bObjectIsIgnored = true;
    EXPECT_EQ(Available(processor, kFirst), QStringList{"clearImeis"});
    state.m_curOperator.rights = J_quiting;
    EXPECT_EQ(Available(processor, kFirst), QStringList({"clearImeis", "clearBottomRows"}));
}

TEST_F(LampMenusTest, EachMarkIsSetAndThenClearedByTheSameItem)
{
    const std::tuple<const char*, int, int> cases[] = {
        {"объект поставлен на охрану", 517, 518},
        {"аккумулятор есть", 514, 515},
        {"220 есть", 512, 513},
        {"Внимание пожар", 519, 520},
        {"игнорирование нарушения ТЕМПЕРА", 540, 541},
        {"игнорирование разряда батареи РД и брелков", 542, 543},
        {"зона 16", 765, 764},
    };
    std::vector<int> expected;
    for (const auto& [item, first, second] : cases) {
        Choose(kFirst, item);
        Choose(kFirst, item);
        expected.insert(expected.end(), {first, second});
    }
    EXPECT_EQ(StoredCodes(), expected);
}

TEST_F(LampMenusTest, ASwitchedOffZoneReachesTheDatabaseAndTheLamp)
{
    Object(kFirst).Set(ObjectOption::DontShowOffedPeriodics, false);
    data.m_DevTypes.DevTypes_Put({.DEVICE_TYPE = 10});
    Choose(kFirst, "зона 16");
    EXPECT_EQ(db.QueryRow("select ZONE_SHUTDOWN_MASK from OBJECTS where NOMER=1", {})->Int64("ZONE_SHUTDOWN_MASK"),
              0x8000);
    EXPECT_TRUE(data.LampCodeOf(kFirst) & kLampNoTroubleMarked);
}

TEST_F(LampMenusTest, AlarmsAreIgnoredForTheSecondsOfTheSetting)
{
    state.m_settings.m_bOnceObjectQuiting = true;
    state.m_settings.SetItsTimeout(120);
    EXPECT_FALSE(Available(processor, kFirst).contains("ignoreAlarms"));
    Object(kFirst).ma_AZM = 1;

    Choose(kFirst, "игнорирование тревожных сообщений (ИТС)");
    const s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(kFirst);
    EXPECT_EQ(timers.ignoring.value().Period(), 120s);
    EXPECT_TRUE(data.LampCodeOf(kFirst) & kLampAlarmsIgnored);
    Choose(kFirst, "игнорирование тревожных сообщений (ИТС)");
    EXPECT_FALSE(timers.ignoring);
    EXPECT_EQ(StoredCodes(), (std::vector{528, 529}));
}

TEST_F(LampMenusTest, CommandsLookAtTheObjectAgainWhenTheyAreChosen)
{
    const ObjectMenu first(&panel, processor, kFirst, false);
    Click(first, "periodics");
    Object(kFirst).m_bIsArmed = true;
    Click(first, "maintenance3");

    const ObjectMenu second(&panel, processor, kSecond, false);
    data.m_Objects.m_a_ConditionsNP_deleteObjectAndLamp(kSecond, true);
    for (const char* command : {"fire", "clearImeis", "patrol", "highZones"})
        Click(second, command);
    EXPECT_EQ(StoredCodes(), std::vector<int>());

    Choose(kThird, "3 часа");
    EXPECT_EQ(data.m_Objects.m_a_ObjTimers_GetRawPtr(kThird)->reglament.Timer().Period(), 3h);
}

TEST_F(LampMenusTest, ACommandChosenWhileProcessingIsHeldIsRefusedAloudAndLeavesNoTrace)
{
    CObjectCondition& object = Object(kFirst);
    state.m_settings.m_bOnceObjectQuiting = true;
    object.ma_AZM = 1;
    state.m_settings.m_SMSforR5T.m_ON = object.SMSR5T_ON = object.SMSR5T_F_ON = true;
    object.SMSR5T_SENDWAY = QUuid::createUuid();
    const ObjectMenu menu(&panel, processor, kFirst, false);

    state.m_msgKindHold.SetAllOn();
    for (const char* command : {"ignoreAlarms", "fire", "patrol", "maintenance1", "clearBottomRows"})
        Click(menu, command);
    EXPECT_THAT(ui.NoticeTexts(), testing::AllOf(testing::SizeIs(5), testing::Each(ui.NoticeTexts().value(0))));
    EXPECT_TRUE(ui.WasTold("приостановлена"));
    EXPECT_FALSE(data.m_Objects.m_a_ObjTimers_GetRawPtr(kFirst)->AreAlarmsIgnored());
    EXPECT_TRUE(outputs.notifications.empty());
}

TEST_F(LampMenusTest, DragModeDoesNotPassToAnOperatorWithoutTheRight)
{
    {
        ModalScript script;
        script.Menu("Перетаскивание объектов");
        ClickSlot(kEmptySlot, Qt::RightButton);
    }
    state.m_curOperator.rights &= ~J_movesortLamps;
    ClickSlot(0);
    ClickSlot(kEmptySlot);
    EXPECT_EQ(Object(kFirst).LAMPOS, 0);
    EXPECT_TRUE(ui.WasTold("нет прав"));
}

TEST_F(LampMenusTest, FireAndDeviceCommandsLeaveTheStation)
{
    CObjectCondition& object = Object(kFirst);
    object.m_FeedBackProps.throughDriver = true;
    object.m_FeedBackProps.Set(kFbckOutletCommands, true);
    state.m_settings.m_SMSforR5T.m_ON = object.SMSR5T_ON = object.SMSR5T_F_ON = true;
    object.SMSR5T_SENDWAY = QUuid::createUuid();
    EXPECT_FALSE(Available(processor, kFirst).contains("armDevice"));

    Choose(kFirst, "Управление выходом (команда №8)");
    ASSERT_EQ(outputs.commands.size(), 1u);
    EXPECT_EQ(outputs.commands[0].command, 5);
    EXPECT_EQ(outputs.commands[0].value, 8);

    Choose(kFirst, "Внимание пожар");
    Choose(kFirst, "Внимание пожар");
    EXPECT_EQ(outputs.notifications.size(), 1u);
}

TEST_F(LampMenusTest, ImeisClearedOnAClientAreForgottenByTheServer)
{
    ObjItemsMap_Put4(Object(kFirst).m_CItemsList_IMEI_OF_OBJECT, {861234567890123, true});
    ObjImei_SaveToBase(db, kFirst, Object(kFirst).m_CItemsList_IMEI_OF_OBJECT);
    ASSERT_TRUE(PollAndReloadTables(data, state, ui));
    ASSERT_EQ(Object(kFirst).m_CItemsList_IMEI_OF_OBJECT.size(), 1u);

    ProcessingStation client(*this, 2);
    LampCommands(client.processor, kFirst).ClearImeis();
    ASSERT_TRUE(PollAndReloadTables(data, state, ui));
    EXPECT_TRUE(Object(kFirst).m_CItemsList_IMEI_OF_OBJECT.empty());
}

TEST_F(LampMenusTest, HighZonesChangeOnlyOnSave)
{
    const auto edit = [this](std::initializer_list<const char*> buttons) {
        ModalScript script;
        script.Menu("зоны с номером больше 16").Dialog([buttons](QWidget& dialog) {
            SaveScreenshot(dialog, "lamps-high-zones");
            for (const char* button : buttons)
                Click(dialog, button);
        });
        panel.LampsMenu_ShowObjectMenu(kFirst);
    };
    edit({"zone17", "zone96", "ok"});
    edit({"allOn", "cancel"});
    edit({"zone20", "current", "ok"});
    EXPECT_EQ(Object(kFirst).m_OffZones17to96, std::bitset<96>().set(16).set(95));
    edit({"zone17", "ok"});
    EXPECT_EQ(StoredCodes(), (std::vector{765, 764}));
}

TEST_F(LampMenusTest, AResponseTeamGetsTheCoordinatesFromTheServerOnly)
{
    data.m_a_Operators[kOperatorNumber] = state.m_curOperator;
    data.m_a_Gbrs = {{3, {3, "Альфа", "+79001234567"}}, {12, {12, "Бета", "+79007654321"}}};
    s_SendWaysSetts& ways = data.m_a_SendWays;
    const QUuid way = m_a_SendWays_AddUserWay(ways);
    ways.at(m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForGBR)).SetReferentGuid(way);
    Object(kFirst).CRD_LAT = 55.751244f;
    Object(kFirst).CRD_LON = 37.618423f;
    Object(kFirst).NAME = "Склад %1";
    {
        ModalScript script;
        script.Menu("Группа быстрого реагирования").Dialog([](QWidget& dialog) {
            SaveScreenshot(dialog, "lamps-response-teams");
            Click(dialog, "team12");
        });
        panel.LampsMenu_ShowObjectMenu(kFirst);
    }
    s_SendQueueItem sms{way, "<NavitelLoc>N55.75124°E37.61842°<N>Склад %1", "+79007654321", kFirst};
    EXPECT_EQ(outputs.notifications, std::vector{sms});
    ASSERT_EQ(StoredCodes(), std::vector{548});
    EXPECT_EQ(StoredRows()[0].teamNumber, 12);

    Object(kFirst).CRD_LAT = Object(kFirst).CRD_LON = 0;
    Object(kFirst).ADDRESS = "ул. Ленина, 5\r\nподъезд 2";
    CallResponseTeam(processor, 12, kFirst);
    sms.text = "ул. Ленина, 5\nподъезд 2, Склад %1";
    EXPECT_EQ(outputs.notifications.back(), sms);

    ProcessingStation client(*this, 2);
    CallResponseTeam(client.processor, 3, kFirst);
    EXPECT_TRUE(client.outputs.notifications.empty());
    EXPECT_EQ(client.outputs.copies[1].at(0).body.m_wValue8, 3);

    outputs.takesNotifications = false;
    TakeCopiesFrom(client);
    EXPECT_EQ(StoredRows().back().dataWord, 1) << "the row tells that no SMS has left";
    EXPECT_TRUE(ui.WasTold("Группа не получит СМС"));
    EXPECT_TRUE(outputs.clientNotices[2].value(0).startsWith("Группа не получит СМС"));
}

TEST_F(LampMenusTest, ThePanelMenuComesBackWithOnlyTheFilters)
{
    ModalScript script;
    script.Menu("Объекты с тревогой").Dialog([](QWidget& menu) {
        EXPECT_TRUE(Find<QAction>(menu, "filter6").isChecked());
        EXPECT_EQ(menu.findChild<QAction*>("sort"), nullptr);
    });
    ClickSlot(kEmptySlot, Qt::RightButton);
    EXPECT_EQ(panel.windowTitle(), "Объектов: 0 (фильтр - в тревоге)");
}

TEST_F(LampMenusTest, SortingNeedsTwoConfirmationsAndLetsMessagesInAgain)
{
    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(data, state, kFirst, 20));
    for (const Answer second : {Answer::No, Answer::Yes}) {
        ui.WillAnswer(Answer::Yes);
        ui.WillAnswer(second);
        Sluice_SortLampsByNumber(processor.Context());
        EXPECT_EQ(Object(kFirst).LAMPOS, second == Answer::Yes ? 0 : 20);
    }
    EXPECT_TRUE(Receive(kFirst, kMessZoneAlarm, 1));
}

TEST_F(LampMenusTest, AClientTakesTheServersArrangementAndAsksForItsStates)
{
    ProcessingStation client(*this, 2);
    CNewLampDialog clientPanel(client.processor);
    CObjectCondition& object = *client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kFirst);
    const auto choose = [&](const QString& item) {
        ModalScript script;
        script.Menu(item);
        clientPanel.LampsMenu_ShowPanelMenu();
    };

    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(data, state, kFirst, kEmptySlot));
    choose("Синхронизировать позиции ламп с сервером");
    EXPECT_EQ(object.LAMPOS, kEmptySlot);

    int requests = 0;
    QObject::connect(&clientPanel, &CNewLampDialog::LampStatesWanted, [&] { ++requests; });
    object.ma_AZM = 1;
    choose("Синхронизировать состояние лампочек с сервером");
    EXPECT_EQ(object.ma_AZM, 0u);
    EXPECT_EQ(requests, 1);
}

TEST_F(LampMenusTest, LayoutStepsShowAtOnceAndStayOnlyOnSave)
{
    AdjustLayout([this](QWidget& dialog) {
        SaveScreenshot(dialog, "lamps-layout");
        for (const char* button : {"smallLampMore", "bigLampMore", "zoneMore"})
            Click(dialog, button);
        EXPECT_EQ(panel.width(), 30 * 14 + 9);
        Click(dialog, "ok");
    });
    const s_LampLayout saved{
        .m_LDlampSlotSize = 14, .m_LDBigLampWidth = 37, .m_LDtopSpaceForLamps = 63, .m_LDZoneSlotMargin = 2};
    EXPECT_EQ(LoadLampLayout(), saved);

    AdjustLayout([this](QWidget& dialog) {
        Click(dialog, "defaults");
        Click(dialog, "bigLampLess");
        EXPECT_EQ(panel.Layout(), s_LampLayout{});
        Click(dialog, "cancel");
    });
    EXPECT_EQ(panel.Layout(), saved);
}

} // namespace
