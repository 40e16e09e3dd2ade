#include "receiver/transport/sockets/tcp_threads.h"
#include "tests/support/free_port.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QCryptographicHash>
#include <QTcpServer>
#include <QTcpSocket>

#include <gtest/gtest.h>

namespace {

/// Consumes a small piece per pass.
class SlowServer : public CTcpServerVyx_thread_SERVER {
public:
    ~SlowServer() override { Stop(); }

    QCryptographicHash digest{QCryptographicHash::Md5};
    std::atomic<size_t> mostBuffered = 0;
    std::atomic<int> accepted = 0, closed = 0, passes = 0;

private:
    void OnSocketsAccepted(const SockUids& uids) override { accepted += static_cast<int>(uids.size()); }
    void OnSocketsClosed(const SockUids& uids) override { closed += static_cast<int>(uids.size()); }

    void OnLoopStep() override
    {
        ++passes;
        for (const SOCK_UID uid : Host().GetAllSockUids()) {
            mostBuffered = std::max(mostBuffered.load(), Host().ReceivedSize(uid));
            const QByteArray piece = Host().PeekReceived(uid, 4096);
            digest.addData(piece);
            Host().DropReceived(uid, static_cast<size_t>(piece.size()));
        }
    }
};

/// Sends what is queued, and a farewell when it stops.
class QueueClient : public CTcpServerVyx_thread_CLIENT {
public:
    explicit QueueClient(s_LockedQueue<QByteArray>& queue) : m_queue(queue) { WakeOnPush(queue); }
    ~QueueClient() override { Stop(); }

    s_LockedQueue<SOCK_UID> closed{100};

private:
    void OnSocketsClosed(const SockUids& uids) override { closed.PushAll(uids); }
    void OnStopping() override { Connection().Write("bye"); }

    void OnLoopStep() override
    {
        while (Connection().KeepsUp() && !m_queue.IsEmpty())
            Connection().Write(*m_queue.TakeOldest());
    }

    s_LockedQueue<QByteArray>& m_queue;
};

QTcpSocket* NextConnection(QTcpServer& server)
{
    if (!WaitFor([&] { return server.hasPendingConnections(); }))
        throw std::runtime_error("nobody connected");
    return server.nextPendingConnection();
}

bool Receives(QTcpSocket* socket, const QByteArray& expected)
{
    return WaitFor([&] { return socket->bytesAvailable() >= expected.size(); }) && socket->readAll() == expected;
}

bool IsHungUp(QTcpSocket* socket)
{
    return WaitFor([&] { return socket->state() == QAbstractSocket::UnconnectedState; });
}

// The clock stands still in these tests, so whatever happens was caused by a wake-up and not by a periodic pass.

TEST(ServerThread, SlowConsumerGetsEveryByteOfAPeerThatHangsUp)
{
    const TestClock frozen;
    const quint16 port = FreePort();
    SlowServer server;
    server.SetLimits({.receiveMaximum = 100000});
    server.SetEndpoint({{}, port, 1});
    server.SetSwitch(true);
    server.start();
    ASSERT_TRUE(WaitFor([&] { return server.IsListening(); }));

    QByteArray bytes;
    for (int i = 0; bytes.size() < 20 << 20; ++i)
        bytes += QByteArray::number(i);
    QTcpSocket peer;
    peer.connectToHost(QHostAddress::LocalHost, port);
    ASSERT_TRUE(peer.waitForConnected());
    peer.write(bytes);
    peer.disconnectFromHost();

    ASSERT_TRUE(WaitFor([&] { return server.closed == 1; }, 60s));
    EXPECT_EQ(server.digest.result(), QCryptographicHash::hash(bytes, QCryptographicHash::Md5));
    EXPECT_LE(server.mostBuffered, 100000u);
}

TEST(ServerThread, SleepsWhenIdleAndFollowsItsSettings)
{
    TestClock clock;
    const quint16 port = FreePort();
    SlowServer server;
    server.SetEndpoint({{}, port, 300});
    server.SetSwitch(true);
    server.start();
    ASSERT_TRUE(WaitFor([&] { return server.IsListening(); }));

    std::vector<QTcpSocket> devices(200);
    for (auto& device : devices)
        device.connectToHost(QHostAddress::LocalHost, port);
    ASSERT_TRUE(WaitFor([&] { return server.accepted == 200; }));

    const int passesBefore = server.passes;
    clock.Advance(61s);
    ASSERT_TRUE(WaitFor([&] { return server.passes > passesBefore; }));
    RunEventsFor(100ms);
    EXPECT_LT(server.passes, passesBefore + 5);
    EXPECT_EQ(server.closed, 0);

    server.SetEndpoint({{}, FreePort(), 300});
    EXPECT_TRUE(WaitFor([&] { return server.closed == 200 && server.IsListening(); }));
    server.SetSwitch(false);
    EXPECT_TRUE(WaitFor([&] { return !server.IsListening(); }));
}

class ClientThread : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(station.listen(QHostAddress::LocalHost)); }

    void Start(quint16 port)
    {
        client.SetEndpoint({"127.0.0.1", port});
        client.SetSwitch(true);
        client.start();
    }

    TestClock clock;
    QTcpServer station;
    s_LockedQueue<QByteArray> queue{100};
    QueueClient client{queue};
};

TEST_F(ClientThread, PushWakesItAndStoppingLetsItFinish)
{
    Start(station.serverPort());
    QTcpSocket* const link = NextConnection(station);
    for (int round = 0; round < 50; ++round) {
        queue.Push(QByteArray::number(round));
        ASSERT_TRUE(Receives(link, QByteArray::number(round)));
    }
    client.Stop();
    EXPECT_TRUE(Receives(link, "bye"));
    EXPECT_FALSE(client.IsConnected());

    client.start();
    queue.Push("again");
    EXPECT_TRUE(Receives(NextConnection(station), "again"));
}

TEST_F(ClientThread, ReconnectsOncePerSecond)
{
    Start(station.serverPort());
    QTcpSocket* const link = NextConnection(station);
    ASSERT_TRUE(WaitFor([&] { return client.IsConnected(); }));
    link->abort();
    ASSERT_TRUE(WaitFor([&] { return client.closed.Size() == 1; }));
    EXPECT_FALSE(client.IsConnected());

    queue.Push("kept");
    RunEventsFor(100ms);
    EXPECT_FALSE(station.hasPendingConnections());
    clock.Advance(1100ms);
    EXPECT_TRUE(Receives(NextConnection(station), "kept"));
}

TEST_F(ClientThread, FollowsItsEndpointAndSwitchUnderOneIdentifier)
{
    Start(station.serverPort());
    QTcpSocket* const first = NextConnection(station);
    ASSERT_TRUE(WaitFor([&] { return client.IsConnected(); }));

    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    client.SetEndpoint({"127.0.0.1", other.serverPort()});
    EXPECT_TRUE(IsHungUp(first));
    QTcpSocket* const second = NextConnection(other);
    ASSERT_TRUE(WaitFor([&] { return client.IsConnected(); }));

    client.SetSwitch(false);
    EXPECT_TRUE(IsHungUp(second));
    client.Stop();
    const SockUids closed = client.closed.Take();
    ASSERT_EQ(closed.size(), 2u);
    EXPECT_EQ(closed[0], closed[1]);
}

TEST_F(ClientThread, StoppingEndsAnUnansweredAttempt)
{
    // A listener whose backlog is full leaves further callers without an answer.
    station.pauseAccepting();
    std::vector<QTcpSocket> callers(60);
    for (auto& caller : callers)
        caller.connectToHost(QHostAddress::LocalHost, station.serverPort());

    Start(station.serverPort());
    RunEventsFor(100ms);
    EXPECT_FALSE(client.IsConnected());
    client.RequestStop();
    EXPECT_TRUE(client.wait(20000));
}

} // namespace
