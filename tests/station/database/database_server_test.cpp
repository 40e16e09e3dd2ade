#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/connect.h"
#include "station/database/database_server.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/firebird/tools.h"
#include "tests/support/free_port.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QDir>
#include <QScopeGuard>
#include <QTcpServer>
#include <QTcpSocket>

#include <sys/resource.h>

#include <csignal>
#include <list>

namespace {

class DatabaseServerTest : public DatabaseTest {
protected:
    DatabaseServerTest()
    {
        state.m_settings.m_databasePort = FreePort();
        state.m_workstations.GetOrInsert(2)->enabledToConnect = true;
        client.m_settings = state.m_settings;
    }

    bool Connect(const QString& path = s_DBLocation::Default().path)
    {
        return static_cast<bool>(ConnectClientDatabase(client, "127.0.0.1", path));
    }

    bool ComesUp()
    {
        return WaitFor([this] { return server.IsRunning() && Connect(); });
    }

    static int ServerProcessId() { return int(platform::FindProcessesByFolder("FIREBIRD", ServerRoot()).at(0)); }

    bool IsPortFree() { return QTcpServer().listen(QHostAddress::Any, state.m_settings.m_databasePort); }

    /// Out of files, the server closes its port.
    void TakeItsPortAway()
    {
        const rlimit fewFiles{12, 12};
        EXPECT_EQ(::prlimit(ServerProcessId(), RLIMIT_NOFILE, &fewFiles, nullptr), 0);
        std::list<QTcpSocket> strangers;
        EXPECT_TRUE(WaitFor([&] {
            strangers.emplace_back().connectToHost("127.0.0.1", state.m_settings.m_databasePort);
            return IsPortFree();
        }));
    }

    TestClock clock{TestClock::Mode::Running};
    ScriptedOperator ui;
    DatabaseServer server{ui};
    StationState client;
};

TEST_F(DatabaseServerTest, AClientSharesTheDatabaseOnlyWithTheAccountOfTheSettings)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    db.Execute("insert into OBJECTS (NOMER, RAZDEL, NAME) values (1,1,'Склад')");
    client.m_db.Execute("update OBJECTS set NAME = NAME || ?", {" №2"});
    EXPECT_EQ(db.QueryRow("select NAME from OBJECTS")->Text(0), "Склад №2");
    EXPECT_FALSE(Connect(CopyTestDatabase(platform::InstallationPath("elsewhere.fdb"))));
    client.m_settings.m_databasePassword = "wrong";
    EXPECT_FALSE(Connect());

    const s_ProgramSettings earlier = state.m_settings;
    state.m_settings.m_databaseUser = "pult";
    state.m_settings.m_databasePassword = "па'роль; %1";
    client.m_settings = state.m_settings;
    server.Follow(state);
    ASSERT_TRUE(ComesUp()) << ui.NoticeTexts().join('\n').toStdString();
    EXPECT_EQ(client.m_db.Execute("delete from OBJECTS"), 1);
    client.m_settings = earlier;
    EXPECT_FALSE(Connect());

    state.m_workstations.Find(2)->enabledToConnect = false;
    server.Follow(state);
    EXPECT_TRUE(WaitFor([&] { return !server.IsRunning(); }));
    EXPECT_TRUE(IsPortFree());
    EXPECT_TRUE(ui.Notices().empty());
}

TEST_F(DatabaseServerTest, FoldersThatWereMovedBehindLinksAreServed)
{
    db.Close();
    ASSERT_TRUE(platform::MakeFolders(platform::InstallationPath("FB")));
    for (const QString& folder : {platform::InstallationPath("BASE"), platform::InstallationPath("FB")}) {
        const QString moved = folder + " на другом диске";
        ASSERT_TRUE(QDir().rename(folder, moved) && QFile::link(moved, folder));
    }
    server.Follow(state);
    EXPECT_TRUE(ComesUp());
}

TEST_F(DatabaseServerTest, ATakenPortIsReportedOnceAndTriedAgain)
{
    QTcpServer squatter;
    ASSERT_TRUE(squatter.listen(QHostAddress::Any, state.m_settings.m_databasePort));
    server.Follow(state);
    ASSERT_TRUE(WaitFor([&] { return ui.WasTold(QString::number(squatter.serverPort())); }));
    clock.AdvanceInSteps(10s, 1s);
    squatter.close();
    clock.Advance(3s);
    EXPECT_TRUE(ComesUp());
    EXPECT_EQ(ui.Notices().size(), 1u);
}

TEST_F(DatabaseServerTest, AKilledServerIsRestartedAndTheClientReconnects)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    ::kill(ServerProcessId(), SIGKILL);
    ASSERT_TRUE(WaitFor([&] { return !ui.Notices().empty(); }));
    EXPECT_THROW(client.m_db.Query("select * from OPERS"), DatabaseError);
    EXPECT_THROW(client.m_db.Reopen(), DatabaseError);
    EXPECT_TRUE(client.m_db.IsLost());
    db.Execute("insert into OBJECTS (NOMER, RAZDEL) values (1,1)");

    clock.Advance(3s);
    ASSERT_TRUE(WaitFor([&] { return static_cast<bool>(TryDatabase([&] { client.m_db.Reopen(); })); }));
    EXPECT_EQ(client.m_db.QueryInt("select count(*) from OBJECTS"), 1);
}

TEST_F(DatabaseServerTest, AServerThatHasLostItsPortIsStartedAgain)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    client.m_db.Close();
    clock.AdvanceInSteps(10s, 1s);
    const int id = ServerProcessId();
    TakeItsPortAway();

    clock.AdvanceInSteps(14s, 1s);
    EXPECT_TRUE(WaitFor([this] { return Connect(); }));
    EXPECT_NE(ServerProcessId(), id);
    EXPECT_TRUE(ui.WasTold("перестал принимать подключения"));
}

TEST_F(DatabaseServerTest, AServerThatLosesItsPortSoonAfterItsStartIsStartedAgain)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    client.m_db.Close();
    const int id = ServerProcessId();
    TakeItsPortAway();

    clock.AdvanceInSteps(14s, 1s);
    EXPECT_TRUE(WaitFor([this] { return Connect(); }));
    EXPECT_NE(ServerProcessId(), id);
}

TEST_F(DatabaseServerTest, WhoeverHasThePasswordWritesNoFileButDatabases)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    client.m_db.Close();
    const auto backUpTo = [&](const QString& target) {
        QProcess tool;
        tool.start("fbsvcmgr", {QString("127.0.0.1/%1:service_mgr").arg(state.m_settings.m_databasePort), "user",
                                state.m_settings.m_databaseUser, "password", state.m_settings.m_databasePassword,
                                "action_backup", "dbname", db.Location().path, "bkp_file", target});
        EXPECT_TRUE(tool.waitForFinished());
        return QFile::exists(target);
    };
    EXPECT_TRUE(backUpTo(platform::InstallationPath("BASE/copy.fbk")));
    EXPECT_FALSE(backUpTo(platform::InstallationPath("anything")));
    EXPECT_FALSE(backUpTo(platform::InstallationPath("FB/server/intl/anything")));
}

TEST_F(DatabaseServerTest, AClientDoesNotHangOnAServerThatWentSilent)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    Database& db = client.m_db;
    const auto reads = [&] { return static_cast<bool>(TryDatabase([&] { db.Query("select * from OPERS"); })); };
    const auto freeze = [&] {
        ::kill(ServerProcessId(), SIGSTOP);
        QFile status(QString("/proc/%1/status").arg(ServerProcessId()));
        EXPECT_TRUE(status.open(QFile::ReadOnly | QFile::Unbuffered));
        EXPECT_TRUE(WaitFor([&] { return status.reset() && status.readAll().contains("(stopped)"); }));
        EXPECT_TRUE(WaitFor([&] { return !db.IsAnswering(); }));
        return qScopeGuard([this] { ::kill(ServerProcessId(), SIGCONT); });
    };

    // Without a time limit, a call that did reach the frozen server would never return.
    db.SetStatementTimeout(Database::kNoTimeout);
    {
        const auto frozen = freeze();
        EXPECT_FALSE(reads());
        EXPECT_FALSE(db.IsLost());
    }
    ASSERT_TRUE(WaitFor(reads)) << "A short silence does not cost the connection";
    {
        const auto frozen = freeze();
        db.Close();
    }
    db.Reopen();
    db.SetStatementTimeout(100ms);
    const auto frozen = freeze();
    EXPECT_TRUE(WaitFor([&] { return !reads() && db.IsLost(); }));
}

TEST_F(DatabaseServerTest, AStartEndsWhatAnEarlierRunHasLeftAndNothingElse)
{
    server.Follow(state);
    ASSERT_TRUE(ComesUp());
    QProcess tool;
    QProcess ofAnotherInstallation;
    for (const auto& [process, root] :
         {std::pair(&tool, ToolsRoot()), {&ofAnotherInstallation, "/elsewhere" + ServerRoot()}}) {
        process->setEnvironment({"FIREBIRD=" + root});
        process->start("cat", QStringList());
        ASSERT_TRUE(process->waitForStarted());
    }

    StationState next;
    EXPECT_TRUE(ConnectServerDatabase(next, ui));
    EXPECT_TRUE(WaitFor([&] { return !server.IsRunning() && tool.state() == QProcess::NotRunning; }));
    EXPECT_EQ(ofAnotherInstallation.state(), QProcess::Running);
    ofAnotherInstallation.close();
}

TEST_F(DatabaseServerTest, AnEngineOfTheStationOpensNoOtherDatabase)
{
    const QString elsewhere = CopyTestDatabase(platform::InstallationPath("elsewhere.fdb"));
    const QString root = platform::InstallationPath("restricted");
    ASSERT_TRUE(BuildFirebirdRoot(root, RestrictDatabaseAccess()));
    const auto opens = [&](const QString& path) {
        return static_cast<bool>(RunProgramAndWait({"isql-fb", {"-bail", path}, "select * from OPERS;", root}));
    };
    EXPECT_TRUE(opens(db.Location().path));
    EXPECT_FALSE(opens(elsewhere));
}

} // namespace
