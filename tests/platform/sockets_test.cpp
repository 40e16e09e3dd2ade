#include "platform/sockets.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/cut_off.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <netinet/in.h>
#include <netinet/tcp.h>

namespace {

TEST(PeerWatch, AProbeThatGoesUnansweredCountsOnlyForAPeerThatMustAnswer)
{
    TestClock clock;
    QTcpServer server;
    QTcpSocket peer;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    peer.connectToHost(QHostAddress::LocalHost, server.serverPort());
    ASSERT_TRUE(peer.waitForConnected() && server.waitForNewConnection(20000));
    SetCutOff(peer, true);

    const int connection = int(server.nextPendingConnection()->socketDescriptor());
    platform::PeerWatch strict(connection);
    strict.ProbeWhenIdle(true);
    platform::PeerWatch lenient(connection);
    lenient.ProbeWhenIdle(false);
    for (const int period : {TCP_KEEPIDLE, TCP_KEEPINTVL}) {
        const int second = 1;
        ASSERT_EQ(::setsockopt(connection, IPPROTO_TCP, period, &second, sizeof second), 0);
    }
    ASSERT_TRUE(WaitFor([&] {
        EXPECT_FALSE(lenient.HasVanished() || lenient.IsCutOff());
        clock.Advance(10s);
        return strict.HasVanished();
    }));
}

TEST(SelfConnection, LeavesThePortFreeForThePeerThatComesBack)
{
    const quint16 port = FreePort();
    QTcpSocket socket;
    ASSERT_TRUE(socket.bind(QHostAddress::LocalHost, port, QAbstractSocket::DontShareAddress));
    socket.connectToHost(QHostAddress::LocalHost, port);
    ASSERT_TRUE(socket.waitForConnected());
    EXPECT_TRUE(platform::RefuseIfConnectedToItself(socket.socketDescriptor()));
    socket.abort();
    EXPECT_TRUE(QTcpServer().listen(QHostAddress::LocalHost, port));
}

} // namespace
