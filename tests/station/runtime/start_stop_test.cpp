#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/objects/object_edit_request.h"
#include "station/runtime/operations.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/supervisor.h"
#include "tests/station/runtime/runtime_test.h"
#include "tests/support/station/test_database.h"

#include <QElapsedTimer>
#include <QFile>
#include <QHostAddress>
#include <QTcpServer>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using StartAndStop = RuntimeTest;

bool IsFree(quint16 port)
{
    return QTcpServer().listen(QHostAddress::Any, port);
}

} // namespace

TEST_F(StartAndStop, TheFirstStartCreatesTheDatabaseAndTheNextOffersTheLastOperator)
{
    ASSERT_TRUE(QFile::remove(s_DBLocation::Default().path));
    EXPECT_EQ(runtime.Title(), "Zorvan3+ - Watcher - отключено");
    Start();

    EXPECT_THAT(ui.questions, IsEmpty());
    EXPECT_THAT(ui.NoticeTexts(), IsEmpty());
    EXPECT_EQ(runtime.Title(), "Zorvan3+ - Watcher - Сервер");
    EXPECT_TRUE(state.IsDataReady());
    EXPECT_EQ(settings.m_dwdLogAutoSaveValue, 499950u);
    EXPECT_EQ(journal.Rows().Count(), 2);
    EXPECT_FALSE(console.logins.at(0).Preselected());

    runtime.StopWork();
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(journal.Rows().Count(), 0);
    EXPECT_THAT(LoggedCodes(), ElementsAre(509, 521, 522, 510));

    runtime.StartWork();
    EXPECT_EQ(console.logins.at(1).Preselected(), kLastOperatorNumber);
    EXPECT_EQ(journal.Rows().Count(), 6);
}

TEST_F(StartAndStop, WithoutTheKeyFileTheOperatorIsToldAndNoSealedTextIsUsedAsASecret)
{
    const auto startWithoutKey = [&] {
        ASSERT_TRUE(settings.SaveLoadJson(true));
        QFile::remove(platform::InstallationPath("secret.key"));
        runtime.StartWork();
    };
    startWithoutKey();
    EXPECT_TRUE(state.IsDataReady());
    EXPECT_TRUE(ui.WasTold("secret.key: нет файла") && ui.WasTold("НЕ ПРИНИМАЮТСЯ"));
    Pass(2s);
    EXPECT_TRUE(IsFree(settings.m_25server_TCP_port));
    db.Execute("update OPERS set NAME = '', OPERID = 1");
    runtime.StopWork();

    // Nobody would know the password of an emergency chief, and his presence would keep a usable one from being added.
    startWithoutKey();
    EXPECT_EQ(db.QueryInt("select count(*) from OPERS"), 1);
    runtime.StopWork();

    // Nobody could log in to a new database.
    ASSERT_TRUE(QFile::remove(s_DBLocation::Default().path));
    startWithoutKey();
    EXPECT_TRUE(console.connectFailures.at(0).contains("secret.key"));
    EXPECT_FALSE(QFile::exists(s_DBLocation::Default().path));
    runtime.StopWork();

    settings.SetWorkStation(2);
    startWithoutKey();
    EXPECT_TRUE(ui.questions.at(0).text.contains("secret.key"));
    EXPECT_EQ(console.exitRequests, 1);
}

TEST_F(StartAndStop, WithDamagedSettingsTheOperatorIsToldAndNobodyIsLetIn)
{
    ASSERT_TRUE(settings.SaveLoadJson(true));
    const QString common = platform::InstallationPath(kCommonSettingsFile);
    const QString network = platform::InstallationPath(kNetworkSettingsFile);
    const QByteArray good = *platform::ReadFile(common);
    ASSERT_TRUE(platform::ReplaceFile(common, "{,"));
    runtime.StartWork();
    Pass(2s);
    EXPECT_TRUE(state.IsDataReady());
    EXPECT_TRUE(ui.WasTold(common) && ui.WasTold("ОТ ПРИЁМНИКА НЕ ПРИНИМАЮТСЯ") &&
                ui.WasTold("ОТ ПУЛЬТА НЕ ПРИНИМАЮТСЯ"));
    EXPECT_TRUE(IsFree(settings.m_25server_TCP_port));
    EXPECT_TRUE(IsFree(settings.m_netServerPort.toUShort()));
    runtime.StopWork();
    EXPECT_EQ(*platform::ReadFile(common), "{,");

    // A client cannot know its server. Where nothing tells that the workstation is one, the operator is asked.
    ASSERT_TRUE(platform::ReplaceFile(common, good));
    ASSERT_TRUE(platform::ReplaceFile(network, R"({"m_byWorkStation":2,,)"));
    runtime.StartWork();
    EXPECT_EQ(console.exitRequests, 1);
    ASSERT_TRUE(platform::ReplaceFile(network, ""));
    ui.WillAnswer(Answer::No);
    runtime.StartWork();
    EXPECT_EQ(console.exitRequests, 2);
    ui.WillAnswer(Answer::Yes);
    runtime.StartWork();
    EXPECT_TRUE(state.IsServer() && state.IsDataReady());
}

TEST_F(StartAndStop, ARowThatAnotherProgramHasLockedDoesNotKeepTheStationFromStarting)
{
    Start();
    runtime.StopWork();
    Database other;
    other.Open(s_DBLocation::Default());
    const Transaction lock(other);
    other.Execute("update COLORS set COLOR_CODE = COLOR_CODE");

    runtime.StartWork();
    EXPECT_TRUE(state.IsDataReady());
}

TEST_F(StartAndStop, AlarmsAreTakenUnderTheExitQuestionAndCloseJournalsTheLastAndFreesEverything)
{
    StartWithShop();
    FakeReceiver receiver(settings.m_25server_TCP_port);
    ui.whileAsking = [&] {
        receiver.Send(TestAlarm(kShop));
        EXPECT_TRUE(RunUntil([&] { return CountLogged(kMessZoneAlarm) == 1; }));
    };
    ui.WillAnswer(Answer::Yes);
    ASSERT_TRUE(runtime.ConfirmExit());
    receiver.Send(TestAlarm(kShop));
    ASSERT_TRUE(WaitFor([&] { return !runtime.Receiver()->Queues().messages.IsEmpty(); }));

    QElapsedTimer took;
    took.start();
    runtime.Close();
    EXPECT_LT(took.elapsed(), 15000) << "the link gives a peer that keeps talking thirty seconds";

    QObject::connect(&runtime.Supervision(), &Supervisor::IndicatorsRefreshed, [] { ADD_FAILURE(); });
    runtime.StartWork();
    Pass(70s);
    EXPECT_THAT(LoggedCodes(), ElementsAre(509, 521, 80, 80, 522, 510));
    EXPECT_TRUE(IsFree(settings.m_25server_TCP_port));
    EXPECT_TRUE(IsFree(settings.m_cabinetPort.toUShort()));
    EXPECT_TRUE(IsFree(settings.m_messageServicePort));
    EXPECT_TRUE(QFile::exists(s_objects_table::StatisticsPath()));
}

TEST_F(StartAndStop, LampsAndUnacknowledgedRowsReturnAfterARestart)
{
    StartWithShop();
    Alarm(kShop, kMessArmed);
    Alarm(kShop, kMessZoneAlarm, 3);
    const LampCode lamp = data.LampCodeOf(kShop);
    runtime.StopWork();
    ASSERT_NE(data.LampCodeOf(kShop), lamp);

    runtime.StartWork();
    EXPECT_EQ(data.LampCodeOf(kShop), lamp);
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kShop));
}

TEST_F(StartAndStop, AMissedArmingIsReportedOnceHoweverOftenTheStationIsStarted)
{
    Start();
    AddObject(kShop, AlwaysArmedShop());
    Pass(90s);
    runtime.StopWork();
    data.m_NewlyViolatedSchedules.clear(); // As in a new process, which knows only what was saved.
    runtime.StartWork();
    Pass(40s);
    EXPECT_EQ(CountLogged(275), 1);

    CZV3ObjectsList afterAKill;
    ASSERT_TRUE(m_a_SnapShot_FrFile(afterAKill, 1, {}));
    EXPECT_TRUE(afterAKill.m_a_SnapShot[kShop].flags & s_LampSnapshotEntry::TimeTableAlarm);
}

TEST_F(StartAndStop, TheLampsOfAStationThatMovesInWaitForItsDatabase)
{
    StartWithShop();
    runtime.StopWork();
    const QString path = s_DBLocation::Default().path;
    ASSERT_TRUE(platform::RenameOver(path, path + ".backup"));
    CopyTestDatabase();
    const std::pair<const char*, QByteArray> files[] = {
        {"snap_shot.json", R"([{"n":12,"p":1,"f_IsZv":1}])"},
        {"snapshot.sso", QByteArray("\1\0\x64\x19\0", 5) + QByteArray(64000 * 26, '\1')},
    };
    const auto areUntouched = [&] {
        return std::ranges::all_of(files, [](const auto& file) {
            return *platform::ReadFile(platform::InstallationPath(file.first)) == file.second;
        });
    };
    for (const auto& [name, content] : files)
        ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath(name), content));
    runtime.StartWork();
    Pass(2min);
    runtime.StopWork();
    EXPECT_TRUE(areUntouched());

    ASSERT_TRUE(platform::RenameOver(path + ".backup", path));
    runtime.StartWork();
    EXPECT_TRUE(data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->m_bIsArmed);
    db.Execute("insert into MESS_LOG (MESSAGE_ID, NOMER, RAZDEL, F_18_ZORVANEDNOW) "
               "values (gen_id(NEW_MESS_ID, 1), 12, 1, 1)");
    runtime.StopWork();
    ASSERT_TRUE(QFile::remove(platform::InstallationPath("snapshot.sso")));
    ASSERT_TRUE(QFile::remove(platform::InstallationPath("snap_shot.json")));
    runtime.StartWork();
    EXPECT_TRUE(ui.WasTold("snap_shot.json"));
    EXPECT_TRUE(data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->m_bIsArmed) << "as the journal has it";
}

TEST_F(StartAndStop, ACancelledLoginLeavesOnlyTheLoader)
{
    console.chosenOperator.reset();
    StartWithShop();
    ASSERT_TRUE(runtime.IsLoaderOnly());
    EXPECT_EQ(runtime.Title(), "Zorvan3+ - Watcher - Сервер - ЖУРНАЛ НЕ ВЕДЁТСЯ");
    int loaderRows = 0;
    QObject::connect(&processor, &MessageProcessor::LoaderRow, [&] { ++loaderRows; });

    FakeReceiver receiver(settings.m_25server_TCP_port);
    receiver.Send(TestAlarm(kShop));
    EXPECT_TRUE(RunUntil([&] { return loaderRows == 1; }));
    runtime.Close();
    EXPECT_THAT(LoggedCodes(), IsEmpty());
}

TEST_F(StartAndStop, WithoutItsDatabaseTheStationTakesNoAlarmsUntilItIsMended)
{
    const QString path = s_DBLocation::Default().path;
    ASSERT_TRUE(QFile::rename(path, path + ".good"));
    ASSERT_TRUE(platform::ReplaceFile(path, "no database"));
    Start();
    Pass(70s);
    EXPECT_EQ(console.connectFailures.size(), 1);
    EXPECT_TRUE(runtime.IsLoaderOnly());
    EXPECT_THAT(console.logins, IsEmpty());
    EXPECT_TRUE(IsFree(settings.m_25server_TCP_port));

    runtime.StopWork();
    console.beforeConnectingAgain = [&] { EXPECT_TRUE(platform::RenameOver(path + ".good", path)); };
    runtime.StartWork();
    EXPECT_TRUE(state.IsDataReady());
}

TEST_F(StartAndStop, DataThatCannotBeLoadedAreReadAgainWhenTheOperatorAsksForIt)
{
    constexpr auto kSetColour = "update MESS_TYPES set USER_COLOR_INDX = ?";
    db.Open(s_DBLocation::Default());
    db.Execute("alter table MESS_TYPES alter USER_COLOR_INDX type bigint");
    db.Execute(kSetColour, {qint64{1} << 40});
    db.Close();
    ui.whileAsking = [&] { db.Execute(kSetColour, {0}); };
    ui.WillAnswer(Answer::Retry);
    Start();
    EXPECT_EQ(ui.questions.size(), 1u);
    EXPECT_TRUE(state.IsDataReady());
}

TEST_F(StartAndStop, ARefusedUpgradeEndsTheProgram)
{
    db.Open(s_DBLocation::Default());
    db.Execute("update SYS_PARAM set DB_VERSION=30009");
    db.Close();
    Start();

    EXPECT_TRUE(state.m_phase == Phase::Off);
    EXPECT_EQ(console.exitRequests, 1);
    EXPECT_EQ(ui.questions.at(0).text, "Обновление версии базы данных не удалось. Закройте программу.");
}

TEST_F(StartAndStop, ACloseDuringTheStartStopsTheWorkWhenTheStartReturns)
{
    QMetaObject::invokeMethod(
        &runtime, [&] { runtime.Close(); }, Qt::QueuedConnection);
    Start();
    EXPECT_TRUE(state.m_phase == Phase::Off);
    EXPECT_FALSE(db.IsOpen());
}

TEST_F(StartAndStop, TheRowLimitIsKeptInRangeAndStoredWithTheSettings)
{
    const platform::s_RegistryKey vars(kSettingsStoreVarsKey);
    vars.WriteDword("m_dwdRowsInWatcherGrid", 500);
    RunningStation next;
    EXPECT_EQ(next.state.m_settings.m_dwdRowsInWatcherGrid, 1000u);

    settings.SetLogLimit(20'000'000);
    ASSERT_TRUE(runtime.SaveSettings());
    EXPECT_EQ(vars.ReadDword("m_dwdRowsInWatcherGrid"), 10'000'000u);
}

TEST_F(StartAndStop, AJournalThatMovesInGetsRoomUnlessSomebodyHasChosenItsSize)
{
    const platform::s_RegistryKey vars(kSettingsStoreVarsKey);
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath(kCommonSettingsFile),
                                      R"({"m_dwdLogAutoSaveValue":1950, "m_dwdLogRemainderValue":300})"));
    runtime.StartWork();
    runtime.StopWork();
    EXPECT_EQ(settings.m_dwdRowsInWatcherGrid, 2000u);
    EXPECT_FALSE(vars.ReadDword("m_dwdRowsInWatcherGrid"));

    Database restored;
    restored.Open(s_DBLocation::Default());
    restored.Execute("execute block as declare n int = 0; begin while (n < 2500) do begin n = n + 1; "
                     "insert into MESS_LOG (MESSAGE_ID) values (gen_id(NEW_MESS_ID, 1)); end end");
    const auto countRows = [&] { return restored.QueryInt("select count(*) from MESS_LOG"); };
    runtime.StartWork();
    Pass(5s);
    EXPECT_GT(countRows(), 2500);
    EXPECT_GT(vars.ReadDword("m_dwdRowsInWatcherGrid").value_or(0), 5000u);
    EXPECT_TRUE(ui.WasTold("Журнал событий"));

    settings.SetLogLimit(1000);
    ASSERT_TRUE(runtime.SaveSettings());
    runtime.StopWork();
    runtime.StartWork();
    EXPECT_TRUE(RunUntil([&] { return countRows() < 1000; }));
}

TEST_F(StartAndStop, ShiftsTheConfiguratorAndObjectEditsAreJournaledUnderTheirOperators)
{
    StartWithShop();
    s_OperatorRecord& guard = data.m_a_Operators[7] = {.rights = J_quiting, .name = "Иванов", .number = 7};
    guard.SetPassword("пароль");
    console.chosenOperator = 7;
    EXPECT_FALSE(runtime.Shift().ChangeOperator());
    console.password = "пароль";
    EXPECT_TRUE(runtime.Shift().ChangeOperator());
    EXPECT_FALSE(runtime.Shift().LogInToConfigurator());

    console.chosenOperator = kLastOperatorNumber;
    console.password = "1";
    EXPECT_TRUE(runtime.Shift().LogInToConfigurator());
    s_ObjEditRequest edit(data.m_Objects, kShop, kShop, ObjectCardMode::Edit, state.m_configuratorOperator.rights);
    edit.m_Operation = ObjectEditOperation::Change;
    edit.m_Object.WORKSTATION = 5;
    data.m_a_ObjGroups.ObjGroups_ParseGroup(5, "-1|");
    EXPECT_TRUE(SaveObjectEdit(runtime.Context(), runtime.Pictures(), edit));
    EXPECT_TRUE(ui.WasTold("Группа 5 отключена: тревоги её объектов (1) нигде не видны."));

    std::vector<std::pair<int, int>> logged;
    for (const Row& row : db.Query("select MESS_TYPE, OPERID from MESS_LOG where MESS_TYPE > 512 order by MESSAGE_ID"))
        logged.emplace_back(row.Int(0), row.Int(1));
    EXPECT_EQ(logged, (decltype(logged){{521, 255}, {522, 255}, {521, 7}, {525, 255}, {530, 255}}));

    state.m_configuratorOperator.rights &= ~C_obj_edit;
    EXPECT_FALSE(SaveObjectEdit(runtime.Context(), runtime.Pictures(), edit));
    EXPECT_TRUE(ui.WasTold("У оператора нет прав"));

    settings.SetWorkStation(2);
    settings.m_OwnWsRecord.rights.canOpenConfigurator = false;
    EXPECT_FALSE(runtime.Shift().LogInToConfigurator());
    EXPECT_TRUE(ui.WasTold("Станция не имеет прав"));
    settings.SetWorkStation(1);
}

class LongLogin : public testing::Test, protected ScriptedConsole {
protected:
    std::optional<quint16> AskOperator(const OperatorLogin& login) override
    {
        clock.AdvanceInSteps(1h, 1min);
        return ScriptedConsole::AskOperator(login);
    }

    TestClock clock;
    RunningStation station{{}, nullptr, this};
};

TEST_F(LongLogin, LeavesTheObjectsTheirTimeToReport)
{
    station.Start();
    ObjectConfig shop;
    shop.ZONE_BEING_MASK = shop.ZONE_ENTER_MASK = 1;
    station.AddObject(kShop, shop, {.protectionOn = true});
    station.Alarm(kShop, kMessArmed);
    station.Alarm(kShop, kMessZoneAlarm, 1);

    station.runtime.StopWork();
    station.runtime.StartWork();
    clock.AdvanceInSteps(10s, 1s);
    EXPECT_EQ(station.CountLogged(kSysNoDisarmSignal) + station.CountLogged(kSysProtectionLost), 0);
    clock.AdvanceInSteps(25s, 1s);
    EXPECT_EQ(station.CountLogged(kSysNoDisarmSignal), 1);
}

TEST_F(LongLogin, IsAskedForWithTheSirenAfterARestart)
{
    const auto calls = [this] { return station.sounds.Commands().contains("play alarm.wav"); };
    station.Start();
    EXPECT_FALSE(calls()) << "a new station guards nothing yet";
    station.runtime.StopWork();
    station.runtime.StartWork();
    EXPECT_TRUE(WaitFor(calls));
}

TEST(LockedStation, GetsTheEmergencyChiefAtItsNextStart)
{
    TestClock clock;
    RunningStation station;
    station.Start();
    EXPECT_TRUE(station.ui.Notices().empty());
    station.db.Execute("update OPERS set NAME = '', OPERID = 1");
    station.runtime.StopWork();

    station.runtime.StartWork();
    EXPECT_EQ(station.state.m_curOperator.number, kLastOperatorNumber);
    EXPECT_TRUE(station.ui.WasTold("аварийный"));
}

TEST(BasicEdition, HasNoReceiverLinkAndNoCabinet)
{
    TestClock clock;
    RunningStation station({.edition = Edition::Basic});
    station.state.m_settings.m_IPRecieverDisappMessage = true;
    station.Start();
    clock.AdvanceInSteps(30s, 1s);
    RunEventsFor(100ms);

    EXPECT_EQ(station.runtime.Title(), "Zorvan3 - Watcher - Сервер");
    EXPECT_TRUE(IsFree(station.state.m_settings.m_25server_TCP_port));
    EXPECT_TRUE(IsFree(station.state.m_settings.m_cabinetPort.toUShort()));
    EXPECT_EQ(station.runtime.Supervision().CurrentIndicators().receiver, IndicatorState::NotSet);
    EXPECT_THAT(station.LoggedCodes(), ElementsAre(509, 521));
}
