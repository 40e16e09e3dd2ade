#include "tests/support/free_port.h"

#include <QRandomGenerator>
#include <QTcpSocket>
#include <QUdpSocket>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdio>

namespace {

// Below the range from which the system picks the local ports of outgoing connections.
constexpr int kFirstPort = 12000;
constexpr int kLastPort = 32000;

/// Claims a port among test processes with an abstract socket name, which stays taken until this process ends.
bool Claim(quint16 port)
{
    sockaddr_un name{.sun_family = AF_UNIX, .sun_path = {}};
    std::snprintf(name.sun_path + 1, sizeof name.sun_path - 1, "zorvan-test-port-%u", port);
    const int claim = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (::bind(claim, reinterpret_cast<const sockaddr*>(&name), sizeof name) == 0)
        return true;
    ::close(claim);
    return false;
}

/// Not even by the closed connections of a finished test. For a minute they let others listen on their port, but not
/// connect from it.
bool IsUnused(quint16 port)
{
    return QTcpSocket().bind(port, QAbstractSocket::DontShareAddress) && QUdpSocket().bind(port);
}

} // namespace

quint16 FreePort()
{
    for (int attempt = 0; attempt < 1000; ++attempt) {
        const auto port = static_cast<quint16>(QRandomGenerator::global()->bounded(kFirstPort, kLastPort));
        if (Claim(port) && IsUnused(port))
            return port;
    }
    qFatal("no free port");
}
