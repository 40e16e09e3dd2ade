#include "platform/sockets.h"
#include "tests/support/free_port.h"

#include <QTcpServer>
#include <QTcpSocket>

namespace {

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
