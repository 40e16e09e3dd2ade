#include "common/command_frame.h"
#include "platform/storage/files.h"
#include "station/core/records/send_status.h"
#include "station/core/rights/password_hash.h"
#include "station/database/database_server.h"
#include "station/database/maintenance.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/line_code.h"
#include "station/notify/sendways/sms_providers.h"
#include "station/objects/storage/send_ways_storage.h"
#include "tests/support/devices/usb_panel_line.h"
#include "tests/support/events/panel_packets.h"
#include "tests/support/notify/http_server.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/runtime/recipients.h"
#include "tests/system/client_workstation.h"
#include "tests/system/station_program.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonValue>
#include <QScopeGuard>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST_F(StationProgram, MakesItsDatabaseJournalsItsStartAndStopAndRunsAlone)
{
    RunningProgram& station = StartStation();
    for (const char* edition : {"Zorvan3+", "Zorvan3"}) {
        RunningProgram second(edition);
        EXPECT_TRUE(WaitFor([&] { return second.Output().contains("Программа уже запущена"); })) << edition;
    }
    EXPECT_EQ(station.Stop(), 0);
    EXPECT_THAT(LoggedCodes(),
                ElementsAre(kSysWorkstationStarted, kOperShiftTaken, kOperShiftHandedOver, kSysWorkstationStopped));

    EXPECT_EQ(StartStation("Zorvan3").Stop(), 0);
    EXPECT_EQ(CountLogged(kSysWorkstationStopped), 2);
    EXPECT_EQ(RunningProgram("Zorvan3+", platform::InstallationFolder(), {"/stopFireBird"}).AwaitExit(), 0);
}

TEST_F(StationProgram, AnAlarmThatComesAgainAfterItsRestorationIsJournaledAgain)
{
    RegisterShop();
    StartReceiver();
    StartStation();
    const FakeDevice device{.adminpass = kDefaultAdminPassword};
    DeviceLine line(DeviceLine::Kind::Udp, m_devicePort);
    for (const quint8 code : {kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm, kMessZoneAlarm})
        ASSERT_TRUE(line.Report(device, PacketFormat::Encrypted, {ZoneEvent(kShop.NOMER, code, 5)}));
    ASSERT_TRUE(AwaitWaitingAlarms(2));
    EXPECT_EQ(m_receiver->Stop(), 0);
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_THAT(Column("select MESS_TYPE from MESS_LOG where NOMER=12 order by MESSAGE_ID"),
                ElementsAre(kMessZoneAlarm, kMessZoneRestored, kMessZoneAlarm));
}

TEST_F(StationProgram, AnAlarmTravelsFromItsPacketToTheJournalAndOutlivesAKill)
{
    RegisterShop();
    StartReceiver();
    StartStation();
    ASSERT_TRUE(ReportAlarm(5));
    ASSERT_TRUE(AwaitWaitingAlarms(1));

    // It may die with a lock that it shares with whoever has its database open.
    m_db.Close();
    m_station->Kill();
    m_db.Open(s_DBLocation::Default());
    // The receiver keeps what comes while it has no station.
    ASSERT_TRUE(WaitFor([&] { return m_receiver->Output().contains("station link: closed"); }));
    ASSERT_TRUE(ReportAlarm(6));
    StartStation();
    ASSERT_TRUE(AwaitWaitingAlarms(2));
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_THAT(WaitingAlarms(), ElementsAre(5, 6));
}

TEST_F(StationProgram, AThousandAlarmsThatCameWhileItWasStoppedArriveOnceAndInOrder)
{
    constexpr quint16 kObjects = 10;
    constexpr int kZones = 100;
    StartReceiver();
    EXPECT_EQ(StartStation().Stop(), 0);

    std::vector<int> sent;
    for (quint16 object = 1; object <= kObjects; ++object) {
        StoreTestObject(m_db, {object, 1});
        for (int zone = 1; zone <= kZones; ++zone) {
            ASSERT_TRUE(ReportAlarm(zone, object));
            sent.push_back(object * 1000 + zone);
        }
    }

    StartStation();
    const auto journaled = [&] {
        return Column("select NOMER*1000+DATAWORD from MESS_LOG where NOMER>0 and QUIT_REASON=4 order by MESSAGE_ID");
    };
    EXPECT_TRUE(WaitFor([&] { return journaled().size() >= sent.size(); }, 120s));
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_EQ(journaled(), sent);
}

TEST_F(StationProgram, ReadsTheSettingsOfAnotherProcessAndAgreesWithTheReceiverOnAShortKey)
{
    const QString awkward = R"(Пульт №1 "ёж" C:\путь\)";
    m_settings.m_calltoProgrammString = awkward;
    m_settings.m_linkKey = "ключ-short";
    RegisterShop();
    StartReceiver();
    StartStation();
    ASSERT_TRUE(ReportAlarm(5));
    ASSERT_TRUE(AwaitWaitingAlarms(1));

    // At its exit the station writes what it has read.
    const QString path = platform::InstallationPath(kCommonSettingsFile);
    ASSERT_TRUE(QFile::remove(path));
    ASSERT_EQ(m_station->Stop(), 0);
    const QByteArray text = *platform::ReadFile(path);
    EXPECT_EQ(QJsonDocument::fromJson(FromCp1251(text).toUtf8())["m_calltoProgrammString"].toString(), awkward);
    EXPECT_FALSE(text.contains("-short"));
}

TEST_F(StationProgram, WithoutItsKeyFileItLeavesTheAlarmsInTheReceiverUntilTheFileIsBack)
{
    m_settings.m_linkKey = "AnotherLinkKey01";
    RegisterShop();
    StartReceiver();
    ASSERT_TRUE(ReportAlarm(5));

    const QString key = platform::InstallationPath("secret.key");
    ASSERT_TRUE(QFile::rename(key, key + ".away"));
    const auto shifts = CountLogged(kOperShiftTaken);
    m_station.emplace("Zorvan3+");
    ASSERT_TRUE(WaitFor([&] { return CountLogged(kOperShiftTaken) > shifts; }, 60s));
    RunEventsFor(2500ms); // the receiver tries every second
    EXPECT_EQ(m_station->Stop(), 0);

    EXPECT_TRUE(QFile::rename(key + ".away", key));
    m_station.emplace("Zorvan3+");
    ASSERT_TRUE(AwaitWaitingAlarms(1));
}

TEST_F(StationProgram, TerminatedAtTheLoginItLeavesTheReceiversAlarmsForTheNextStart)
{
    RegisterShop();
    StartReceiver();
    ASSERT_TRUE(ReportAlarm(7));

    m_db.Execute("update OPERS set PASSWORD_HASH=?", {HashPassword("1")});
    const auto attachments = [&] {
        return m_db.QueryInt("select count(*) from MON$ATTACHMENTS where MON$SYSTEM_FLAG=0");
    };
    m_station.emplace("Zorvan3+");
    ASSERT_TRUE(WaitFor([&] { return attachments() > 1; }));
    RunEventsFor(2s);
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_EQ(CountLogged(kOperShiftTaken), 1);

    m_db.Execute("update OPERS set PASSWORD_HASH=null, OPERPASSWORD=''");
    StartStation();
    EXPECT_TRUE(AwaitWaitingAlarms(1));
}

TEST_F(StationProgram, ClientsWaitForTheirServerShowItsAlarmsAndComeBackAfterItsRestarts)
{
    RegisterShop();
    ClientWorkstation::Admit(m_db, {2, 3});
    const auto leaveNoDatabaseServer = qScopeGuard([this] {
        m_station.reset();
        StopFirebirdServer();
    });
    // As when the power comes back: the clients are up first. Nobody is there to answer a dialog.
    ClientWorkstation clients[] = {{2, m_settings}, {3, m_settings}};
    StartReceiver();

    const auto startServerAndRaise = [&](int zone) {
        const auto shifts = CountLogged(kOperShiftTaken);
        StartStation();
        ASSERT_TRUE(WaitFor([&] { return CountLogged(kOperShiftTaken) == shifts + 3; }, 60s));
        for (ClientWorkstation& client : clients)
            client.TakeSiren();
        ASSERT_TRUE(ReportAlarm(zone));
        for (ClientWorkstation& client : clients)
            EXPECT_TRUE(WaitFor([&] { return client.TakeSiren(); })) << "zone " << zone;
    };
    ASSERT_NO_FATAL_FAILURE(startServerAndRaise(1));
    EXPECT_EQ(m_station->Stop(), 0);
    ASSERT_NO_FATAL_FAILURE(startServerAndRaise(2));
    m_station->Kill();
    ASSERT_NO_FATAL_FAILURE(startServerAndRaise(3));

    for (ClientWorkstation& client : clients) {
        EXPECT_EQ(client.Program().Stop(), 0);
        EXPECT_NE(client.SavedLamps()[kShop].ma_AZM & 0b100, 0U) << "The third zone is in alarm";
    }
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_THAT(WaitingAlarms(), ElementsAre(1, 2, 3));
    EXPECT_THAT(Column("select DATAWORD from MESS_LOG where MESS_TYPE=510 and DATAWORD>1 order by 1"),
                ElementsAre(2, 3));
}

TEST_F(StationProgram, APanelOnUsbIsHeardAlsoAfterItsCableWasPulled)
{
    RegisterShop();
    const auto restore = qScopeGuard([before = qgetenv("LD_LIBRARY_PATH")] { qputenv("LD_LIBRARY_PATH", before); });
    qputenv("LD_LIBRARY_PATH", QFileInfo(UsbStandInLibrary()).path().toUtf8());
    m_settings.m_comport_xxxx = "e_comport_libusbwin32_";
    UsbPanelLine panel;
    StartStation();

    for (const int zone : {1, 2}) {
        ASSERT_TRUE(WaitFor([&] { return panel.IsOpened(); }));
        panel.Write(EncodeLineFrame(PanelZoneEvent(kShop, kMessZoneAlarm, zone)));
        ASSERT_TRUE(WaitFor([&] { return panel.ReadAvailable().contains(kFrameAccepted); }));
        ASSERT_TRUE(AwaitWaitingAlarms(zone));
        panel.Unplug();
        panel.Plug();
    }
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_THAT(WaitingAlarms(), ElementsAre(1, 2));
}

TEST_F(StationProgram, AFireReachesTheMonitoringServiceAndSilentServersDoNotHoldUpTheExit)
{
    LoopbackHttpServer fireService;
    LoopbackHttpServer smsService;
    LoopbackSmtpServer smtp;
    const auto silence = [](const HttpRequest&) { return std::nullopt; };
    smsService.answer = silence;
    smtp.scripted[""] = "";

    ObjectConfig shop;
    shop.ZONE_BEING_MASK = 0xFFFF;
    shop.m_bFireMonAbsent = false;
    shop.FIREMON_ISON = true;
    shop.FIREMON_LASTSENT_SERV_UTC = GetUtcNowTimeKey();
    s_SendWaysSetts ways;
    s_SendWay& mail = AddRecipient(shop, 0, "owner@example.org", ways);
    mail.m_mail_setts = smtp.Settings();
    s_SendWay& sms = AddRecipient(shop, 1, "+79001234567", ways);
    sms.m_sms_setts = {.m_provider = kSmsProviderMts, .m_host_port = smsService.Port()};
    RegisterShop(shop);
    ASSERT_TRUE(m_a_SendWays_SaveToBase(m_db, ways));
    ASSERT_TRUE(SaveToBase(m_db, s_FireMonConnSetts{true, kServerWorkstation, fireService.Port(), "127.0.0.1"}));
    StartReceiver();
    StartStation("Zorvan3+", {"-sc"});

    ASSERT_TRUE(ReportAlarm(1, kShop.NOMER, kMessFire2));
    ASSERT_TRUE(WaitFor([&] { return !Column("select NOMER from MESS_LOG where FIREMON_IS_SENT=1").empty(); }));
    ASSERT_EQ(fireService.requests.size(), 2u);
    for (const HttpRequest& request : fireService.requests)
        EXPECT_THAT(request.body.toStdString(),
                    HasSubstr(request.path == "/api/Objs" ? R"("isdeleted":false)" : R"("status":103)"));
    EXPECT_TRUE(WaitFor([&] { return CountLogged(kSysFireMonitoringRestored) == 1; }, 60s));

    fireService.answer = silence;
    ASSERT_TRUE(ReportAlarm(2, kShop.NOMER, kMessFire2));
    ASSERT_TRUE(WaitFor([&] { return fireService.requests.size() > 2; }));
    ASSERT_TRUE(smtp.connections == 1 && smsService.requests.size() == 1);
    QElapsedTimer stopping;
    stopping.start();
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_LT(stopping.elapsed(), 10000) << "a request would be given up after thirty seconds";
    EXPECT_THAT(Column("select STATUS from SMSHTTPSERV"),
                ElementsAre(kSendWaiting, kSendWaiting, kSendWaiting, kSendWaiting));
}

TEST_F(StationProgram, AnAlarmReachesTheOwnersMailServer)
{
    LoopbackSmtpServer smtp;
    ObjectConfig shop;
    s_SendWaysSetts ways;
    AddRecipient(shop, 0, "owner@example.org", ways).m_mail_setts = smtp.Settings();
    RegisterShop(shop);
    ASSERT_TRUE(m_a_SendWays_SaveToBase(m_db, ways));
    StartReceiver();
    StartStation();
    ASSERT_TRUE(ReportAlarm(5));

    ASSERT_TRUE(WaitFor([&] { return !smtp.mails.empty(); }, 60s));
    EXPECT_EQ(m_station->Stop(), 0);
    ASSERT_EQ(smtp.mails.size(), 1u);
    EXPECT_EQ(smtp.mails[0].recipient, "owner@example.org");
    EXPECT_THAT(WaitingAlarms(), ElementsAre(5));
    EXPECT_THAT(Column("select STATUS from SMSHTTPSERV"), ElementsAre(kSendHandedToMail));
}

TEST_F(StationProgram, ADeviceThatAsksToArmGetsTheStationsPermission)
{
    constexpr char kArmingAllowed = 6;
    ObjectConfig shop;
    shop.m_FeedBackProps.throughDriver = true;
    shop.m_FeedBackProps.Set(kFbckArmWithConfirmation, true);
    RegisterShop(shop);
    StartReceiver();
    StartStation();

    std::optional<DeviceLine> line;
    ASSERT_TRUE(WaitFor([&] { return line.emplace(DeviceLine::Kind::Tcp, m_devicePort).IsOpen(); }));
    const FakeDevice device{.adminpass = kDefaultAdminPassword};
    ASSERT_TRUE(line->Report(device, PacketFormat::Encrypted, {DataEvent(kShop.NOMER, kMessArmingRequest, 0)}));

    const auto command = device.ReadCommand(line->Receive(kCommandFrameSize, 60s));
    ASSERT_TRUE(command);
    EXPECT_EQ(command->at(2), kShop.NOMER);
    EXPECT_EQ(command->at(4), kArmingAllowed);
}

TEST_F(StationProgram, TheBasicEditionTakesAnAlarmFromItsPanelAndHasNoReceiverLink)
{
    PseudoTerminal panel;
    m_settings.m_comport_xxxx = PortKindText(e_comport_com_);
    m_settings.m_panelPortName = panel.PortName();
    RegisterShop();
    StartStation("Zorvan3");

    // A panel repeats its frame until the station confirms it.
    ASSERT_TRUE(WaitFor([&] {
        panel.Write(EncodeLineFrame(PanelZoneEvent(kShop, kMessZoneAlarm, 3)));
        return WaitFor([&] { return panel.ReadAvailable().contains(kFrameAccepted); }, 1s);
    }));
    ASSERT_TRUE(AwaitWaitingAlarms(1));
    EXPECT_FALSE(DeviceLine(DeviceLine::Kind::Tcp, m_settings.m_25server_TCP_port).IsOpen());
    EXPECT_EQ(m_station->Stop(), 0);
    EXPECT_THAT(WaitingAlarms(), ElementsAre(3));
}

} // namespace
