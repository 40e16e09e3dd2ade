#include "platform/sockets.h"
#include "tests/support/free_port.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <linux/filter.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace {

/// As some small network stacks do, the connection takes no notice of packets without data.
void IgnoreProbes(const QTcpSocket& connection)
{
    constexpr quint32 kHeaderSizeAt = 12;
    sock_filter steps[] = {BPF_STMT(BPF_LD | BPF_B | BPF_ABS, kHeaderSizeAt),
                           BPF_STMT(BPF_ALU | BPF_RSH | BPF_K, 4),
                           BPF_STMT(BPF_ALU | BPF_LSH | BPF_K, 2),
                           BPF_STMT(BPF_MISC | BPF_TAX, 0),
                           BPF_STMT(BPF_LD | BPF_W | BPF_LEN, 0),
                           BPF_STMT(BPF_ALU | BPF_SUB | BPF_X, 0),
                           BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, 0, 1, 0),
                           BPF_STMT(BPF_RET | BPF_K, 0xFFFF),
                           BPF_STMT(BPF_RET | BPF_K, 0)};
    const sock_fprog filter{std::size(steps), steps};
    ASSERT_EQ(::setsockopt(int(connection.socketDescriptor()), SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter),
              0);
}

TEST(PeerWatch, AProbeThatGoesUnansweredCountsOnlyForAPeerThatMustAnswer)
{
    TestClock clock;
    QTcpServer server;
    QTcpSocket peer;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    peer.connectToHost(QHostAddress::LocalHost, server.serverPort());
    ASSERT_TRUE(peer.waitForConnected() && server.waitForNewConnection(20000));
    IgnoreProbes(peer);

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
