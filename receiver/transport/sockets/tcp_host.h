#pragma once

#include "receiver/transport/sockets/socket_container.h"

#include <deque>

class QTcpServer;

/// A socket container that listens on all IPv4 addresses and accepts.
class CTcpServerVyx_host : public CTcpServerVyx_container {
public:
    CTcpServerVyx_host(const s_tcp_limits& limits, CLoopWaker& waker);
    ~CTcpServerVyx_host();

    /// Brings the listening socket in line with the port; 0 closes it. Nothing is opened while the container is
    /// full. Call it every second: that retries a port that was taken, and listens again once there is room.
    void ListenOrRecreate(quint16 port, int maxConnections);
    /// Makes the next ListenOrRecreate accept afresh, without letting go of the port.
    void RequestRecreate() { m_recreateRequested = true; }
    bool IsListening() const;
    /// The port could not be opened: most likely another program has it.
    bool IsPortRefused() const { return m_portRefused; }

    /// Registers the connections that have come in and refuses those beyond the maximum. A full container
    /// stops listening. Call it on every pass.
    SockUids AcceptNewConnections(int maxConnections);

    /// Closes the listening socket and every connection.
    SockUids RestartEntire();

private:
    void Listen(quint16 port);
    void CollectArrivals();

    std::unique_ptr<QTcpServer> m_server; ///< Exists only while it listens.
    std::deque<std::unique_ptr<QTcpSocket>> m_arrivals;
    bool m_recreateRequested = false;
    bool m_portRefused = false;
};
