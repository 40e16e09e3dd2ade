#include "station/core/rights/password_hash.h"
#include "station/database/database_server.h"
#include "station/database/firebird/firebird_folder.h"
#include "tests/support/system/virtual_display.h"
#include "tests/system/client_workstation.h"
#include "tests/system/station_program.h"

#include <QTcpSocket>

#include <csignal>
#include <thread>

namespace {

class Endings : public StationProgram {
protected:
    static constexpr int kAlarms = 200;

    void ReportAlarms()
    {
        for (int zone = 1; zone <= kAlarms; ++zone)
            ASSERT_TRUE(ReportAlarm(zone));
    }

    /// Both programs run, and an alarm has travelled from one to the other.
    void AwaitLink()
    {
        ASSERT_TRUE(ReportAlarm(kAlarms + 1));
        ASSERT_TRUE(AwaitWaitingAlarms(1));
    }

    /// The stop of so young a database server takes a while, and the station's event loop runs meanwhile.
    void StartStationWithDatabaseServer()
    {
        ClientWorkstation::Admit(m_db, {2});
        StartStation();
        ASSERT_TRUE(WaitFor([&] {
            QTcpSocket socket;
            socket.connectToHost("127.0.0.1", m_settings.m_databasePort);
            return socket.waitForConnected();
        }));
    }

    ~Endings() override
    {
        m_station.reset();
        StopFirebirdServer();
    }
};

TEST_F(Endings, TheReceiverDeliversWhatItAcknowledgedWhenItsDisplayEnds)
{
    RegisterShop();
    StartStation();
    VirtualDisplay display;
    StartReceiver();
    ASSERT_NO_FATAL_FAILURE(AwaitLink());
    ASSERT_NO_FATAL_FAILURE(ReportAlarms());
    display.End();
    EXPECT_EQ(m_receiver->AwaitExit(), 0);
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_EQ(WaitingAlarms().size(), kAlarms + 1u);
}

TEST_F(Endings, TheStationJournalsWhatItHoldsWhenItsDisplayEnds)
{
    RegisterShop();
    StartReceiver();
    {
        VirtualDisplay display;
        ASSERT_NO_FATAL_FAILURE(StartStationWithDatabaseServer());
        ASSERT_NO_FATAL_FAILURE(AwaitLink());
        ASSERT_NO_FATAL_FAILURE(ReportAlarms());
    }
    EXPECT_EQ(m_station->AwaitExit(), 0);
    EXPECT_EQ(CountLogged(kSysWorkstationStopped), 2);

    // The receiver has kept the rest.
    StartStation();
    EXPECT_TRUE(AwaitWaitingAlarms(kAlarms + 1));
}

TEST_F(Endings, ALogoutThatReachesTheStationFirstLosesNothing)
{
    RegisterShop();
    StartStation();
    StartReceiver();
    ASSERT_NO_FATAL_FAILURE(AwaitLink());
    m_station->SendSignal(SIGHUP);
    std::this_thread::sleep_for(200ms);
    ASSERT_TRUE(ReportAlarm(1));
    m_receiver->SendSignal(SIGHUP);
    EXPECT_EQ(m_receiver->AwaitExit(), 0);
    EXPECT_EQ(m_station->AwaitExit(), 0);
    EXPECT_EQ(WaitingAlarms().size(), 2u);
}

TEST_F(Endings, TheStationLeavesItsLoginDialogWhenItsDisplayEnds)
{
    RegisterShop();
    m_db.Execute("update OPERS set PASSWORD_HASH=?", {HashPassword("1")});
    VirtualDisplay display;
    m_station.emplace("Zorvan3+");
    ASSERT_TRUE(
        WaitFor([&] { return m_db.QueryInt("select count(*) from MON$ATTACHMENTS where MON$SYSTEM_FLAG=0") > 1; }));
    RunEventsFor(1s);
    display.End();
    EXPECT_EQ(m_station->AwaitExit(), 0);
}

TEST_F(Endings, NoFurtherSignalCutsTheStationsStopShort)
{
    RegisterShop();
    ASSERT_NO_FATAL_FAILURE(StartStationWithDatabaseServer());
    RunningProgram& station = *m_station;

    const std::array kSignals{SIGHUP, SIGTERM, SIGINT};
    std::size_t sent = 0;
    EXPECT_TRUE(WaitFor(
        [&] {
            station.SendSignal(kSignals[sent++ % kSignals.size()]);
            return !station.IsRunning();
        },
        60s));
    EXPECT_EQ(station.AwaitExit(), 0);
    EXPECT_EQ(CountLogged(kSysWorkstationStopped), 2);
    EXPECT_TRUE(platform::FindProcessesByFolder("FIREBIRD", ServerRoot()).empty());
}

} // namespace
