#include "tests/support/self_connection.h"

#include <QScopeGuard>
#include <QTcpServer>
#include <QTcpSocket>

namespace {

constexpr int kMostAttempts = 1000000;

bool refusalLogged = false;

/// One of those that the system gives to outgoing connections.
quint16 OutgoingPort()
{
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    QTcpSocket socket;
    socket.connectToHost(server.serverAddress(), server.serverPort());
    socket.waitForConnected();
    return socket.localPort();
}

} // namespace

bool RefusesToConnectToItself(const std::function<bool(quint16 port)>& connectTo)
{
    refusalLogged = false;
    const QtMessageHandler before =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
            refusalLogged = refusalLogged || text.contains("has reached itself");
        });
    const auto restore = qScopeGuard([before] { qInstallMessageHandler(before); });

    const quint16 port = OutgoingPort();
    for (int attempt = 0; attempt < kMostAttempts && !refusalLogged; ++attempt) {
        if (connectTo(port))
            return false;
    }
    return refusalLogged;
}
