#include "common/bytes/crc16.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/packets/device_command.h"
#include "receiver/devices/packets/packet29.h"
#include "receiver/devices/tcp_device_server.h"
#include "receiver/devices/udp_device_server.h"
#include "receiver/settings/settings.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/reported_lines.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTcpSocket>
#include <QUdpSocket>

#include <random>
#include <ranges>

namespace {

using Kind = DeviceLine::Kind;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr quint32 kPassword = 654321;
constexpr PacketFormat kAllFormats[] = {PacketFormat::Scrambled, PacketFormat::ScrambledWithImei,
                                        PacketFormat::Masked,    PacketFormat::MaskedWithBits,
                                        PacketFormat::Encrypted, PacketFormat::Clocked};

const QByteArray kLongFalseHead = "(\x14\xF8\xFF";

DeviceMessage Alarm(quint16 object)
{
    return ZoneEvent(object, kZoneViolated, 5);
}

/// Both servers on one port number, under a rule with its own password, key and groups.
class DeviceServers : public testing::Test {
protected:
    DeviceServers()
    {
        m_rule.adminpass = kPassword;
        m_rule.groups.ParseNumberRanges("0-3");
        m_settings.keys.device = m_device.key;
    }

    void Publish()
    {
        m_settings.security.Replace(m_rule);
        m_settings.common.tcp_server[1] = m_settings.common.udp_server[1] = {m_on, m_port, m_rule.m_guid};
        m_shared.Publish(m_settings);
    }

    void Start()
    {
        Publish();
        m_tcp.start();
        m_udp.start();
        ASSERT_TRUE(WaitFor([&] { return m_tcp.IsListening() && m_udp.IsBound(); }));
    }

    /// Lets the servers' clock run until they have reacted.
    bool AdvanceUntil(const std::function<bool()>& done)
    {
        return WaitFor([&] {
            m_clock.Advance(100ms);
            return done();
        });
    }

    std::vector<quint32> TakeObjects()
    {
        std::vector<quint32> objects;
        for (const auto& item : m_shared.incoming.Take())
            objects.push_back(item.m_record.CONT.atr.uniqnum.address.n);
        return objects;
    }

    /// Answers come in order, so a packet got none if the next answer is that of a later packet.
    testing::AssertionResult NothingElseWasAnswered(DeviceLine& line)
    {
        auto late = m_device;
        late.clockError = 1h;
        return line.Report(late, PacketFormat::Clocked, {Alarm(1)}) ? testing::AssertionSuccess()
                                                                    : testing::AssertionFailure();
    }

    /// Connects silent peers until the TCP port is full.
    void FillPort(std::deque<DeviceLine>& lines)
    {
        ASSERT_TRUE(WaitFor([&] { return m_tcp.SocketCount() == std::ssize(lines); }));
        while (lines.size() < C_TCP_devices_server_thread::kMaxConnections)
            ASSERT_TRUE(lines.emplace_back(Kind::Tcp, m_port).IsOpen());
        ASSERT_TRUE(WaitFor([&] { return !m_tcp.IsListening(); }));
    }

    TestClock m_clock;
    s_settings m_settings;
    s_kyrel_security_rule m_rule = m_settings.security.NewRule();
    quint16 m_port = FreePort();
    bool m_on = true;
    FakeDevice m_device{.adminpass = kPassword, .key = "AnotherDeviceKey"};
    s_shared_state m_shared;
    s_device_sessions m_sessions;
    C_TCP_devices_server_thread m_tcp{m_shared, m_sessions, 2};
    C_UDP_devices_server_thread m_udp{m_shared, m_sessions, 2};
};

class EitherTransport : public DeviceServers, public testing::WithParamInterface<Kind> {
protected:
    bool OverTcp() const { return GetParam() == Kind::Tcp; }
};

INSTANTIATE_TEST_SUITE_P(DeviceServers, EitherTransport, testing::Values(Kind::Udp, Kind::Tcp),
                         [](const auto& info) { return info.param == Kind::Tcp ? "Tcp" : "Udp"; });

TEST_P(EitherTransport, EveryFormatIsAnsweredAndStoredOnce)
{
    Start();
    DeviceLine line(GetParam(), m_port);
    quint64 number = 0;
    for (const PacketFormat format : kAllFormats) {
        for (const auto& message : {Alarm(12), OlderZoneEvent(12, 3, kZoneViolated, 5)}) {
            SCOPED_TRACE(static_cast<int>(format));
            const auto answer = line.Report(m_device, format, {message});
            ASSERT_TRUE(answer);
            EXPECT_EQ(answer->status, 0);
            EXPECT_EQ(answer->object, format == PacketFormat::Encrypted ? 12 : 0);

            const auto items = m_shared.incoming.Take();
            ASSERT_EQ(items.size(), 1U);
            const auto& item = items[0];
            EXPECT_EQ(item.m_record.CONT.atr.ZoneNum, 5);
            EXPECT_EQ(item.m_record.CONT.atr.uniqnum.address,
                      (s_object_address{.n = 12, .p = quint16(message.series ? 0 : 3)}));
            EXPECT_EQ(item.m_record.m_AdminPassw_fromIPReceiver, kPassword);
            EXPECT_EQ(BcdDateTimeToUtc(item.m_record.CONT.time_dev_utc).toSecsSinceEpoch(),
                      m_clock.Utc().toSecsSinceEpoch());
            EXPECT_EQ(item.m_packet, m_device.Packet(format, {message}, answer->packId));
            EXPECT_EQ(std::tuple(item.m_messageNumber, item.m_senderPort, item.m_serverNumber, item.m_ruleGuid),
                      std::tuple(++number, line.LocalPort(), 2, m_rule.m_guid));
            EXPECT_EQ(item.m_transport, OverTcp() ? e_transport::Tcp : e_transport::Udp);
        }
        EXPECT_EQ(m_sessions.Count(), OverTcp() && format >= PacketFormat::Encrypted ? 1 : 0);
    }
}

TEST_P(EitherTransport, PacketsBackToBackEachGetOneAnswer)
{
    Start();
    DeviceLine line(GetParam(), m_port);
    line.Send("\xAB\xCD" + m_device.Packet(PacketFormat::Masked, {Alarm(1), Alarm(2)}, 1) + "junk" +
              m_device.Packet(PacketFormat::Masked, {Alarm(3)}, 2) +
              m_device.Packet(PacketFormat::Encrypted, {Alarm(4)}, 3));
    for (const int packId : {1, 2, 3})
        EXPECT_EQ(m_device.ReadAnswer(PacketFormat::Masked, line.Receive(9)).value().packId, packId);
    EXPECT_TRUE(NothingElseWasAnswered(line));
    EXPECT_THAT(TakeObjects(), ElementsAre(1, 2, 3, 4));
}

TEST_P(EitherTransport, StrangersGetNoAnswer)
{
    Start();
    auto wrongPassword = m_device;
    wrongPassword.adminpass = kDefaultAdminPassword;
    auto wrongGroup = m_device;
    wrongGroup.group = 4;
    for (const PacketFormat format : kAllFormats) {
        SCOPED_TRACE(static_cast<int>(format));
        DeviceLine line(GetParam(), m_port);
        if (format >= PacketFormat::Masked)
            line.Send(wrongGroup.Packet(format, {Alarm(1), UndecodableMessage()}, 100));
        EXPECT_TRUE(NothingElseWasAnswered(line));

        line.Send(wrongPassword.Packet(format, {Alarm(2)}, 101));
        // Enough to complete any false packet head inside the refused bytes.
        if (OverTcp())
            line.Send(QByteArray(kLongestDevicePacket, 0));
        EXPECT_TRUE(NothingElseWasAnswered(line));
    }
    EXPECT_THAT(TakeObjects(), IsEmpty());
}

TEST_P(EitherTransport, WhatIsNotStoredIsNotAnsweredAsAccepted)
{
    m_device.group = 2;
    m_rule.groups.ParseNumberRanges("2");
    m_settings.common.in_tcp_udp_messages_max_count = 10;
    Start();
    DeviceLine line(GetParam(), m_port);

    auto slow = m_device;
    slow.clockError = -6s;
    EXPECT_EQ(line.Report(slow, PacketFormat::Clocked, {Alarm(1)}).value().status, 1);

    auto flagged = Alarm(3);
    flagged.refusal = 1;
    for (const auto& refused : {flagged, UndecodableMessage()}) {
        line.Send(m_device.Packet(PacketFormat::Clocked, {Alarm(2), refused}, 100));
        if (OverTcp()) {
            EXPECT_EQ(m_device.ReadAnswer(PacketFormat::Clocked, line.Receive(24)).value().status, 2);
        }
    }
    line.Send(m_device.Packet(PacketFormat::Clocked, {}, 101));
    EXPECT_TRUE(NothingElseWasAnswered(line));
    EXPECT_THAT(TakeObjects(), IsEmpty());

    ASSERT_TRUE(line.Report(m_device, PacketFormat::Clocked, std::vector(9, Alarm(4))));
    for (const PacketFormat format : {PacketFormat::Masked, PacketFormat::Encrypted, PacketFormat::Clocked})
        line.Send(m_device.Packet(format, {Alarm(5), Alarm(6)}, 102));
    EXPECT_TRUE(NothingElseWasAnswered(line));
    EXPECT_EQ(TakeObjects(), std::vector<quint32>(9, 4));
}

TEST_P(EitherTransport, RuleRewritesTheRecordButNotTheAnswer)
{
    m_rule.post_replacegroup_ison = m_rule.post_replacerazd_ison = true;
    m_rule.post_replacegroup_val = 12;
    m_rule.post_t_zone[8] = 2;
    m_rule.m_num_modif = 1000;
    Start();

    DeviceLine line(GetParam(), m_port);
    EXPECT_EQ(line.Report(m_device, PacketFormat::Encrypted, {OlderZoneEvent(25, 9, kZoneViolated, 1)}).value().object,
              25);
    EXPECT_EQ(m_shared.incoming.Take().at(0).m_record.CONT.atr.uniqnum.address,
              (s_object_address{.n = 1025, .gr = 12, .p = 2}));
}

TEST_P(EitherTransport, RelayedMessageIsStoredWithItsRouteAndAgeButMakesNoSession)
{
    Start();
    s_decoded_six_bytes record{.bIsCorrect = true, .HDR = kProtocol28};
    record.CONT.atr.uniqnum = {{.n = 12}, 77};
    record.CONT.time_dev_utc.FromDateTime(m_clock.Utc().addSecs(-600));
    auto ofNoProtocol = record;
    ofNoProtocol.HDR = 0;

    DeviceLine line(GetParam(), m_port);
    line.Send(MakePackToSend({record}, {}, m_shared.instanceId, kDefaultRelayKey));
    line.Send(MakePackToSend({ofNoProtocol, record}, {}, "other", kDefaultRelayKey));
    ASSERT_TRUE(line.Report(m_device, PacketFormat::Masked, {Alarm(13)}));

    const auto items = m_shared.incoming.Take();
    ASSERT_EQ(items.size(), 2U);
    EXPECT_EQ(items[0].m_instList, QStringList{"other"});
    EXPECT_TRUE(items[0].m_record.CONT.time_dev_was_old);
    EXPECT_EQ(m_sessions.Count(), 0);
}

TEST_F(DeviceServers, WhatAnotherReceiverHasHeldWaitsForRoomAndLeavesSomeToDevices)
{
    constexpr std::size_t kHeld = 100;
    m_settings.common.in_tcp_udp_messages_max_count = 20;
    Start();
    DeviceLine other(Kind::Tcp, m_port);
    s_decoded_six_bytes record{.bIsCorrect = true, .HDR = kProtocol28};
    for (std::size_t count = 0; count < kHeld; ++count)
        other.Send(MakePackToSend({record}, {}, "other", kDefaultRelayKey));
    other.Close();
    ASSERT_TRUE(WaitFor([&] { return m_shared.incoming.Size() > 10; }));
    m_clock.Advance(1min);
    EXPECT_TRUE(DeviceLine(Kind::Tcp, m_port).Report(m_device, PacketFormat::Encrypted, {Alarm(1)}));

    std::size_t taken = 0;
    EXPECT_TRUE(AdvanceUntil([&] { return (taken += TakeObjects().size()) > kHeld; })) << taken;
}

TEST_F(DeviceServers, StreamCutAnywhereAndClosedAtOnceLosesNothing)
{
    Start();
    QByteArray stream = "\xAB\xCD";
    quint16 object = 0;
    for (const PacketFormat format : kAllFormats)
        stream += m_device.Packet(format, {Alarm(++object)}, 1) + "\xAB\xCD$junk";
    // A false head that asks for more bytes than will ever come.
    stream += kLongFalseHead + m_device.Packet(PacketFormat::Encrypted, {Alarm(7)}, 1);

    for (int cut = 0; cut < stream.size(); ++cut) {
        DeviceLine line(Kind::Tcp, m_port);
        line.Send(stream.left(cut));
        std::this_thread::sleep_for(1ms);
        line.Send(stream.mid(cut));
        line.Close();
        ASSERT_TRUE(WaitFor([&] { return m_shared.incoming.Size() >= 7 && m_tcp.SocketCount() == 0; })) << cut;
        ASSERT_THAT(TakeObjects(), ElementsAre(1, 2, 3, 4, 5, 6, 7)) << cut;
    }
}

TEST_F(DeviceServers, LongestPacketDecodesOverTcp)
{
    Start();
    DeviceLine line(Kind::Tcp, m_port);
    EXPECT_TRUE(line.Report(m_device, PacketFormat::Encrypted, std::vector(8188, Alarm(1))));
    EXPECT_EQ(m_shared.incoming.Size(), 8188U);
}

TEST_F(DeviceServers, FalseHeadsOnAnOpenConnectionShareOneWaitWhichIsNotBlamedOnTheDevicesClock)
{
    Start();
    m_device.clockError = -3s;
    DeviceLine line(Kind::Tcp, m_port);
    line.Send(kLongFalseHead.repeated(100) + m_device.Packet(PacketFormat::Clocked, {Alarm(7)}, 1));
    m_clock.Advance(4s);
    EXPECT_EQ(line.Receive(1, 50ms), "");
    line.Send(m_device.Packet(PacketFormat::Clocked, {Alarm(8)}, 2));
    EXPECT_EQ(line.Receive(1, 50ms), "");
    m_clock.Advance(3s);
    ASSERT_TRUE(WaitFor([&] { return m_shared.incoming.Size() == 2; }));
    EXPECT_THAT(TakeObjects(), ElementsAre(7, 8));
}

TEST_F(DeviceServers, AlarmsBehindMuchJunkOnManyEndedConnectionsAreFound)
{
    Start();
    constexpr std::size_t kConnections = 100;
    const QByteArray stream = kLongFalseHead.repeated(1 << 15) + m_device.Packet(PacketFormat::Masked, {Alarm(7)}, 1);
    for (std::size_t count = 0; count < kConnections; ++count)
        DeviceLine(Kind::Tcp, m_port).Send(stream);
    EXPECT_TRUE(WaitFor([&] { return m_shared.incoming.Size() == kConnections && m_tcp.SocketCount() == 0; }));
}

TEST_F(DeviceServers, FullPortGivesANewcomerThePlaceOfTheOldestWhoHasProvedNothing)
{
    Start();
    std::deque<DeviceLine> lines;
    DeviceLine& device = lines.emplace_back(Kind::Tcp, m_port);
    DeviceLine& late = lines.emplace_back(Kind::Tcp, m_port);
    DeviceLine& mimic = lines.emplace_back(Kind::Tcp, m_port);
    ASSERT_TRUE(device.Report(m_device, PacketFormat::Masked, {Alarm(1)}));
    FillPort(lines);

    m_clock.Advance(8s);
    // Anybody can send the state request back, or put a right CRC on a packet whose CRC has no password in it.
    mimic.Send(mimic.Receive(34) + WithCrc16(QByteArray::fromHex("29100000") + QByteArray(16, 'x')));
    m_clock.Advance(1100ms);
    EXPECT_FALSE(DeviceLine(Kind::Tcp, m_port).IsOpen());

    ASSERT_TRUE(AdvanceUntil([&] { return m_tcp.IsListening(); }));
    ASSERT_TRUE(late.Report(m_device, PacketFormat::Masked, {Alarm(2)}));
    EXPECT_EQ(m_tcp.SocketCount(), C_TCP_devices_server_thread::kMaxConnections);
    EXPECT_TRUE(DeviceLine(Kind::Tcp, m_port).Report(m_device, PacketFormat::Clocked, {Alarm(3)}));
    ASSERT_TRUE(WaitFor([&] { return !mimic.IsOpen() && m_tcp.SocketCount() < std::ssize(lines); }));

    // The newcomer has left, so the next one finds room.
    DeviceLine next(Kind::Tcp, m_port);
    EXPECT_TRUE(next.Report(m_device, PacketFormat::Clocked, {Alarm(4)}));
    RunEventsFor(50ms);
    EXPECT_EQ(std::ranges::count_if(lines, &DeviceLine::IsOpen), std::ssize(lines) - 1);
}

TEST_F(DeviceServers, FullPortGivesANewcomerThePlaceOfADeviceThatHasVanished)
{
    Start();
    std::deque<DeviceLine> lines;
    DeviceLine& vanished = lines.emplace_back(Kind::Tcp, m_port);
    DeviceLine& idle = lines.emplace_back(Kind::Tcp, m_port);
    for (DeviceLine* line : {&vanished, &idle}) {
        ++m_device.id;
        ASSERT_TRUE(line->Report(m_device, PacketFormat::Clocked, {Alarm(1)}));
    }
    FillPort(lines);
    // So that they do not give way.
    for (DeviceLine& line : lines | std::views::drop(2))
        line.Send(m_device.Packet(PacketFormat::Masked, {Alarm(1)}, 1));
    ASSERT_TRUE(WaitFor([&] { return m_tcp.UnidentifiedCount() == 0; }));

    vanished.SetCutOff(true);
    m_clock.Advance(61s);
    EXPECT_EQ(idle.Receive(1), "_");
    ASSERT_TRUE(AdvanceUntil([&] { return m_tcp.IsListening(); }));
    DeviceLine newcomer(Kind::Tcp, m_port);
    ++m_device.id;
    EXPECT_TRUE(newcomer.Report(m_device, PacketFormat::Clocked, {Alarm(1)}));
    EXPECT_EQ(m_sessions.Count(), 2);
    --m_device.id;
    EXPECT_TRUE(idle.Report(m_device, PacketFormat::Clocked, {Alarm(2)}));
}

TEST_F(DeviceServers, MuchJunkForfeitsAPlaceAtOnceButNotThatOfADevice)
{
    Start();
    std::deque<DeviceLine> lines;
    DeviceLine& device = lines.emplace_back(Kind::Tcp, m_port);
    ASSERT_TRUE(device.Report(m_device, PacketFormat::Masked, {Alarm(1)}));
    FillPort(lines);
    for (DeviceLine* line : {&device, &lines.back()})
        line->Send(QByteArray(20000, 0));

    const auto start = m_clock.Monotonic();
    ASSERT_TRUE(AdvanceUntil([&] { return m_tcp.IsListening(); }));
    EXPECT_LT(m_clock.Monotonic() - start, 5s);
    EXPECT_TRUE(DeviceLine(Kind::Tcp, m_port).Report(m_device, PacketFormat::Clocked, {Alarm(2)}));
    EXPECT_TRUE(WaitFor([&] { return !lines.back().IsOpen(); }));
    EXPECT_TRUE(device.Report(m_device, PacketFormat::Masked, {Alarm(3)}));
}

TEST_P(EitherTransport, WhatIsNotTakenIsLoggedOnceAMinuteButNeitherKeepAliveMarkersNorWhatIsSentBack)
{
    const ReportedLines reported;
    const auto tallies = [&reported] { return reported.With("the last from"); };
    Start();
    DeviceLine line(GetParam(), m_port);
    line.Send(
        MakePackToSend({{.bIsCorrect = true, .HDR = kProtocol28}}, {m_shared.instanceId}, "other", kDefaultRelayKey));
    for (const auto pause : {2s, 2s, 2s, 60s}) {
        line.Send("\xAB\xCDjunk" + MakeDeviceCommandPacket(kPassword, {kCommandStateRequest}, {}, m_device.key));
        ASSERT_TRUE(NothingElseWasAnswered(line));
        m_clock.Advance(pause);
    }
    const auto text = QString("%1 server [2] gave up bytes that are no valid packet: %2, the last from 127.0.0.1")
                          .arg(OverTcp() ? "tcp" : "udp");
    ASSERT_TRUE(WaitFor([&] { return tallies().size() >= 2; }));
    EXPECT_EQ(tallies(), QStringList({text.arg(4), text.arg(12)}));

    auto wrongGroup = m_device;
    wrongGroup.group = 4;
    line.Send(wrongGroup.Packet(PacketFormat::Masked, {Alarm(1), Alarm(2)}, 100));
    ASSERT_TRUE(AdvanceUntil([&] { return tallies().size() >= 3; }));
    EXPECT_TRUE(tallies()[2].endsWith("a group that its security rule does not admit: 2, the last from 127.0.0.1"));

    line.Send(m_device.Packet(PacketFormat::Clocked, {UndecodableMessage()}, 101));
    ASSERT_TRUE(AdvanceUntil([&] { return tallies().size() >= 4; }));
    EXPECT_TRUE(tallies()[3].endsWith("an entry that it cannot read: 1, the last from 127.0.0.1"));
}

TEST_F(DeviceServers, OnlyAnUnknownConnectionIsAskedForItsStateAndEverySilentOneIsKeptAlive)
{
    Start();
    DeviceLine silent(Kind::Tcp, m_port);
    DeviceLine known(Kind::Tcp, m_port);
    ASSERT_TRUE(known.Report(m_device, PacketFormat::Encrypted, {Alarm(1)}));
    ASSERT_TRUE(WaitFor([&] { return m_tcp.SocketCount() == 2 && m_tcp.UnidentifiedCount() == 1; }));

    m_clock.Advance(4s);
    EXPECT_EQ(silent.Receive(1, 50ms), "");
    m_clock.Advance(2s);
    const QByteArray stateRequest = QByteArray::fromHex("000800 010100 01");
    EXPECT_EQ(m_device.ReadCommand(silent.Receive(34)), stateRequest);

    m_clock.Advance(55s);
    EXPECT_EQ(known.Receive(1), "_");
    EXPECT_EQ(silent.Receive(1), "_");
    m_clock.Advance(6s);
    EXPECT_EQ(m_device.ReadCommand(silent.Receive(34)), stateRequest);
}

TEST_F(DeviceServers, CommandLeavesOnTheNewestConnectionAndTheSessionEndsWithTheLast)
{
    Start();
    const s_MessSourceId identity{{.n = 12}, m_device.id};
    const auto queue = [&](const QByteArray& bytes) {
        return m_shared.PushToTcpServerQueue({identity, 2, bytes, e_transport::Tcp});
    };
    DeviceLine older(Kind::Tcp, m_port);
    DeviceLine newer(Kind::Tcp, m_port);
    ASSERT_TRUE(newer.Report(m_device, PacketFormat::Encrypted, {Alarm(12)}));
    ASSERT_TRUE(older.Report(m_device, PacketFormat::Encrypted, {Alarm(12)}));

    queue("first");
    EXPECT_EQ(newer.Receive(5), "first");
    newer.Close();
    ASSERT_TRUE(WaitFor([&] { return m_tcp.SocketCount() == 1; }));
    queue("second");
    EXPECT_EQ(older.Receive(6), "second");
    older.Close();
    EXPECT_TRUE(WaitFor([&] { return m_sessions.Count() == 0; }));
}

TEST_F(DeviceServers, CommandThatADeviceDoesNotConfirmNeverReachesItUnlessTheDeviceGoesOnReporting)
{
    const ReportedLines reported;
    Start();
    DeviceLine line(Kind::Tcp, m_port);
    ASSERT_TRUE(line.Report(m_device, PacketFormat::Encrypted, {Alarm(12)}));
    line.SetCutOff(true);
    m_shared.PushToTcpServerQueue({{{.n = 12}, m_device.id}, 2, "arm", e_transport::Tcp});
    for (std::size_t reports = 2; reports < 4; ++reports) {
        m_clock.Advance(14s);
        line.Send(m_device.Packet(PacketFormat::Encrypted, {Alarm(12)}, 1));
        ASSERT_TRUE(WaitFor([&] { return m_shared.incoming.Size() == reports; }));
    }
    m_clock.Advance(14s);
    EXPECT_EQ(m_tcp.SocketCount(), 1);
    ASSERT_TRUE(AdvanceUntil([&] { return m_tcp.SocketCount() == 0; }));
    EXPECT_EQ(reported.With("the device at 127.0.0.1 does not answer").size(), 1);

    line.SetCutOff(false);
    EXPECT_EQ(line.Receive(1, 1s), ""); // In which the system would have sent it once more.
}

TEST_F(DeviceServers, DeviceThatIsSlowToTakeALongCommandKeepsItsConnection)
{
    Start();
    QTcpSocket slow;
    slow.setReadBufferSize(1);
    slow.connectToHost(QHostAddress::LocalHost, m_port);
    slow.write(m_device.Packet(PacketFormat::Encrypted, {Alarm(12)}, 1));
    ASSERT_TRUE(WaitFor([&] { return m_sessions.Count() == 1; }));
    m_shared.PushToTcpServerQueue({{{.n = 12}, m_device.id}, 2, QByteArray(16 << 20, 'x'), e_transport::Tcp});
    DeviceLine other(Kind::Tcp, m_port);
    for (const quint16 object : {1, 2, 3}) {
        m_clock.Advance(10s);
        ASSERT_TRUE(other.Report(m_device, PacketFormat::Encrypted, {Alarm(object)}));
    }
    EXPECT_EQ(m_tcp.SocketCount(), 2);
}

TEST_F(DeviceServers, RawDataIsTakenFromTheSelectedDeviceOnly)
{
    Start();
    m_shared.programmingTarget.Set(s_MessSourceId{{.n = 12}, m_device.id});
    for (const quint16 object : {11, 12, 13}) {
        DeviceLine line(Kind::Tcp, m_port);
        ASSERT_TRUE(line.Report(m_device, PacketFormat::Clocked, {Alarm(object)}));
        line.Send(m_device.RawDataPacket(QByteArray(16, static_cast<char>(object))));
        ASSERT_TRUE(NothingElseWasAnswered(line));
    }
    EXPECT_EQ(m_shared.deviceRawData.Take(), QByteArray(16, 12));
}

TEST_F(DeviceServers, HostileDatagramsDoNotStopThePort)
{
    Start();
    std::mt19937 random(2);
    QUdpSocket attacker;
    DeviceLine line(Kind::Udp, m_port);
    for (int round = 0; round < 300; ++round) {
        QByteArray noise(int(random() % 400), 0);
        std::ranges::generate(noise, [&] { return "$&()\x00\x01\x04\x07\x0B\x0F\x10\x14\x18\xFF"[random() % 14]; });
        const QByteArray packet = m_device.Packet(kAllFormats[round % 6], {Alarm(1)}, 1);
        for (const QByteArray& datagram : {QByteArray(""), noise, packet.left(int(random() % packet.size()))})
            ASSERT_EQ(attacker.writeDatagram(datagram, QHostAddress::LocalHost, m_port), datagram.size());
        ASSERT_TRUE(line.Report(m_device, PacketFormat::Clocked, {Alarm(2)}));
        ASSERT_THAT(TakeObjects(), ElementsAre(2));
    }
}

TEST_F(DeviceServers, FollowTheirSettingsAndRetryATakenPort)
{
    Start();
    DeviceLine before(Kind::Tcp, m_port);
    ASSERT_TRUE(before.Report(m_device, PacketFormat::Encrypted, {Alarm(1)}));

    QUdpSocket squatter;
    m_port = FreePort();
    ASSERT_TRUE(squatter.bind(QHostAddress::AnyIPv4, m_port));
    m_device.adminpass = ++m_rule.adminpass;
    Publish();
    ASSERT_TRUE(AdvanceUntil([&] { return !m_udp.IsBound() && m_sessions.Count() == 0; }));
    squatter.close();
    ASSERT_TRUE(AdvanceUntil([&] { return m_udp.IsBound() && DeviceLine(Kind::Tcp, m_port).IsOpen(); }));
    for (const Kind kind : {Kind::Udp, Kind::Tcp})
        EXPECT_TRUE(DeviceLine(kind, m_port).Report(m_device, PacketFormat::Encrypted, {Alarm(1)}));

    m_on = false;
    Publish();
    ASSERT_TRUE(AdvanceUntil([&] { return !m_udp.IsBound() && !m_tcp.IsListening(); }));
    const int alive = std::max(m_udp.AliveCounter(), m_tcp.AliveCounter());
    EXPECT_TRUE(AdvanceUntil([&] { return m_udp.AliveCounter() > alive && m_tcp.AliveCounter() > alive; }));
}

TEST_F(DeviceServers, SendAlarmProgramReportsWhetherItsAlarmsWereAccepted)
{
    Start();
    const auto run = [&](const QString& arguments) {
        const QString line = "--format 26 --key AnotherDeviceKey --timeout 60000 " + arguments.arg(m_port);
        return QProcess::execute(QCoreApplication::applicationDirPath() + "/../bin/send-alarm", line.split(' '));
    };
    EXPECT_EQ(run("--udp %1 --password 654321 --object 12 --objects 2 --count 3"), 0);
    EXPECT_EQ(run("--tcp %1 --password 654321 --object 14 --cid E130"), 0);
    EXPECT_EQ(run("--udp %1 --timeout 50"), 1);
    EXPECT_EQ(run("--udp %1 --object 70000"), 2);
    EXPECT_THAT(TakeObjects(), ElementsAre(12, 13, 12, 14));
}

} // namespace
