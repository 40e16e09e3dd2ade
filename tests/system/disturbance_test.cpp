#include "platform/storage/files.h"
#include "station/core/records/send_status.h"
#include "station/objects/storage/send_ways_storage.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/runtime/recipients.h"
#include "tests/support/station/test_database.h"
#include "tests/support/station/validation_report.h"
#include "tests/support/system/alarm_stream.h"
#include "tests/support/system/link_proxy.h"
#include "tests/system/station_program.h"

#include <QRegularExpression>

namespace {

/// Numbered alarms go through both programs while something happens to them.
class Disturbance : public StationProgram {
protected:
    void RegisterObjects(const ObjectConfig& object = {})
    {
        OpenTestDatabase(m_db);
        m_db.Execute("update OPERS set PASSWORD_HASH=null, OPERPASSWORD=''");
        for (quint16 number = 1; number <= AlarmStream::kObjects; ++number)
            StoreTestObject(m_db, {number, 1}, object);
    }

    /// Returns once a first alarm has gone all the way.
    void StartBoth(quint16 stationPort = 0)
    {
        StartReceiver(stationPort);
        StartStation();
        ASSERT_TRUE(m_alarms.Send(1));
        ASSERT_TRUE(AwaitJournaled(1));
    }

    /// The alarms' numbers in the order of the journal.
    std::vector<int> Journaled()
    {
        std::vector<int> numbers;
        for (const Row& row : m_db.Query("select NOMER, DATAWORD from MESS_LOG where MESS_TYPE=80 order by MESSAGE_ID"))
            numbers.push_back(AlarmStream::NumberOf(row.Int(0), row.Int(1)));
        return numbers;
    }

    bool AwaitJournaled(qint64 count)
    {
        return WaitFor([&] { return CountLogged(kMessZoneAlarm) >= count; }, 90s);
    }

    bool AwaitMoreJournaled() { return AwaitJournaled(CountLogged(kMessZoneAlarm) + 200); }

    /// Sends a last alarm behind all others, waits for its row and stops the station.
    void Finish()
    {
        ASSERT_TRUE(m_alarms.Pause() && m_alarms.Send(1));
        const int last = m_alarms.Acknowledged() - 1;
        const SqlParams key = {1 + last % AlarmStream::kObjects, 1 + last / AlarmStream::kObjects};
        const QString sql = "select count(*) from MESS_LOG where MESS_TYPE=80 and NOMER=? and DATAWORD=?";
        EXPECT_TRUE(WaitFor([&] { return m_db.QueryInt(sql, key) > 0; }, 90s));
        EXPECT_EQ(m_station->Stop(), 0);
    }

    void ExpectOnceAndInOrder()
    {
        const std::vector<int> numbers = Journaled();
        const auto fault = std::ranges::adjacent_find(numbers, std::greater_equal());
        EXPECT_TRUE(fault == numbers.end()) << "after alarm " << *fault;
    }

    qint64 Missing() { return m_alarms.Acknowledged() - CountLogged(kMessZoneAlarm); }

    void FinishAndExpectNoLoss()
    {
        Finish();
        ExpectOnceAndInOrder();
        EXPECT_EQ(Missing(), 0);
        EXPECT_EQ(CountedInLog("station.log", "alarms lost on the way"), 0);
    }

    static QString LogText(const QString& name)
    {
        const auto text = platform::ReadFile(platform::InstallationPath("LOG/" + name));
        return text ? QString::fromUtf8(*text) : QString();
    }

    /// The sum over all lines "what: N".
    static qint64 CountedInLog(const QString& name, const QString& what)
    {
        qint64 sum = 0;
        for (auto lines = QRegularExpression(what + R"(: (\d+))").globalMatch(LogText(name)); lines.hasNext();)
            sum += lines.next().captured(1).toLongLong();
        return sum;
    }

    /// Firebird's own tool. It must have nothing to say.
    static void Gfix(const QStringList& options, const QString& path = s_DBLocation::Default().path)
    {
        QProcess gfix;
        gfix.setProcessChannelMode(QProcess::MergedChannels);
        gfix.start("gfix", options + QStringList{"-user", "SYSDBA", path});
        ASSERT_TRUE(WaitFor([&] { return gfix.state() == QProcess::NotRunning; }, 60s));
        EXPECT_NE(gfix.error(), QProcess::FailedToStart);
        EXPECT_EQ(WithoutValidationWarnings(gfix.readAll()), "");
        EXPECT_EQ(gfix.exitCode(), 0);
    }

    /// The mode of a database can only be changed while nobody uses it, so this works where the station does not look.
    static void BringOnline(const QString& mode)
    {
        const QString path = s_DBLocation::Default().path;
        const QString aside = path + ".aside";
        ASSERT_TRUE(platform::RenameOver(path, aside));
        Gfix({"-online"}, aside);
        Gfix({"-mode", mode}, aside);
        ASSERT_TRUE(platform::RenameOver(aside, path));
    }

    AlarmStream m_alarms{m_devicePort};
};

TEST_F(Disturbance, EitherProgramIsRestartedUnderAStreamAndNothingIsLost)
{
    RegisterObjects();
    StartBoth();
    m_alarms.Flow();
    ASSERT_TRUE(AwaitMoreJournaled());
    EXPECT_EQ(m_receiver->Stop(), 0);
    StartReceiver();
    ASSERT_TRUE(AwaitMoreJournaled());

    EXPECT_EQ(m_station->Stop(), 0);
    ASSERT_TRUE(m_alarms.Pause() && m_alarms.Send(1000));
    StartStation();
    FinishAndExpectNoLoss();
}

TEST_F(Disturbance, AStationThatStopsTakesWhatIsStillUnderWay)
{
    LinkProxy link(m_settings.m_25server_TCP_port);
    RegisterObjects();
    StartBoth(link.Port());

    link.Delay();
    ASSERT_TRUE(m_alarms.Send(3000));
    ASSERT_TRUE(WaitFor([&] { return link.BytesUnderWay() > 20000; }));
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_GT(CountLogged(kMessZoneAlarm), 1);

    StartStation();
    FinishAndExpectNoLoss();
}

TEST_F(Disturbance, WhatACutLinkLosesIsCountedInTheStationsLog)
{
    LinkProxy link(m_settings.m_25server_TCP_port);
    RegisterObjects();
    StartBoth(link.Port());

    link.Delay();
    ASSERT_TRUE(m_alarms.Send(200));
    ASSERT_TRUE(WaitFor([&] { return link.BytesUnderWay() > 20000; }));
    link.Cut();
    ASSERT_TRUE(WaitFor([&] { return LogText("receiver.log").contains("station link: closed"); }));

    Finish();
    ExpectOnceAndInOrder();
    EXPECT_GT(Missing(), 0);
    EXPECT_EQ(CountedInLog("station.log", "alarms lost on the way"), Missing());
}

TEST_F(Disturbance, WhatAReceiverWithoutAStationLosesIsCountedInItsLog)
{
    StartReceiver();
    // A packet that was repeated only because its answer was slow would be counted twice.
    m_alarms.SetPatience(5s);
    ASSERT_TRUE(m_alarms.Send(kDefaultMessageCount) && m_alarms.Send(300));
    EXPECT_EQ(m_receiver->Stop(), 0);
    EXPECT_EQ(CountedInLog("receiver.log", "dropped while neither the station nor a relay is connected"), 300);
    EXPECT_EQ(CountedInLog("receiver.log", "not delivered to the station"), kDefaultMessageCount);
}

TEST_F(Disturbance, AMailServerThatSaysNothingHoldsUpNeitherTheJournalNorTheStop)
{
    LoopbackSmtpServer smtp;
    smtp.scripted[""] = "";
    ObjectConfig object;
    s_SendWaysSetts ways;
    AddRecipient(object, 0, "owner@example.org", ways).m_mail_setts = smtp.Settings();
    RegisterObjects(object);
    ASSERT_TRUE(m_a_SendWays_SaveToBase(m_db, ways));
    StartBoth();
    ASSERT_TRUE(WaitFor([&] { return smtp.connections > 0; }));
    ASSERT_TRUE(m_alarms.Send(300));

    FinishAndExpectNoLoss();
    const std::vector<int> statuses = Column("select STATUS from SMSHTTPSERV");
    EXPECT_EQ(std::ssize(statuses), m_alarms.Acknowledged());
    EXPECT_THAT(statuses, testing::Each(testing::AnyOf(kSendWaiting, kSendNotDelivered)));
}

TEST_F(Disturbance, AlarmsWaitForADatabaseThatIsShutDownAndThenReadOnly)
{
    RegisterObjects();
    StartBoth();
    m_alarms.Flow();
    ASSERT_TRUE(AwaitMoreJournaled());

    m_db.Close();
    Gfix({"-shut", "full", "-force", "0"});
    ASSERT_TRUE(WaitFor([&] { return LogText("unwritten_messages.log").count('\n') >= 200; }));
    ASSERT_TRUE(m_alarms.Pause());
    BringOnline("read_only");
    ASSERT_TRUE(WaitFor([&] { return LogText("station.log").contains("read-only"); }));

    Gfix({"-shut", "full", "-force", "0"});
    BringOnline("read_write");
    m_db.Open(s_DBLocation::Default());
    FinishAndExpectNoLoss();
}

TEST_F(Disturbance, AfterBothProgramsAreKilledTheDatabaseIsSoundAndTheyStartWithoutHelp)
{
    RegisterObjects();
    StartBoth();
    m_alarms.Flow();
    ASSERT_TRUE(AwaitMoreJournaled());
    m_receiver->Kill();
    StartReceiver();
    ASSERT_TRUE(AwaitMoreJournaled());

    m_db.Close();
    m_station->Kill();
    ASSERT_TRUE(m_alarms.Pause());
    Gfix({"-validate", "-full"});
    m_db.Open(s_DBLocation::Default());
    StartStation();
    Finish();
    ExpectOnceAndInOrder();
}

} // namespace
