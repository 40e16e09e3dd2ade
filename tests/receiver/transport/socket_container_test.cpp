#include "platform/sockets.h"
#include "receiver/transport/loop_waker.h"
#include "receiver/transport/sockets/tcp_client_socket.h"
#include "receiver/transport/sockets/tcp_host.h"
#include "tests/support/free_port.h"
#include "tests/support/self_connection.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTcpServer>
#include <QTcpSocket>

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr int kMaxConnections = 2;
constexpr s_tcp_limits kLimits{.receiveMaximum = 16, .sendMaximum = 100000};

/// The system's number of the socket that listens on the port.
QByteArray ListenerOn(quint16 port)
{
    constexpr int kSocketColumn = 9;
    const QByteArray listening = QString::asprintf(":%04X 00000000:0000 0A ", port).toLatin1();
    QFile sockets("/proc/self/net/tcp");
    EXPECT_TRUE(sockets.open(QIODevice::ReadOnly));
    const QByteArrayList lines = sockets.readAll().split('\n');
    const auto found = std::ranges::find_if(lines, [&](const auto& line) { return line.contains(listening); });
    return found == lines.end() ? QByteArray() : found->simplified().split(' ').value(kSocketColumn);
}

class HostTest : public testing::Test {
protected:
    void SetUp() override
    {
        host.ListenOrRecreate(port, kMaxConnections);
        ASSERT_TRUE(host.IsListening());
    }

    static bool Dial(QTcpSocket& peer, quint16 port)
    {
        peer.connectToHost(QHostAddress::LocalHost, port);
        return peer.waitForConnected();
    }

    SOCK_UID Accept(QTcpSocket& peer)
    {
        EXPECT_TRUE(Dial(peer, port));
        SockUids accepted;
        EXPECT_TRUE(WaitFor([&] { return !(accepted = host.AcceptNewConnections(kMaxConnections)).empty(); }));
        return accepted.at(0);
    }

    bool Buffers(SOCK_UID uid, size_t count)
    {
        return WaitFor([&] {
            host.ReadAllSockets();
            return host.ReceivedSize(uid) == count;
        });
    }

    TestClock clock;
    CLoopWaker waker;
    CTcpServerVyx_host host{kLimits, waker};
    const quint16 port = FreePort();
    QTcpSocket device;
};

TEST_F(HostTest, CountsTrafficInBothDirections)
{
    const SOCK_UID uid = Accept(device);
    device.write("hello");
    ASSERT_TRUE(Buffers(uid, 5));
    EXPECT_EQ(host.WriteToSock(uid, "ack"), 3);
    EXPECT_EQ(host.WriteToSock(uid + 1, "ack"), -1);
    ASSERT_TRUE(WaitFor([&] { return device.bytesAvailable() == 3; }));

    const s_sock_info info = host.GetSockInfo(uid).value();
    EXPECT_EQ(info.bytesReceived, 5u);
    EXPECT_EQ(info.bytesSent, 3u);
    EXPECT_EQ(info.peerAddress, QHostAddress(QHostAddress::LocalHost));
    EXPECT_EQ(info.peerPort, device.localPort());
}

TEST_F(HostTest, DeviceThatHangsUpStaysUntilItsBytesHaveBeenSeen)
{
    const SOCK_UID uid = Accept(device);
    device.write("0123456789abcdefREST");
    device.disconnectFromHost();
    ASSERT_TRUE(WaitFor([&] { return !host.IsConnected(uid); }));
    EXPECT_TRUE(host.CloseDeadSockets().empty());

    host.ReadAllSockets();
    EXPECT_EQ(host.TakeSocketsWithNews(), std::set{uid});
    EXPECT_EQ(host.ViewReceived(uid), "0123456789abcdef");
    EXPECT_TRUE(host.CloseDeadSockets().empty());
    EXPECT_EQ(host.PeekReceived(uid), "0123456789abcdef");
    host.DropReceived(uid, 16);
    EXPECT_TRUE(host.TakeSocketsWithNews().empty());
    EXPECT_TRUE(host.CloseDeadSockets().empty());

    host.ReadAllSockets();
    EXPECT_EQ(host.WriteToSock(uid, "ack"), -1);
    EXPECT_EQ(host.PeekReceived(uid), "REST");
    EXPECT_EQ(host.CloseDeadSockets(), SockUids{uid});
    EXPECT_FALSE(host.GetSockInfo(uid));
    EXPECT_TRUE(host.TakeSocketsWithNews().empty());
}

TEST_F(HostTest, DeviceThatSpokeAndLeftBeforeItWasAcceptedIsReadAndRemoved)
{
    ASSERT_TRUE(Dial(device, port));
    device.write("alarm");
    device.disconnectFromHost();
    // Usually long enough for all of it to be over, so that no signal follows the acceptance.
    RunEventsFor(100ms);
    SockUids accepted;
    ASSERT_TRUE(WaitFor([&] { return !(accepted = host.AcceptNewConnections(kMaxConnections)).empty(); }));

    ASSERT_TRUE(Buffers(accepted[0], 5));
    host.DropReceived(accepted[0]);
    EXPECT_TRUE(WaitFor([&] { return host.CloseDeadSockets() == accepted; }));
}

TEST_F(HostTest, FailedAnswerDoesNotCostReceivedBytes)
{
    const SOCK_UID uid = Accept(device);
    const QByteArray backlog = QByteArray("alarm").repeated(16000); // More than Qt takes from the system.
    device.write(backlog);
    ASSERT_TRUE(WaitFor([&] {
        return device.bytesToWrite() == 0 && platform::WaitUntilConfirmed(device.socketDescriptor(), 0ms) == 0;
    }));
    RunEventsFor(100ms);
    device.abort();

    QElapsedTimer limit;
    limit.start();
    while (host.WriteToSock(uid, "ack") > 0)
        ASSERT_FALSE(limit.hasExpired(20000));
    QByteArray received;
    while (host.CloseDeadSockets().empty()) {
        host.ReadAllSockets();
        received += host.PeekReceived(uid);
        host.DropReceived(uid);
    }
    EXPECT_TRUE(received == backlog) << received.size();
}

TEST_F(HostTest, WebPageIsClosedAndNothingOfItIsRead)
{
    const SOCK_UID uid = Accept(device);
    device.write("GET /alarm");
    ASSERT_TRUE(WaitFor([&] {
        host.ReadAllSockets();
        return host.CloseDeadSockets() == SockUids{uid};
    }));
}

TEST_F(HostTest, WritesToAPeerThatNeverReadsAreBounded)
{
    device.setReadBufferSize(1);
    const SOCK_UID uid = Accept(device);
    const QByteArray block(10000, 'x');
    for (int written = 0; host.WriteToSock(uid, block) > 0; ++written)
        ASSERT_LT(written, 10000);
    EXPECT_TRUE(host.IsConnected(uid));
    EXPECT_GE(host.UnsentBytes(uid), kLimits.sendMaximum);
    EXPECT_LT(host.UnsentBytes(uid), kLimits.sendMaximum + block.size());
}

TEST_F(HostTest, TimersTellStuckBytesFromASilentPeer)
{
    const SOCK_UID uid = Accept(device);
    clock.Advance(59s);
    EXPECT_FALSE(host.GetSockTimersState(uid).stale);
    EXPECT_EQ(host.GetSockTimersState(uid).stalePercent, 0);
    EXPECT_EQ(host.GetSockTimersState(uid).silencePercent, 98);

    device.write("ab");
    ASSERT_TRUE(Buffers(uid, 2));
    clock.Advance(4s);
    device.write("c");
    ASSERT_TRUE(Buffers(uid, 3));
    EXPECT_FALSE(host.GetSockTimersState(uid).stale);
    EXPECT_EQ(host.GetSockTimersState(uid).stalePercent, 80);
    clock.Advance(2s);
    EXPECT_TRUE(host.GetSockTimersState(uid).stale);
    EXPECT_EQ(host.GetSockTimersState(uid).stalePercent, 100);
    EXPECT_FALSE(host.GetSockTimersState(uid).silent);
    host.DropReceived(uid, 1);
    EXPECT_FALSE(host.GetSockTimersState(uid).stale);

    clock.Advance(59s);
    EXPECT_TRUE(host.GetSockTimersState(uid).silent);
    host.RestartSilenceTimer(uid);
    EXPECT_FALSE(host.GetSockTimersState(uid).silent);

    host.ApplyTimeouts({.silenceTimeout = 2s});
    clock.Advance(3s);
    EXPECT_TRUE(host.GetSockTimersState(uid).silent);
}

TEST_F(HostTest, FullHostListensAgainOnceThereIsRoom)
{
    QTcpSocket second, third;
    const SOCK_UID first = Accept(device);
    EXPECT_GT(Accept(second), first);
    host.ListenOrRecreate(port, kMaxConnections);
    EXPECT_FALSE(Dial(third, port));

    device.abort();
    ASSERT_TRUE(WaitFor([&] { return !host.CloseDeadSockets().empty(); }));
    host.ListenOrRecreate(port, kMaxConnections);
    Accept(third);
}

TEST_F(HostTest, ReopeningThePortLosesNoConnection)
{
    ASSERT_TRUE(Dial(device, port));
    host.RequestRecreate();
    host.ListenOrRecreate(port, kMaxConnections);
    SockUids accepted;
    ASSERT_TRUE(WaitFor([&] { return !(accepted = host.AcceptNewConnections(kMaxConnections)).empty(); }));

    const quint16 otherPort = FreePort();
    host.ListenOrRecreate(otherPort, kMaxConnections);
    QTcpSocket late;
    EXPECT_FALSE(Dial(late, port));
    EXPECT_TRUE(Dial(late, otherPort));
    EXPECT_EQ(host.WriteToSock(accepted[0], "still here"), 10);
}

TEST_F(HostTest, NeverLetsGoOfItsPortAndAcceptsAgainAfterAShortageOfDescriptors)
{
    const QByteArray listener = ListenerOn(port);
    ASSERT_TRUE(Dial(device, port));
    rlimit usual{};
    ::getrlimit(RLIMIT_NOFILE, &usual);
    const int nextDescriptor = ::dup(STDOUT_FILENO);
    ::close(nextDescriptor);
    const rlimit noMore{static_cast<rlim_t>(nextDescriptor), usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &noMore);
    QCoreApplication::processEvents();
    ::setrlimit(RLIMIT_NOFILE, &usual);

    host.RequestRecreate();
    host.ListenOrRecreate(port, kMaxConnections);
    EXPECT_TRUE(WaitFor([&] { return !host.AcceptNewConnections(kMaxConnections).empty(); }));
    EXPECT_EQ(ListenerOn(port), listener);
}

TEST_F(HostTest, CrowdIsTakenInByPartsAndNobodyOfItIsLostWhenThePortChanges)
{
    constexpr int kCrowd = 200;
    std::deque<QTcpSocket> crowd(kCrowd);
    for (QTcpSocket& peer : crowd)
        ASSERT_TRUE(Dial(peer, port));
    SockUids first;
    ASSERT_TRUE(WaitFor([&] { return !(first = host.AcceptNewConnections(kCrowd)).empty(); }));
    EXPECT_LT(first.size(), kCrowd / 2U);

    host.ListenOrRecreate(FreePort(), kCrowd);
    host.AcceptNewConnections(kCrowd);
    EXPECT_EQ(host.SocketCount(), kCrowd);
}

TEST_F(HostTest, TakenPortIsTriedAgain)
{
    CTcpServerVyx_host rival(kLimits, waker);
    rival.ListenOrRecreate(port, 1);
    EXPECT_FALSE(rival.IsListening());
    host.RestartEntire();
    rival.ListenOrRecreate(port, 1);
    EXPECT_TRUE(rival.IsListening());
}

TEST(ClientSocket, HopelessAttemptsEndWithoutWaitingForTheTimeout)
{
    const TestClock frozen;
    CLoopWaker waker;
    CTcpServerVyx_client_socket client({}, waker);
    EXPECT_FALSE(client.ConnectToHostWait("127.0.0.1", FreePort(), 8s));
    EXPECT_FALSE(client.ConnectToHostWait("localhost", FreePort(), 8s));
    EXPECT_FALSE(client.ConnectToHostWait("", 80, 8s));
    EXPECT_FALSE(client.ConnectToHostWait("localhost", 0, 8s));
    EXPECT_EQ(client.SocketCount(), 0);
    EXPECT_FALSE(client.Write("x"));
}

TEST(ClientSocket, DoesNotTakeItselfForItsPeer)
{
    CLoopWaker waker;
    CTcpServerVyx_client_socket client({}, waker);
    EXPECT_TRUE(
        RefusesToConnectToItself([&](quint16 port) { return client.ConnectToHostWait("127.0.0.1", port, 8s); }));
}

TEST(ClientSocket, ItsPeerMayGreetItAsABrowserWould)
{
    QTcpServer station;
    ASSERT_TRUE(station.listen(QHostAddress::LocalHost));
    CLoopWaker waker;
    CTcpServerVyx_client_socket client({}, waker);
    ASSERT_TRUE(client.ConnectToHostWait("localhost", station.serverPort(), 20s));
    ASSERT_TRUE(WaitFor([&] { return station.hasPendingConnections(); }));
    station.nextPendingConnection()->write("GET /");
    EXPECT_TRUE(WaitFor([&] {
        client.ReadAllSockets();
        return client.ReceivedSize(client.Uid()) == 5;
    }));
}

TEST(ClientSocket, StalledPeerIsNoticedAndFlushedLater)
{
    QTcpServer station;
    ASSERT_TRUE(station.listen(QHostAddress::LocalHost));
    CLoopWaker waker;
    CTcpServerVyx_client_socket client({}, waker);
    station.pauseAccepting();
    ASSERT_TRUE(client.ConnectToHostWait("localhost", station.serverPort(), 20s));

    qint64 written = 0;
    for (; client.KeepsUp(); written += 4096)
        ASSERT_TRUE(client.Write(QByteArray(4096, 'x')));
    EXPECT_GT(client.WaitForDelivery(client.Uid(), 50ms), 0);

    station.resumeAccepting();
    ASSERT_TRUE(WaitFor([&] { return client.WaitForDelivery(client.Uid(), 0ms) == 0; }));
    client.CloseAllSockets();
    QTcpSocket* const peer = station.nextPendingConnection();
    EXPECT_TRUE(WaitFor([&] { return peer->bytesAvailable() == written; }));
}

} // namespace
