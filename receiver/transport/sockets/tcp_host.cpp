#include "receiver/transport/sockets/tcp_host.h"

#include "receiver/transport/loop_waker.h"

#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>

#include <limits>

namespace {

// The rest waits in the system. Taken all at once, callers that have already hung up would fill the port.
constexpr int kArrivalsPerPass = 64;

} // namespace

CTcpServerVyx_host::CTcpServerVyx_host(const s_tcp_limits& limits, CLoopWaker& waker)
    : CTcpServerVyx_container(limits, waker)
{
}

CTcpServerVyx_host::~CTcpServerVyx_host() = default;

void CTcpServerVyx_host::ListenOrRecreate(quint16 port, int maxConnections)
{
    const bool recreate = std::exchange(m_recreateRequested, false);
    if (m_server && m_server->serverPort() != port) {
        // Closing would reset the devices that the system has already let in.
        m_server->setMaxPendingConnections(std::numeric_limits<int>::max());
        m_server->waitForNewConnection(0);
        CollectArrivals();
        m_server.reset();
    } else if (m_server && recreate) {
        // Another receiver on this machine tries the port every second, and must not find it closed.
        m_server->pauseAccepting();
        m_server->resumeAccepting();
    }
    const bool hasRoom = port != 0 && SocketCount() < maxConnections;
    if (!m_server && hasRoom)
        Listen(port);
    m_portRefused = !m_server && hasRoom;
}

void CTcpServerVyx_host::Listen(quint16 port)
{
    auto server = std::make_unique<QTcpServer>();
    server->setProxy(QNetworkProxy::NoProxy);
    server->setMaxPendingConnections(kArrivalsPerPass);
    // As many as the system allows. Qt's 50 would turn devices away when hundreds of them come back at once.
    server->setListenBacklogSize(std::numeric_limits<int>::max());
    if (!server->listen(QHostAddress::AnyIPv4, port))
        return;

    QObject::connect(server.get(), &QTcpServer::newConnection, server.get(), [this] { Waker().Wake(); });
    // Qt stops accepting for good after an error, such as running out of descriptors.
    QObject::connect(server.get(), &QTcpServer::acceptError, server.get(), [this] { RequestRecreate(); });
    m_server = std::move(server);
}

void CTcpServerVyx_host::CollectArrivals()
{
    while (QTcpSocket* const socket = m_server->nextPendingConnection()) {
        socket->setParent(nullptr);
        m_arrivals.emplace_back(socket);
    }
}

bool CTcpServerVyx_host::IsListening() const
{
    return m_server != nullptr;
}

SockUids CTcpServerVyx_host::AcceptNewConnections(int maxConnections)
{
    if (m_server)
        CollectArrivals();
    SockUids accepted;
    for (auto& socket : std::exchange(m_arrivals, {})) {
        if (SocketCount() >= maxConnections)
            break;
        const s_sock_info info{.peerAddress = socket->peerAddress(), .peerPort = socket->peerPort()};
        accepted.push_back(NextSockUid());
        AdoptSocket(accepted.back(), std::move(socket), info);
    }
    if (SocketCount() >= maxConnections)
        m_server.reset();
    return accepted;
}

SockUids CTcpServerVyx_host::RestartEntire()
{
    m_server.reset();
    m_arrivals.clear();
    return CloseAllSockets();
}
