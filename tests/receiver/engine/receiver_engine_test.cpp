#include "common/link_envelope.h"
#include "platform/storage/files.h"
#include "receiver/devices/packets/device_command.h"
#include "receiver/devices/tcp_device_server.h"
#include "receiver/engine/receiver_engine.h"
#include "tests/support/free_port.h"
#include "tests/support/idle_threads.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/receiver/fake_station.h"
#include "tests/support/temp_installation.h"
#include "tests/support/test_clock.h"

#include <QFile>
#include <QTcpSocket>
#include <QUdpSocket>

#include <numeric>

namespace {

using Kind = DeviceLine::Kind;
using testing::ElementsAre;

DeviceMessage Alarm(int object)
{
    return ZoneEvent(object, kZoneViolated, 7);
}

std::vector<int> FirstObjects(int count)
{
    std::vector<int> objects(count);
    std::iota(objects.begin(), objects.end(), 1);
    return objects;
}

/// A receiver with one port number for TCP and UDP devices, and its station.
struct Site {
    explicit Site(bool stationListens = true) : station(stationListens)
    {
        settings.station = {"127.0.0.1", station.Port()};
        settings.common.fendix4tech_port = 0;
        settings.common.tcp_server[0] = settings.common.udp_server[3] = {true, port};
    }

    void Start()
    {
        engine.Start();
        ASSERT_TRUE(Await([](const auto& status) { return status.tcp[0].listening && status.udp[3].listening; }));
    }

    bool Await(const std::function<bool(const s_receiver_status&)>& holds) const
    {
        return WaitFor([&] { return holds(engine.StatusSnapshot()); });
    }

    void RelayTo(quint16 otherPort)
    {
        settings.common.RetrToIpReceiver_ison = true;
        settings.common.RetrToIpReceiver_host = "127.0.0.1";
        settings.common.RetrToIpReceiver_port = otherPort;
    }

    const quint16 port = FreePort();
    FakeStation station;
    ReceiverEngine engine;
    s_settings& settings = engine.Settings();
};

class Engine : public testing::Test {
protected:
    explicit Engine(TestClock::Mode mode = TestClock::Mode::Running) : m_clock(mode) {}

    bool Report(DeviceLine& line, const std::vector<DeviceMessage>& messages)
    {
        const auto answer = line.Report(m_device, PacketFormat::Clocked, messages);
        return answer && answer->status == 0;
    }

    TestClock m_clock;
    FakeDevice m_device{.adminpass = kDefaultAdminPassword};
};

TEST_F(Engine, WithoutAConfigurationOpensNoDevicePortAndWritesNoFile)
{
    FakeStation station;
    ReceiverEngine engine;
    // The default ports belong to whatever else runs on this machine.
    const quint16 toolPort = engine.Settings().common.fendix4tech_port = FreePort();
    engine.Settings().station.port = station.Port();
    engine.Start();
    ASSERT_TRUE(WaitFor([&] { return station.IsConnected() && DeviceLine(Kind::Tcp, toolPort).IsOpen(); }));

    const s_receiver_status status = engine.StatusSnapshot();
    const auto idles = [](const auto& server) { return server.running && !server.listening; };
    EXPECT_TRUE(std::ranges::all_of(status.tcp, idles) && std::ranges::all_of(status.udp, idles));
    EXPECT_EQ(engine.Stop(), 0u);
    EXPECT_FALSE(QFile::exists(ConfigJsonPath()));

    ASSERT_TRUE(engine.SaveSettings());
    EXPECT_EQ(ReceiverEngine().Settings().common.fendix4tech_port, toolPort);
}

TEST_F(Engine, LeavesTheStationToTheReceiverThatHoldsItsPorts)
{
    Site first;
    first.Start();
    FakeStation station;
    ReceiverEngine second;
    second.Settings() = first.settings;
    second.Settings().station.port = station.Port();
    second.Start();
    const auto isShutOut = [&] { return second.StatusSnapshot().tcp[0].refused && !station.IsConnected(); };
    ASSERT_TRUE(WaitFor(isShutOut));
    RunEventsFor(1500ms);
    EXPECT_TRUE(isShutOut());

    first.engine.Stop();
    EXPECT_TRUE(WaitFor([&] { return second.StatusSnapshot().udp[3].listening && station.IsConnected(); }));
}

TEST_F(Engine, KeepsTheStationWhileTheOnlyPortThatItGotIsFull)
{
    Site site;
    QUdpSocket other;
    ASSERT_TRUE(other.bind(QHostAddress::AnyIPv4, site.port));
    site.engine.Start();
    ASSERT_TRUE(site.Await([](const auto& status) { return status.udp[3].refused && status.stationConnected; }));

    std::vector<QTcpSocket> devices(C_TCP_devices_server_thread::kMaxConnections);
    for (QTcpSocket& device : devices)
        device.connectToHost("127.0.0.1", site.port);
    ASSERT_TRUE(site.Await([](const auto& status) { return !status.tcp[0].listening; }));
    RunEventsFor(1500ms);
    EXPECT_TRUE(site.station.IsConnected());
}

TEST_F(Engine, OpensNothingAndCallsNobodyUntilItsConfigurationCanBeRead)
{
    FakeStation station;
    const quint16 toolPort = FreePort();
    s_settings settings;
    settings.station = {"127.0.0.1", station.Port()};
    settings.common.fendix4tech_port = toolPort;
    ASSERT_TRUE(settings.SaveToFile(ConfigJsonPath()));
    const QByteArray good = *platform::ReadFile(ConfigJsonPath());
    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), good + ","));

    ReceiverEngine engine;
    engine.Start();
    m_clock.Advance(3s);
    RunEventsFor(100ms);
    EXPECT_NE(engine.SettingsFault(), "");
    ASSERT_TRUE(QFile::remove(ConfigJsonPath()));
    m_clock.Advance(1s);
    RunEventsFor(100ms);
    EXPECT_FALSE(station.IsConnected() || DeviceLine(Kind::Tcp, toolPort).IsOpen());

    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), good));
    EXPECT_TRUE(WaitFor([&] { return station.IsConnected() && DeviceLine(Kind::Tcp, toolPort).IsOpen(); }));
    EXPECT_EQ(engine.SettingsFault(), "");
}

TEST_F(Engine, FollowsALinkKeyThatIsMendedWhileItsAlarmsWait)
{
    const QByteArray key = "Another link key";
    FakeStation station(true, key);
    s_settings settings;
    settings.station = {"127.0.0.1", station.Port()};
    settings.common.fendix4tech_port = 0;
    ASSERT_TRUE(settings.SaveToFile(ConfigJsonPath()));
    ReceiverEngine engine;
    engine.Start();
    ASSERT_TRUE(WaitFor([&] { return engine.StatusSnapshot().stationHasOtherKey; }));

    settings.keys.link = key;
    ASSERT_TRUE(settings.SaveToFile(ConfigJsonPath()));
    ASSERT_TRUE(WaitFor([&] { return engine.Settings().keys.link == key; }));
    station.GoAway();
    station.Listen();
    EXPECT_TRUE(WaitFor([&] { return engine.StatusSnapshot().stationConnected; }));
}

/// No run of the hand-over uses up its time, however slow the machine.
class EngineOnAFrozenClock : public Engine {
protected:
    EngineOnAFrozenClock() : Engine(TestClock::Mode::Frozen) {}

    void ReportFirstObjects(const Site& site, int count)
    {
        DeviceLine line(Kind::Udp, site.port);
        for (int first = 1; first <= count; first += 10) {
            std::vector<DeviceMessage> messages;
            for (int object = first; object < first + 10; ++object)
                messages.push_back(Alarm(object));
            ASSERT_TRUE(Report(line, messages));
        }
    }
};

TEST_F(EngineOnAFrozenClock, HoldsAlarmsUntilTheStationComes)
{
    constexpr int kCount = 5000;
    Site site(false);
    site.Start();
    ASSERT_NO_FATAL_FAILURE(ReportFirstObjects(site, kCount));
    m_clock.Advance(300ms);
    ASSERT_EQ(site.engine.PendingCount(), std::size_t{kCount});
    EXPECT_TRUE(site.engine.IsPending(kCount));
    EXPECT_EQ(site.engine.StatusSnapshot().ownObjects.count, quint32{kCount});

    int changes = 0;
    QObject::connect(&site.engine, &ReceiverEngine::MessagesChanged, [&] { ++changes; });
    site.station.Listen();
    m_clock.Advance(1100ms);
    ASSERT_TRUE(site.Await([](const auto& status) { return status.stationConnected; }));
    m_clock.Advance(300ms);
    ASSERT_TRUE(site.station.AwaitAlarms(kCount));
    EXPECT_TRUE(site.station.Objects() == FirstObjects(kCount));
    EXPECT_FALSE(site.engine.IsPending(kCount));
    EXPECT_EQ(changes, 1);
}

TEST_F(EngineOnAFrozenClock, ATcpRelayThatComesBackGetsTheWholeBacklog)
{
    constexpr int kCount = 9000;
    for (const bool contactId : {true, false}) {
        const int entrySize = contactId ? 21 : 14;
        Site site(false);
        TcpPeer peer(false);
        s_relay_link& link = contactId ? site.settings.cidLink : site.settings.kyr2000Link;
        link = {.mode = e_relay_mode::Tcp, .tcp_port = peer.Port()};
        site.Start();
        ASSERT_NO_FATAL_FAILURE(ReportFirstObjects(site, kCount));
        m_clock.Advance(300ms);

        peer.Listen();
        m_clock.Advance(1100ms);
        ASSERT_TRUE(site.Await([](const auto& status) { return status.cidRelayUp || status.kyr2000RelayUp; }));
        m_clock.Advance(300ms);
        EXPECT_EQ(AwaitBytes(peer, kCount * entrySize).size(), kCount * entrySize);
    }
}

TEST_F(Engine, DeliversExactlyWhatItAcknowledgedThroughAFloodAndAnExit)
{
    for (const quint32 capacity : {kMinMessageCount, kDefaultMessageCount}) {
        Site site;
        site.settings.common.in_tcp_udp_messages_max_count = capacity;
        site.Start();
        ASSERT_TRUE(site.Await([](const auto& status) { return status.stationConnected; }));

        // Unanswered packets are not sent again. The exit comes while the last burst is still being read.
        DeviceLine line(Kind::Udp, site.port);
        QByteArray answers;
        for (int object = 1; object <= 3000; ++object) {
            line.Send(m_device.Packet(PacketFormat::Clocked, {Alarm(object)}, object));
            if (object % 50 == 25) {
                AwaitIdleThreads();
                answers += line.Receive(1 << 20, 15ms);
            }
        }
        EXPECT_EQ(site.engine.Stop(), 0u);
        answers += line.Receive(1 << 20, 100ms);

        std::vector<int> acknowledged;
        const int size = FakeDevice::AnswerSize(PacketFormat::Clocked);
        for (int offset = 0; offset < answers.size(); offset += size)
            acknowledged.push_back(m_device.ReadAnswer(PacketFormat::Clocked, answers.mid(offset, size))->packId);
        ASSERT_TRUE(WaitFor([&] { return !site.station.IsConnected(); }));
        EXPECT_GT(acknowledged.size(), kMinMessageCount);
        EXPECT_EQ(site.station.Objects(), acknowledged);
    }
}

TEST_F(Engine, CountsWhatAnAbsentStationNeverGot)
{
    Site site(false);
    site.Start();
    DeviceLine line(Kind::Udp, site.port);
    ASSERT_TRUE(Report(line, {Alarm(1), Alarm(2)}));
    EXPECT_EQ(site.engine.Stop(), 2u);
}

TEST_F(Engine, AppliesThePortsRuleFromTheFirstPacketAndFiltersRepeats)
{
    Site site;
    TcpPeer contactId;
    TcpPeer otherReceiver;
    auto rule = site.settings.security.NewRule();
    rule.adminpass = m_device.adminpass = 777;
    rule.groups.ParseNumberRanges("1-3,7");
    rule.post_replacegroup_ison = true;
    rule.post_replacegroup_val = 12;
    rule.m_num_modif = 1000;
    rule.m_CID_userConverter = {{{132, 140}}, true};
    site.settings.security.Add(rule);
    site.settings.common.udp_server[3].security_guid = rule.m_guid;
    site.settings.cidLink.mode = e_relay_mode::Tcp;
    site.settings.cidLink.tcp_port = contactId.Port();
    site.RelayTo(otherReceiver.Port());
    site.Start();

    ASSERT_TRUE(
        WaitFor([&] { return site.station.IsConnected() && contactId.IsConnected() && otherReceiver.IsConnected(); }));
    m_device.group = 7;
    DeviceLine line(Kind::Udp, site.port);
    auto alarm = Alarm(25);
    alarm.time = platform::UtcNow();
    const auto reportAfter = [&](int seconds) {
        alarm.time = alarm.time.addSecs(seconds);
        return Report(line, {alarm}) && AwaitBytes(otherReceiver, 1).startsWith(')');
    };
    const QByteArray expectedLine = "5070 181025E14012007\x14";
    ASSERT_TRUE(reportAfter(0));
    ASSERT_TRUE(site.station.AwaitAlarms(1));
    const QJsonObject address = FakeStation::AddressOf(site.station.Alarms()[0]);
    EXPECT_EQ(address["n"].toInt(), 1025);
    EXPECT_EQ(address["gr"].toInt(), 12);
    EXPECT_EQ(AwaitBytes(contactId, expectedLine.size()), expectedLine);

    ASSERT_TRUE(reportAfter(28));
    ASSERT_TRUE(reportAfter(1));
    site.engine.Stop();
    ASSERT_TRUE(WaitFor([&] { return !site.station.IsConnected() && !contactId.IsConnected(); }));
    EXPECT_THAT(site.station.Objects(), ElementsAre(1025, 1025));
    EXPECT_EQ(contactId.ReadAvailable(), expectedLine);
    EXPECT_TRUE(site.engine.Messages().Shown().ItemAtRow(1)->HasFlag(e_flag_repeat));
}

TEST_F(Engine, FeedsBothRelaysOverEitherLineWithoutAStationAndFollowsTheSettings)
{
    Site site(false);
    TcpPeer peer;
    PseudoTerminal serial;
    s_relay_link& contactId = site.settings.cidLink;
    s_relay_link& kyr2000 = site.settings.kyr2000Link;
    contactId = {.mode = e_relay_mode::Com, .com_name = serial.PortName()};
    kyr2000 = {.mode = e_relay_mode::Tcp, .tcp_port = peer.Port()};
    site.Start();

    DeviceLine line(Kind::Tcp, site.port);
    ASSERT_TRUE(Report(line, {Alarm(1234)}));
    EXPECT_EQ(AwaitBytes(serial, 21), "5070 181234E13200007\x14");
    EXPECT_EQ(AwaitBytes(peer, 14).mid(3, 10).toHex(' '), "00 00 04 d2 00 0c 50 00 07 00");

    std::swap(contactId, kyr2000);
    ASSERT_TRUE(site.Await(
        [&](const auto& status) { return peer.ConnectionCount() == 2 && status.cidRelayUp && status.kyr2000RelayUp; }));
    ASSERT_TRUE(Report(line, {Alarm(1235)}));
    EXPECT_EQ(AwaitBytes(peer, 21), "5070 181235E13200007\x14");
    EXPECT_EQ(AwaitBytes(serial, 14).mid(3, 10).toHex(' '), "00 00 04 d3 00 0c 50 00 07 00");
}

TEST_F(Engine, TwoReceiversThatRelayToEachOtherDeliverOnceEach)
{
    Site first;
    const TempInstallation secondFolder;
    Site second;
    first.RelayTo(second.port);
    second.RelayTo(first.port);
    first.Start();
    second.Start();
    for (const Site* site : {&first, &second})
        ASSERT_TRUE(site->Await([](const auto& status) { return status.tcp[0].socketCount == 1; }));

    DeviceLine line(Kind::Udp, first.port);
    ASSERT_TRUE(Report(line, {ContactIdEvent(42, false, 130, 1, 5)}));
    ASSERT_TRUE(first.station.AwaitAlarms(1) && second.station.AwaitAlarms(1));
    RunEventsFor(1s);
    for (Site* site : {&first, &second}) {
        ASSERT_THAT(site->station.Objects(), ElementsAre(42));
        EXPECT_EQ(FakeStation::EventOf(site->station.Alarms()[0])["CID_user_or_zone"].toInt(), 5);
        EXPECT_EQ(site->engine.Messages().Shown().Size(), 1u);
    }
}

TEST_F(Engine, CarriesTheStationsCommandToTheDeviceAndItsObjectCountToTheStatus)
{
    Site site;
    site.Start();
    DeviceLine line(Kind::Tcp, site.port);
    ASSERT_TRUE(Report(line, {Alarm(77)}));
    ASSERT_TRUE(WaitFor([&] { return site.engine.Devices().size() == 1 && site.station.IsConnected(); }));

    for (const auto& piece :
         EncodeLinkSeries(R"({"headers_list":{"0x28":3},"m_table_count_curr":3})",
                          {LinkDirection::ToReceiver, LinkPayload::HeadersTable}, kDefaultLinkKey, 1, 20))
        site.station.Send(piece);
    const s_MessSourceId device{{.n = 77}, m_device.id};
    const QByteArray command = MakeDeviceCommandPacket(m_device.adminpass, {}, device.address, m_device.key);
    site.station.Send(EncodeLinkJson(
        command, {LinkDirection::ToReceiver, LinkPayload::DeviceCommand, m_device.adminpass, device}, kDefaultLinkKey));
    EXPECT_EQ(line.Receive(command.size()), command);
    EXPECT_TRUE(site.Await([](const auto& status) { return status.stationObjects.count == 3; }));
    EXPECT_EQ(site.engine.StatusSnapshot().stationObjects.capacity, 65535u);

    line.Close();
    EXPECT_TRUE(WaitFor([&] { return site.engine.Devices().empty(); }));
}

} // namespace
