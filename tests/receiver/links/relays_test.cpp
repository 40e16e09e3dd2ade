#include "receiver/links/protocol_relay.h"
#include "receiver/links/receiver_relay.h"
#include "receiver/transport/packet_queue.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/receiver/tcp_peer.h"
#include "tests/support/test_clock.h"

#include <asm/termbits.h>
#include <sys/ioctl.h>

namespace {

const QByteArray kHeartbeat = "1011" + QByteArray(11, ' ') + '@' + QByteArray(4, ' ') + '\x14';

s_relay_link Over(const TcpPeer& peer)
{
    return {.mode = e_relay_mode::Tcp, .tcp_port = peer.Port()};
}

s_relay_link Over(const PseudoTerminal& line)
{
    return {.mode = e_relay_mode::Com, .com_name = line.PortName()};
}

class ProtocolRelay : public testing::Test {
protected:
    ProtocolRelay() { m_relay.start(); }

    bool AdvanceUntilUp(bool up)
    {
        return WaitFor([&] {
            m_clock.Advance(20ms);
            return m_relay.IsUp() == up;
        });
    }

    bool AwaitUp()
    {
        return WaitFor([&] { return m_relay.IsUp(); });
    }

    template <typename Line>
    static QByteArray WhatComesShortly(Line& line)
    {
        RunEventsFor(100ms);
        return line.ReadAvailable();
    }

    TestClock m_clock;
    TcpPeer m_peer;
    PseudoTerminal m_line;
    CRetransCID_thread m_relay;
};

TEST_F(ProtocolRelay, HoldsEntriesWhileOffOrDownAndSendsThemInOrder)
{
    m_relay.Queue().PushAll({"one ", "two "});
    m_relay.SetLink(Over(m_peer));
    EXPECT_EQ(AwaitBytes(m_peer, 8), "one two ");

    m_peer.GoAway();
    ASSERT_TRUE(AdvanceUntilUp(false));
    m_relay.Queue().Push("three");
    m_peer.Listen();
    ASSERT_TRUE(AdvanceUntilUp(true));
    EXPECT_EQ(AwaitBytes(m_peer, 5), "three");
}

TEST_F(ProtocolRelay, HoldsABacklogOnlyForAPeerThatReads)
{
    // Far more than the system buffers.
    constexpr std::size_t kBacklog = 10000;
    const QByteArray entry(10000, 'x');
    const auto heldOfBacklog = [&] {
        m_relay.AllowBacklog(kBacklog);
        m_relay.Queue().PushAll(std::vector(kBacklog, entry));
        return m_relay.Queue().Size();
    };
    EXPECT_EQ(heldOfBacklog(), CProtocolRelay_thread::kQueueSize) << "It is down";

    m_peer.SetStalled(true);
    m_relay.SetLink(Over(m_peer));
    ASSERT_TRUE(AwaitUp());
    EXPECT_GT(heldOfBacklog(), CProtocolRelay_thread::kQueueSize);
    EXPECT_TRUE(WaitFor([&] {
        m_clock.Advance(5s);
        return heldOfBacklog() <= CProtocolRelay_thread::kQueueSize;
    }));
    EXPECT_TRUE(m_relay.IsUp());
    m_peer.GoAway();
}

TEST_F(ProtocolRelay, IgnoresATalkingPeerAndNudgesASilentOne)
{
    m_relay.SetLink(Over(m_peer));
    ASSERT_TRUE(WaitFor([&] { return m_relay.IsUp() && m_peer.IsConnected(); }));
    m_clock.Advance(40s);
    m_peer.Send("\x06");
    EXPECT_EQ(WhatComesShortly(m_peer), "");
    m_clock.Advance(40s);
    EXPECT_EQ(WhatComesShortly(m_peer), "");
    m_clock.Advance(21s);
    EXPECT_EQ(AwaitBytes(m_peer, 1), "_");
}

TEST_F(ProtocolRelay, ReconnectsForANewModeOrAddressButNotForTheOtherModesFields)
{
    auto link = Over(m_peer);
    m_relay.SetLink(link);
    ASSERT_TRUE(AwaitUp());
    link.com_name = m_line.PortName();
    m_relay.SetLink(link, 500ms);
    m_relay.Queue().Push("a");
    EXPECT_EQ(AwaitBytes(m_peer, 1), "a");
    EXPECT_EQ(m_peer.ConnectionCount(), 1);

    m_relay.SetLink(Over(m_line));
    ASSERT_TRUE(WaitFor([&] { return !m_peer.IsConnected(); }));
    m_relay.Queue().Push("b");
    EXPECT_EQ(AwaitBytes(m_line, 1), "b");

    TcpPeer other;
    m_relay.SetLink(Over(other));
    ASSERT_TRUE(WaitFor([&] { return other.IsConnected(); }));
    m_relay.Queue().Push("c");
    EXPECT_EQ(AwaitBytes(other, 1), "c");

    m_relay.SetLink({});
    EXPECT_TRUE(WaitFor([&] { return !m_relay.IsUp() && !other.IsConnected(); }));
}

TEST_F(ProtocolRelay, PacesSerialLinesAndBeatsAfterThirtyIdleSeconds)
{
    m_relay.SetLink(Over(m_line), 200ms);
    ASSERT_TRUE(AwaitUp());
    m_relay.Queue().PushAll({"a", "b"});
    for (const char* expected : {"a", "b"}) {
        m_clock.Advance(199ms);
        EXPECT_EQ(WhatComesShortly(m_line), "");
        m_clock.Advance(2ms);
        EXPECT_EQ(AwaitBytes(m_line, 1), expected);
    }

    m_line.Write(QByteArray(100000, '\x06'));
    for (int beat = 0; beat < 2; ++beat) {
        m_clock.Advance(29900ms);
        EXPECT_EQ(WhatComesShortly(m_line), "");
        m_clock.Advance(101ms);
        EXPECT_EQ(AwaitBytes(m_line, 21), kHeartbeat);
    }
}

TEST_F(ProtocolRelay, ReopensAnAdapterThatWasUnplugged)
{
    m_relay.SetLink(Over(m_line));
    ASSERT_TRUE(AwaitUp());
    m_line.Unplug();
    ASSERT_TRUE(AdvanceUntilUp(false));
    m_relay.Queue().Push("kept");
    m_line.Plug();
    ASSERT_TRUE(AdvanceUntilUp(true));
    EXPECT_THAT(AwaitBytes(m_line, 4).toStdString(), testing::StartsWith("kept"));
}

TEST_F(ProtocolRelay, Kyr2000FramesWaitForASlowLineAndHaveNoHeartbeat)
{
    CRetransKYR2000_thread relay;
    QByteArray all;
    for (int number = 0; number < 4000; ++number) {
        const QByteArray frame = QByteArray::number(number).rightJustified(100);
        relay.Queue().Push(frame);
        all += frame;
    }
    relay.SetLink(Over(m_line));
    relay.start();
    ASSERT_TRUE(WaitFor([&] { return relay.IsUp(); }));
    RunEventsFor(200ms);
    EXPECT_FALSE(relay.Queue().IsEmpty());
    EXPECT_TRUE(AwaitBytes(m_line, all.size()) == all);

    m_clock.Advance(61s);
    EXPECT_EQ(WhatComesShortly(m_line), "");
}

TEST(ProtocolRelayExit, SerialLinesStillGoOutAtTheirPace)
{
    PseudoTerminal line;
    CRetransCID_thread relay;
    relay.SetLink(Over(line), 50ms);
    relay.start();
    ASSERT_TRUE(WaitFor([&] { return relay.IsUp(); }));
    relay.Queue().PushAll({"a", "b", "c"});
    relay.Stop();
    EXPECT_EQ(AwaitBytes(line, 3), "abc");
}

TEST(ProtocolRelayExit, SerialPortKeepsItsRateForWhatIsStillLeaving)
{
    PseudoTerminal line;
    CRetransKYR2000_thread relay;
    s_relay_link link = Over(line);
    link.com_rate = 1200;
    relay.SetLink(link);
    relay.start();
    ASSERT_TRUE(WaitFor([&] { return relay.IsUp(); }));
    relay.Stop();

    termios2 mode{};
    ASSERT_EQ(::ioctl(line.Descriptor(), TCGETS2, &mode), 0);
    EXPECT_EQ(mode.c_ospeed, 1200U);
}

TEST(ReceiverRelay, HoldsPacketsWhileDownAndStartsEachConnectionAtAPacket)
{
    const TestClock clock(TestClock::Mode::Running);
    TcpPeer peer(false);
    s_packet_queue buffer(64 << 20);
    CRetrToIpReceiver_thread relay(buffer);
    relay.SetEndpoint({"127.0.0.1", peer.Port()});
    relay.SetSwitch(true);
    relay.start();
    buffer.Push(")held");
    RunEventsFor(100ms);
    peer.Listen();
    EXPECT_EQ(AwaitBytes(peer, 5), ")held");

    // The connection breaks with a packet half written and more waiting.
    peer.SetStalled(true);
    for (int count = 0; count < 1000; ++count)
        buffer.Push(')' + QByteArray(30000, 'x'));
    RunEventsFor(200ms);
    peer.GoAway();
    ASSERT_TRUE(WaitFor([&] { return !relay.IsConnected(); }));
    EXPECT_FALSE(buffer.IsEmpty());

    peer.SetStalled(false);
    peer.Listen();
    EXPECT_TRUE(AwaitBytes(peer, 2).startsWith(")x"));

    relay.SetSwitch(false);
    EXPECT_TRUE(WaitFor([&] { return buffer.IsEmpty(); }));
}

} // namespace
