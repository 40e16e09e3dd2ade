#include "station/network/engine/socket_engine.h"
#include "tests/station/network/link_peer.h"
#include "tests/support/free_port.h"
#include "tests/support/self_connection.h"
#include "tests/support/test_clock.h"

#include <QCoreApplication>
#include <QTcpServer>

#include <gtest/gtest.h>

namespace {

constexpr int kMiB = 1024 * 1024;

struct SocketEngine : testing::Test {
    SocketEngine()
    {
        QObject::connect(&engine, &C_SOCKET_native_link::Opened, [this](auto opened) { key = opened; });
        QObject::connect(&engine, &C_SOCKET_native_link::Received, [this](auto, auto bytes) { received += bytes; });
        QObject::connect(&engine, &C_SOCKET_native_link::Closed, [this] { receivedAtClose = received; });
    }

    void Accept(LinkPeer& newcomer, int limit = 1)
    {
        key = kNoConnection;
        engine.Listen(port, limit);
        ASSERT_TRUE(newcomer.TryConnect(port));
        ASSERT_TRUE(WaitFor([&] { return key != kNoConnection; }));
    }

    TestClock clock;
    const quint16 port = FreePort();
    s_native_conn_key key = kNoConnection;
    QByteArray received;
    std::optional<QByteArray> receivedAtClose;
    C_SOCKET_native_link engine{{}};
    LinkPeer peer;
};

TEST_F(SocketEngine, AWebPageIsClosedUnread)
{
    Accept(peer);
    peer.Send("GET /alarm");
    ASSERT_TRUE(WaitFor([&] { return receivedAtClose.has_value(); }));
    EXPECT_EQ(received, "");
}

TEST_F(SocketEngine, ListensOnlyBelowTheClientLimit)
{
    LinkPeer second;
    LinkPeer third;
    Accept(peer, 2);
    const auto firstKey = key;
    Accept(second, 2);
    EXPECT_GT(key, firstKey);
    EXPECT_FALSE(third.TryConnect(port));

    engine.CloseConnection(firstKey);
    EXPECT_TRUE(third.TryConnect(port));
    EXPECT_TRUE(peer.WaitUntilDropped());
    EXPECT_TRUE(second.IsConnected());
}

TEST_F(SocketEngine, TakesABusyPortOnceItIsFree)
{
    QTcpServer squatter;
    ASSERT_TRUE(squatter.listen(QHostAddress::AnyIPv4, port));
    engine.Listen(port, 1);
    EXPECT_FALSE(engine.ListenerIsOpen());
    squatter.close();
    clock.Advance(500ms);
    EXPECT_TRUE(engine.ListenerIsOpen());
    engine.Listen(0, 1);
    EXPECT_FALSE(engine.ListenerIsOpen());
}

TEST_F(SocketEngine, DeliversWhatHadArrivedWhenAWriteFails)
{
    Accept(peer);
    const QByteArray lastWords(30000, 'a');
    peer.Send(lastWords);
    peer.abort();
    // The first write draws a reset and the second one fails, both before the engine has read anything.
    const auto write = [&] {
        engine.SendToClient(key, "x");
        engine.findChild<QTcpSocket*>()->flush();
    };
    write();
    write();
    ASSERT_TRUE(WaitFor([&] { return receivedAtClose.has_value(); }));
    EXPECT_EQ(receivedAtClose->size(), lastWords.size());
}

TEST_F(SocketEngine, KeepsBytesForASlowPeerAndClosesOneBeyondTheCap)
{
    Accept(peer);
    peer.StopReading();
    QByteArray sent;
    for (char filler = 0; engine.SendRoom(key) >= kMiB / 2; ++filler) {
        sent += QByteArray(kMiB / 2, filler);
        ASSERT_TRUE(engine.SendToClient(key, sent.right(kMiB / 2)));
        RunEventsFor(5ms);
    }
    EXPECT_LT(engine.GetConnInfo(key)->info.bytesSent, std::uint64_t(sent.size()));
    peer.setReadBufferSize(0);
    EXPECT_TRUE(peer.Receive(sent.size()) == sent);
    EXPECT_EQ(engine.GetConnInfo(key)->TrafficText(), QString("+0/-%1").arg(sent.size()));

    EXPECT_FALSE(engine.SendToClient(key, QByteArray(kMiB + 1, 'x')));
    EXPECT_FALSE(engine.SendToClient(key, "would follow a gap"));
    EXPECT_TRUE(peer.WaitUntilDropped());
    EXPECT_EQ(peer.bytesAvailable(), 0);
}

TEST_F(SocketEngine, ShowsTrafficAndDropsASilentPeer)
{
    Accept(peer);
    clock.Advance(20s);
    peer.Send("abc");
    ASSERT_TRUE(WaitFor([&] { return received == "abc" && !engine.GetConnInfo(key)->info.hostName.isEmpty(); }));
    const ConnectionState shown = engine.Snapshot().at(key);
    EXPECT_TRUE(shown.ConnectionText().startsWith(QString("uid %1/ 127.0.0.1:%2 <").arg(key).arg(peer.localPort())));
    EXPECT_EQ(shown.RateToColour(TrafficDirection::Received), 255U << 8);
    EXPECT_EQ(shown.RateToColour(TrafficDirection::Sent), 50U);
    clock.Advance(800ms);
    EXPECT_EQ(shown.RateToColour(TrafficDirection::Received), 210U << 8);

    engine.TouchClient(key, C_SOCKET_native_link::IdleTimer::Tail);
    clock.Advance(2500ms);
    EXPECT_EQ(engine.GetConnInfo(key)->TimerText(), "tail<50%/0/5000> traf<11%/0/30000>");
    clock.Advance(26s);
    EXPECT_FALSE(receivedAtClose);
    clock.Advance(1s);
    EXPECT_TRUE(receivedAtClose);
}

TEST_F(SocketEngine, NewPeriodsRestartOnlyTheTimersThatChange)
{
    Accept(peer);
    clock.Advance(2500ms);
    engine.SetIdleTimeout({.tail = 5s, .traf = 10s});
    EXPECT_EQ(engine.GetConnInfo(key)->TimerText(), "tail<50%/0/5000> traf<0%/0/10000>");
}

TEST_F(SocketEngine, ConnectsOnlyWhenTheServerIsThereWhichMayGreetItAsABrowserWould)
{
    C_SOCKET_native_link client{{}};
    QByteArray greeting;
    QObject::connect(&client, &C_SOCKET_native_link::Received, [&](auto, auto bytes) { greeting += bytes; });
    bool failed = false;
    QObject::connect(&client, &C_SOCKET_native_link::ConnectFailed, [&] { failed = true; });
    client.Connect("127.0.0.1", port, 10s);
    ASSERT_TRUE(WaitFor([&] { return failed; }));
    EXPECT_TRUE(client.GetClients().empty());

    engine.Listen(port, 1);
    client.Connect("localhost", port, 10s);
    ASSERT_TRUE(WaitFor([&] { return client.GetClients().size() == 1; }));
    engine.SendToClient(key, "GET /");
    ASSERT_TRUE(WaitFor([&] { return greeting == "GET /"; }));
    client.SendToClient(client.GetClients().front(), "goodbye");
    client.Flush(1s);
    client.Shutdown();
    ASSERT_TRUE(WaitFor([&] { return receivedAtClose.has_value(); }));
    EXPECT_EQ(*receivedAtClose, "goodbye");
}

TEST_F(SocketEngine, DoesNotTakeItselfForItsServer)
{
    EXPECT_TRUE(RefusesToConnectToItself([](quint16 deadPort) {
        C_SOCKET_native_link client{{}};
        client.Connect("127.0.0.1", deadPort, 10s);
        while (client.IsConnecting())
            QCoreApplication::processEvents();
        return !client.GetClients().empty();
    }));
}

} // namespace
