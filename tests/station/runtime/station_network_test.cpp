#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/rights/password_hash.h"
#include "station/core/settings/settings_documents.h"
#include "station/events/commands/lamp_commands.h"
#include "station/events/response_team.h"
#include "station/objects/storage/object_save.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/journal_saver.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/supervisor.h"
#include "tests/support/hurried_clock.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/wait_for.h"

#include <QFile>
#include <QRegularExpression>
#include <QTcpSocket>

#include <gmock/gmock.h>

namespace {

constexpr s_ObjAddr kObject{12, 1};

bool AcceptsConnections(quint16 port)
{
    QTcpSocket socket;
    socket.connectToHost("127.0.0.1", port);
    return socket.waitForConnected();
}

bool ShowsAlarm(RunningStation& station)
{
    return station.journal.Rows().HasUnquitedOfObject(kObject);
}

/// The server, with its Firebird server, and clients in one process. They share the installation folder.
class StationNetworkTest : public testing::Test {
protected:
    void StartServer(const ObjectConfig& object = {})
    {
        server.Start();
        ChangeList& changes = server.data.m_db_changes_list;
        server.db.Execute("delete from WS_RIGHTS");
        for (const int number : {2, 3}) {
            server.db.Execute(
                "insert into WS_RIGHTS (DELETED_MARK, LASTCHANGETIME_UTC, WS_CLIENT_NUM, CAN_QUIT, CAN_OPEN_PCONF, "
                "CAN_EDIT_BASE, CAN_REPORT, ISENABLETOCONNECT, LOGIN_FOR, PASSWORD_HASH) "
                "values (0, ?, ?, 1, 1, 1, 1, 1, 'post', ?)",
                {changes[WatchedTable::WorkstationRights].NextChangeTime(), number, HashPassword("secret")});
        }
        server.db.Execute("update OBJ_GROUPS set DEST_WS = '1|2|3|', LASTCHANGETIME_UTC = ?",
                          {changes[WatchedTable::ObjectGroups].NextChangeTime()});
        server.AddObject(kObject, object);
        ASSERT_TRUE(WaitFor([this] { return AcceptsConnections(server.state.m_settings.m_databasePort); }));
    }

    void Prepare(RunningStation& station, int number, const QString& password = "secret") const
    {
        s_ProgramSettings& settings = station.state.m_settings;
        settings.SetWorkStation(number);
        settings.SetNetAccount("post", password);
        settings.m_netClientAddress = "127.0.0.1";
        settings.m_netClientPort = server.state.m_settings.m_netServerPort;
        settings.m_databasePort = server.state.m_settings.m_databasePort;
    }

    void StartClient(RunningStation& station, int number = 2) const
    {
        Prepare(station, number);
        station.Start();
        ASSERT_TRUE(station.state.m_phase == Phase::Working);
    }

    /// The server will admit the client, but its database will not.
    void PrepareWithOldDatabasePassword()
    {
        StartServer();
        Prepare(client, 2);
        client.state.m_settings.m_databasePassword = "old";
        ASSERT_TRUE(client.runtime.SaveSettings());
    }

    TestClock clock{TestClock::Mode::Running};
    RunningStation server;
    RunningStation client;
};

} // namespace

TEST_F(StationNetworkTest, AnAlarmReachesEveryClientAndOneOfThemAcknowledgesIt)
{
    RunningStation other;
    StartServer();
    StartClient(client, 2);
    StartClient(other, 3);
    EXPECT_EQ(client.runtime.Title(), "Zorvan3+ - Watcher - Клиент");
    EXPECT_EQ(server.runtime.Network().ConnectionRows(ConnectionChoice::Authorised).size(), 2U);
    EXPECT_EQ(server.runtime.Supervision().CurrentIndicators().serverPort, server.state.m_settings.m_netServerPort);
    EXPECT_EQ(client.runtime.Supervision().CurrentIndicators().client, IndicatorState::Working);

    server.Alarm(kObject);
    for (RunningStation* station : {&client, &other}) {
        ASSERT_TRUE(WaitFor([&] { return ShowsAlarm(*station); }));
        EXPECT_TRUE(WaitFor([&] { return station->sounds.Commands().contains("play alarm.wav"); }));
        EXPECT_EQ(station->data.LampCodeOf(kObject), server.data.LampCodeOf(kObject));
    }
    EXPECT_EQ(server.CountLogged(kMessZoneAlarm), 1);

    client.processor.Acknowledge(client.journal.Rows().UnquitedOfObject(kObject).at(0));
    EXPECT_TRUE(WaitFor([&] { return !ShowsAlarm(server) && !ShowsAlarm(other); }));

    client.runtime.StopWork();
    EXPECT_EQ(client.runtime.Supervision().CurrentIndicators().client, IndicatorState::Fault);
    EXPECT_TRUE(WaitFor([&] { return server.CountLogged(kSysWorkstationStopped) == 1; }));
    EXPECT_EQ(server.db.QueryInt("select DATAWORD from MESS_LOG where MESS_TYPE = 510"), 2);
    EXPECT_EQ(server.CountLogged(kSysWorkstationStarted), 3);
    EXPECT_EQ(server.CountLogged(kOperShiftTaken), 3);
    EXPECT_EQ(server.CountLogged(kOperShiftHandedOver), 1);
}

TEST_F(StationNetworkTest, AClientThatCameWithoutItsPasswordAsksForItUntilTheServerTakesIt)
{
    StartServer();
    Prepare(client, 2);
    ASSERT_TRUE(client.state.m_settings.SaveLoadJson(true));
    const QString file = platform::InstallationPath(kNetworkSettingsFile);
    const QString text =
        QString::fromLatin1(*platform::ReadFile(file))
            .replace(QRegularExpression(R"("_Pass_" : "[^"]*")"), R"("_Pass_" : "AQAAANCMnd8BFdERjHoA")");
    ASSERT_TRUE(platform::ReplaceFile(file, text.toLatin1()));

    client.runtime.StartWork();
    EXPECT_EQ(client.console.exitRequests, 1);
    client.runtime.StopWork();

    client.console.workstationPasswords = {"secret"};
    client.runtime.StartWork();
    EXPECT_TRUE(client.state.m_phase == Phase::Working);
    client.runtime.StopWork();
    client.runtime.StartWork();
    EXPECT_TRUE(client.state.m_phase == Phase::Working);
}

TEST_F(StationNetworkTest, AClientComesBackWithoutADialogAfterTheServerRestarts)
{
    StartServer();
    StartClient(client);
    const quint16 onShift = client.state.m_curOperator.number;

    // The client waits for the server in an event loop of its own, so the server is started from a timer.
    QObject watcher;
    QObject::connect(&client.runtime, &StationRuntime::WorkStopping, &watcher,
                     [&] { QTimer::singleShot(200ms, &watcher, [this] { server.Start(); }); });
    bool restarted = false;
    QObject::connect(&client.runtime, &StationRuntime::WorkStarted, &watcher, [&] { restarted = true; });
    {
        // The server's stop runs the event loop too. A client that began to wait in there would keep it from ending.
        const QSignalBlocker notYet(client.runtime.Network());
        server.runtime.StopWork();
    }
    ASSERT_TRUE(WaitFor([&] { return restarted; }));

    EXPECT_EQ(client.state.m_curOperator.number, onShift);
    EXPECT_EQ(client.console.logins.size(), 1U);
    EXPECT_TRUE(client.ui.questions.empty());
    EXPECT_EQ(client.ui.NoticeTexts(), QStringList());
    server.Alarm(kObject);
    EXPECT_TRUE(WaitFor([&] { return ShowsAlarm(client); }));
}

TEST_F(StationNetworkTest, AClientThatIsGivenUpUnderTheExitQuestionEndsWhateverItsAnswer)
{
    StartServer();
    StartClient(client);
    client.ui.whileAsking = [this] {
        client.ui.whileAsking = {};
        client.ui.stopAtPercent = 0;
        server.runtime.Network().Server().Stop();
        clock.Advance(3s);
        EXPECT_TRUE(WaitFor([this] { return client.console.exitRequests == 1; }));
    };
    client.ui.WillAnswer(Answer::No);
    client.ui.WillAnswer(Answer::No);
    EXPECT_TRUE(client.runtime.ConfirmExit());
}

TEST_F(StationNetworkTest, AClientsRestartWaitsUntilAReloadHasEnded)
{
    StartServer();
    StartClient(client);
    server.runtime.Network().Server().Stop();
    ASSERT_TRUE(WaitFor([&] { return client.runtime.Network().NeedsRestart(); }));

    QObject watcher;
    QObject::connect(&client.runtime, &StationRuntime::WorkStopping, &watcher, [&] {
        if (!client.data.m_bReloadRunning)
            return;
        ADD_FAILURE() << "The restart waits for the reload, and the reload for the restart";
        client.runtime.Close();
    });
    bool restarted = false;
    QObject::connect(&client.runtime, &StationRuntime::WorkStarted, &watcher, [&] { restarted = true; });
    client.data.m_db_changes_list[WatchedTable::Objects].changed = true;
    emit client.runtime.Network().ServerLost();
    EXPECT_TRUE(client.runtime.Refresh().ReloadNow());
    EXPECT_FALSE(restarted);
    clock.Advance(3s);
    EXPECT_TRUE(WaitFor([&] { return restarted; }));
}

TEST_F(StationNetworkTest, AClientThatCannotOpenTheServersDatabaseAgainShowsWhyAndSoundsTheSiren)
{
    StartServer();
    StartClient(client);
    client.state.m_settings.m_databasePassword = "old";
    bool shown = false;
    QTimer look;
    look.callOnTimeout(&look, [&] {
        shown = shown || client.ui.progresses.back().captions.join(' ').contains("name and password");
        if (shown && client.sounds.Commands().contains("play alarm.wav"))
            client.runtime.Close();
        else if (shown)
            clock.Advance(30s);
    });
    look.start(50ms);
    server.runtime.Network().Server().Stop();
    EXPECT_TRUE(WaitFor([&] { return shown; }));
}

TEST_F(StationNetworkTest, UnderAnOpenCardAClientThatHasLostItsServerSoundsTheSirenToo)
{
    StartServer();
    StartClient(client);
    client.console.configuratorEditing = true;
    server.runtime.Network().Server().Stop();
    EXPECT_TRUE(WaitFor([&] {
        clock.Advance(10s);
        return client.sounds.Commands().contains("play alarm.wav");
    }));
    EXPECT_TRUE(client.ui.WasTold("должны быть закрыты")) << "nothing else on the screen tells why it sounds";
}

TEST_F(StationNetworkTest, AStartingClientTellsThatItHasNoDatabaseAndGoesOnTrying)
{
    PrepareWithOldDatabasePassword();
    QTimer look;
    look.callOnTimeout(&look, [&] {
        if (client.ui.WasTold("name and password"))
            client.state.m_settings.m_databasePassword = server.state.m_settings.m_databasePassword;
        else
            clock.Advance(1s);
    });
    look.start(50ms);
    client.runtime.StartWork();
    EXPECT_TRUE(client.state.m_phase == Phase::Working);
    EXPECT_TRUE(client.ui.questions.empty()) << "with nobody there to answer, the client would stay deaf";
}

TEST_F(StationNetworkTest, AStartingClientCanBeStoppedWhileItWaitsForTheDatabase)
{
    PrepareWithOldDatabasePassword();
    QTimer look;
    look.callOnTimeout(&look, [&] {
        if (client.ui.progresses.back().captions.join(' ').contains("name and password"))
            client.ui.stopAtPercent = 0;
        clock.Advance(1s);
    });
    look.start(50ms);
    client.ui.WillAnswer(Answer::No);
    client.runtime.StartWork();
    EXPECT_EQ(client.console.exitRequests, 1);
    EXPECT_EQ(client.ui.NoticeTexts(), QStringList()) << "it should not have gone on trying";
}

TEST_F(StationNetworkTest, AClientFollowsTheServersLampsJournalAndClock)
{
    StartServer();
    server.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->m_bIsArmed = true;
    StartClient(client);
    EXPECT_TRUE(WaitFor([&] { return client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->m_bIsArmed; }));

    server.Alarm(kObject);
    ASSERT_TRUE(WaitFor([&] { return ShowsAlarm(client); }));
    const CJournalElement alarm = server.journal.Rows().UnquitedOfObject(kObject).front();
    server.processor.Acknowledge(alarm);
    ASSERT_TRUE(server.runtime.Saver().SaveEventJournalToFile(0));
    EXPECT_TRUE(WaitFor([&] { return !client.journal.Rows().FindItemById(alarm.id); }));

    // In one process both clocks jump together, so the difference comes back to 0 once the server has told its time.
    const auto shown = [this] { return client.runtime.Supervision().CurrentIndicators().clockDifference; };
    server.runtime.Network().Server().SendToAll(e_netcmd_server_time,
                                                s_netmsg_ServerTimeToText(platform::LocalNow().addSecs(-600)));
    ASSERT_TRUE(WaitFor([&] { return shown() >= 600s; }));
    clock.SetWallTime(platform::UtcNow().addSecs(3600));
    EXPECT_TRUE(WaitFor([&] { return shown() == 0s; }));
}

TEST_F(StationNetworkTest, AClientKeepsTheRedLampsOfItsOwnGroupsAndTheServerTakesThemOverWhenItIsAway)
{
    StartServer();
    server.db.Execute("update OBJ_GROUPS set DEST_WS = '2|', LASTCHANGETIME_UTC = ?",
                      {server.data.m_db_changes_list[WatchedTable::ObjectGroups].NextChangeTime()});
    ASSERT_TRUE(server.runtime.Refresh().ReloadNow());
    StartClient(client);
    const auto isRed = [](RunningStation& station) {
        return station.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->Has(LampFlag::NotAcknowledged);
    };
    server.Alarm(kObject);
    server.journal.Refilter();
    ASSERT_TRUE(WaitFor([&] { return ShowsAlarm(client) && !isRed(server); }));
    // The server answers with its lamps.
    server.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->m_bIsArmed = true;
    clock.Advance(25s);
    ASSERT_TRUE(WaitFor([&] { return client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->m_bIsArmed; }));
    EXPECT_TRUE(isRed(client));
    EXPECT_FALSE(ShowsAlarm(server));

    const auto letMinutePass = [this] {
        for (int second = 0; second < 70; ++second) {
            clock.Advance(1s);
            RunEventsFor(20ms);
        }
    };
    RunningStation other;
    StartClient(other, 3);
    client.runtime.StopWork();
    letMinutePass();
    EXPECT_TRUE(WaitFor([&] { return ShowsAlarm(server) && isRed(server); }));
    const QString notice = "Сервер показывает группы объектов: 1. Их рабочие станции не на связи.";
    EXPECT_TRUE(server.ui.WasTold(notice));
    EXPECT_TRUE(WaitFor([&] { return other.ui.WasTold(notice); }));
    other.journal.SetGroupFilter(false);
    EXPECT_TRUE(ShowsAlarm(other));

    StartClient(client);
    EXPECT_TRUE(WaitFor([&] { return !ShowsAlarm(server); }));
    client.runtime.StopWork();
    other.runtime.StopWork();
    // Its operator has yet to log in.
    const auto progress = client.ui.StartProgress({});
    ASSERT_TRUE(client.runtime.Network().LogIn(0, *progress, [] { return false; }));
    letMinutePass();
    EXPECT_EQ(server.runtime.Network().ConnectionRows(ConnectionChoice::Authorised).size(), 1U);
    EXPECT_TRUE(ShowsAlarm(server));
    StartClient(other, 3);
    EXPECT_TRUE(WaitFor([&] { return other.ui.NoticeTexts().filter(notice).size() == 2; }));
    EXPECT_FALSE(client.ui.WasTold(notice));
}

TEST_F(StationNetworkTest, AClientThatIsGivenAGroupShowsWhichOfItsAlarmsWait)
{
    StartServer();
    const auto giveGroupTo = [this](const char* workstations) {
        server.db.Execute("update OBJ_GROUPS set DEST_WS = ?, LASTCHANGETIME_UTC = ?",
                          {workstations, server.data.m_db_changes_list[WatchedTable::ObjectGroups].NextChangeTime()});
        ASSERT_TRUE(server.runtime.Refresh().ReloadNow());
    };
    giveGroupTo("3|");
    StartClient(client);
    server.Alarm(kObject);
    ASSERT_TRUE(WaitFor([&] { return client.journal.Rows().WaitingRange().has_value(); }));
    giveGroupTo("2|");
    clock.Advance(11s);
    EXPECT_TRUE(WaitFor([&] { return ShowsAlarm(client); }));
    EXPECT_TRUE(WaitFor(
        [&] { return client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->Has(LampFlag::NotAcknowledged); }));
}

TEST_F(StationNetworkTest, AClientsCommandsAreCarriedOutByTheServer)
{
    ObjectConfig object;
    object.m_FeedBackProps.throughDriver = true;
    StartServer(object);
    StartClient(client);

    FakeReceiver receiver(server.state.m_settings.m_25server_TCP_port);
    receiver.SendStatus();
    ASSERT_TRUE(WaitFor([&] { return !server.runtime.Receiver()->Server().Presence().AliveTimer().IsExpired(); }));
    LinkFrameReader frames(kMaxFrameToReceiver);
    const auto gotCommand = [&] {
        frames.Append(receiver.Socket().readAll());
        const auto frame = frames.ExtractLinkFrame(kDefaultLinkKey);
        return frame && frame->header.typ == LinkPayload::DeviceCommand;
    };
    const FeedbackCommand command{kObject, FeedbackCommand::kWordCommand17};
    client.runtime.Feedback().CZorvanNView_SendPKPfeedback(command, {});
    EXPECT_TRUE(WaitFor(gotCommand));
    EXPECT_FALSE(client.ui.WasTold("Команда не отправлена"));
    clock.Advance(7s);
    client.runtime.Feedback().CZorvanNView_SendPKPfeedback(command, {});
    EXPECT_TRUE(WaitFor([&] { return client.ui.WasTold("Команда не отправлена"); }))
        << "the receiver has fallen silent";

    server.data.m_a_Gbrs[3] = {3, "Сокол", "+79007654321"};
    CallResponseTeam(client.processor, 4, kObject);
    CallResponseTeam(client.processor, 3, kObject);
    ASSERT_TRUE(WaitFor([&] { return server.CountLogged(kOperTeamCalled) > 0; }));
    EXPECT_EQ(server.db.QueryInt("select sum(GBR_NUM_ZN) from MESS_LOG"), 3) << "There is no team 4";
    EXPECT_TRUE(WaitFor([&] { return client.ui.WasTold("ГБР не вызвана"); }));
    EXPECT_TRUE(WaitFor(
        [&] { return client.ui.NoticeTexts().filter(QRegularExpression("^Группа не получит СМС")).size() == 1; }));
    EXPECT_EQ(server.db.QueryInt("select DATAWORD from MESS_LOG where MESS_TYPE=548"), 1);

    ASSERT_TRUE(client.runtime.Pictures().m_a_ObjPict_SetPicture(kObject, 0, "plan", true));
    ASSERT_TRUE(WaitFor([] { return m_a_ObjPict_ReadFile(kObject, 0).has_value(); }));
    EXPECT_TRUE(client.runtime.Network().DownloadPicture(kObject, 0));
    EXPECT_TRUE(client.runtime.Pictures().m_a_ObjPict_DeleteAll(kObject, true));
    EXPECT_FALSE(m_a_ObjPict_ReadFile(kObject, 0));
}

TEST_F(StationNetworkTest, TheServerJudgesMaintenanceByWhatItKnowsAndTheClientIsTold)
{
    StartServer();
    StartClient(client);
    const auto startMaintenance = [this] {
        client.processor.ProMes_MakeOperatorEvent(kOperMaintenanceOn, kObject, {.value = 60});
    };
    const auto isMaintained = [](RunningStation& station) {
        return station.data.m_Objects.m_a_ObjTimers_GetRawPtr(kObject)->reglament.IsEnabled();
    };

    bool& armed = server.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject)->m_bIsArmed;
    armed = true;
    startMaintenance();
    ASSERT_TRUE(WaitFor([&] { return client.ui.WasTold("объект под охраной"); }));
    EXPECT_FALSE(isMaintained(server));
    EXPECT_TRUE(WaitFor([&] { return !isMaintained(client); }));

    armed = false;
    startMaintenance();
    EXPECT_TRUE(WaitFor([&] { return isMaintained(server); }));
    EXPECT_EQ(server.CountLogged(kOperMaintenanceOn), 1);
}

TEST_F(StationNetworkTest, TheServerLoadsAClientsRenumberingBeforeItJournalsIt)
{
    constexpr s_ObjAddr kMoved{15, 1};
    StartServer();
    StartClient(client);
    server.Alarm(kObject, kMessArmed);

    s_ObjEditRequest request(client.data.m_Objects, kObject, kObject, ObjectCardMode::Edit, 0);
    request.m_Operation = ObjectEditOperation::Renumber;
    request.m_Addr = kMoved;
    client.state.m_bConfiguratorVisible = true;
    client.state.m_configuratorOperator = client.state.m_curOperator;
    client.processor.ApplyObjectEditThroughSluice(request, [&] {
        return *CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(client.data, client.state, client.ui,
                                                                    client.runtime.Pictures(), request);
    });
    server.Alarm(kObject);

    ASSERT_TRUE(WaitFor([&] { return server.CountLogged(kOperObjectChanged) > 0; }));
    EXPECT_EQ(server.db.QueryInt("select F_18_ZORVANEDNOW from MESS_LOG where MESS_TYPE=?", {int{kOperObjectChanged}}),
              1);
    EXPECT_EQ(server.db.QueryInt("select NOMER from MESS_LOG where QUIT_REASON=4"), kMoved.NOMER)
        << "The alarm that came in between";
}

TEST_F(StationNetworkTest, AClientLoadsEachEditOfTheServerWithoutWaitingForItsPoll)
{
    StartServer();
    StartClient(client);
    int reloads = 0;
    QObject watcher;
    QObject::connect(&client.runtime.Refresh(), &DataRefresh::Reloaded, &watcher, [&] { ++reloads; });
    // The tables stay as they are but for the server's indicators, so the poll has no more than one reason to reload.
    for (int edit = 1; edit <= 4; ++edit) {
        reloads = 0;
        server.processor.ProMes_MakeOperatorEvent(kOperObjectChanged, kObject);
        EXPECT_TRUE(WaitFor([&] { return reloads > 0; })) << edit;
    }
}

TEST_F(StationNetworkTest, AReloadThatKeepsFailingHoldsUpNoneOfAClientsEvents)
{
    StartServer();
    server.db.Execute("alter table MESS_TYPES alter USER_COLOR_INDX type bigint");
    StartClient(client);
    server.db.Execute("update MESS_TYPES set USER_COLOR_INDX = ?, LASTCHANGETIME_UTC = ?",
                      {qint64{1} << 40, server.data.m_db_changes_list[WatchedTable::MessageTypes].NextChangeTime()});
    constexpr int kEdits = 30;
    for (int edit = 0; edit < kEdits; ++edit)
        client.processor.ProMes_MakeOperatorEvent(kOperObjectChanged, kObject);
    client.processor.ProMes_MakeOperatorEvent(kOperPatrol, kObject);
    const auto sent = platform::MonotonicNow();
    EXPECT_TRUE(WaitFor([&] {
        clock.Advance(1s);
        return server.CountLogged(kOperPatrol) == 1;
    }));
    EXPECT_LT(platform::MonotonicNow() - sent, kEdits * 5s) << "Each edit has waited anew";
}

TEST_F(StationNetworkTest, RefusedCommandsSilenceNothingOnAClientThatHasJustLostItsRight)
{
    ObjectConfig config;
    config.ZONE_BEING_MASK = 0b111;
    config.ZONE_SHUTDOWN_MASK = 0b100;
    StartServer(config);
    StartClient(client);
    // As in the seconds before the client's next poll.
    server.state.m_workstations.Find(2)->rights.canEditBase = false;
    server.runtime.Network().ApplySettings();
    client.state.m_settings.m_bOnceObjectQuiting = true;
    CObjectCondition& object = *client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kObject);
    object.ma_AZM = 0b10;
    const s_ObjTimers& timers = *client.data.m_Objects.m_a_ObjTimers_GetRawPtr(kObject);
    const auto silenced = [&] {
        return std::tuple(object.ZONE_SHUTDOWN_MASK, object.Has(ObjectOption::CalmTampers), timers.AreAlarmsIgnored());
    };
    const auto before = silenced();

    const LampCommands commands(client.processor, kObject);
    commands.Raise(kOperZoneSwitchedOff, {.zone = 1});
    commands.Raise(kOperTamperIgnoringOn);
    commands.SetAlarmsIgnored(true);
    ASSERT_EQ(silenced(), std::tuple(0b101u, true, true));

    ASSERT_TRUE(WaitFor([&] { return client.ui.WasTold("Станция не имеет прав на управление объектами"); }));
    EXPECT_TRUE(WaitFor([&] { return silenced() == before; })) << testing::PrintToString(silenced());
    EXPECT_EQ(server.CountLogged(kOperZoneSwitchedOff), 0);
}

TEST_F(StationNetworkTest, ARefusedClientShowsTheReasonAndMayBecomeTheServer)
{
    StartServer();
    Prepare(client, 2, "wrong");
    client.ui.stopAtPercent = 41;
    client.ui.WillAnswer(Answer::Yes);
    client.ui.WillAnswer(Answer::No);
    client.ui.whileAsking = [this] { client.ui.stopAtPercent = 41; };
    client.console.becomesServer = true;
    {
        // Gently: the refusal has to arrive before the operator gives up, also under a sanitizer.
        const HurriedClock hurry(clock, 2ms);
        client.Start();
    }
    EXPECT_THAT(client.ui.progresses.front().captions,
                testing::Contains("отказ: неверный логин-пароль (попытка № 1, таймаут=5000 мс)"));
    ASSERT_EQ(client.ui.questions.size(), 2U);
    EXPECT_EQ(client.ui.questions[0].text, "Повторить попытку подключения?");
    EXPECT_TRUE(client.state.m_phase == Phase::Off);
    EXPECT_EQ(client.console.exitRequests, 1);
    EXPECT_TRUE(client.runtime.ConfirmExit()) << "a question could leave a client that never calls its server";

    client.runtime.Close();
    EXPECT_TRUE(RunningStation().state.IsServer());
}

TEST_F(StationNetworkTest, AClientThatWaitsForItsServerCanBeClosed)
{
    Prepare(client, 2);
    QTimer::singleShot(100ms, &client.runtime, [this] { client.runtime.Close(); });
    client.Start();
    EXPECT_EQ(client.runtime.Title(), "Zorvan3+ - Watcher - отключено");
    EXPECT_FALSE(client.runtime.Network().Client().IsRunning());
    EXPECT_TRUE(client.ui.questions.empty());
}
