#pragma once

#include "receiver/transport/sockets/tcp_client_socket.h"
#include "receiver/transport/sockets/tcp_host.h"
#include "receiver/transport/worker_thread.h"

struct s_tcp_endpoint {
    QString host; ///< Clients only.
    quint16 port = 0;
    int maxConnections = 0; ///< Servers only.

    bool operator==(const s_tcp_endpoint&) const = default;
};

/// Settings and hooks common to the TCP client and server threads. A concrete thread derives from one of those two
/// and speaks its protocol in the hooks. Settings may be changed from any thread and take effect at once; hooks run
/// on the worker.
class CTcpServerVyx_thread_xxx : public CWorkerThread {
public:
    s_tcp_limits Limits() const { return m_limits.Get(); }
    /// The time-outs apply to open sockets too, the maximums from the next start.
    void SetLimits(const s_tcp_limits& limits);

    s_tcp_endpoint Endpoint() const { return m_endpoint.Get(); }
    /// A change closes every connection.
    void SetEndpoint(const s_tcp_endpoint& endpoint);

    bool IsSwitchedOn() const { return m_switch; }
    /// Switched off, the thread goes on calling OnLoopStep but holds no socket.
    void SetSwitch(bool on);

protected:
    explicit CTcpServerVyx_thread_xxx(const s_tcp_endpoint& endpoint);

    virtual void OnRunStart() {}
    virtual void OnSwitchChanged() {}
    /// The protocol's work, after the sockets have been read. Runs on every wake-up, and at least once a second.
    virtual void OnLoopStep() {}
    /// Never called with an empty list.
    virtual void OnSocketsClosed(const SockUids&) {}
    /// The loop has ended but the sockets are still open: the last chance to send.
    virtual void OnStopping() {}
    virtual void OnRunDone() {}

    /// From a hook: the next pass is to come no later than this.
    void NextPassWithin(std::chrono::milliseconds delay);

    /// The loop, from its first pass to closing the last socket.
    void RunLoop(CTcpServerVyx_container& sockets);
    /// Opens what the endpoint asks for. Called on every pass while the switch is on.
    virtual void KeepOpen(const s_tcp_endpoint& endpoint) = 0;
    /// Closes all of it; the next KeepOpen must not wait.
    virtual SockUids CloseEverything() = 0;
    void ReportClosed(const SockUids& closed);

private:
    s_MutexedValue<s_tcp_limits> m_limits;
    s_MutexedValue<s_tcp_endpoint> m_endpoint;
    std::atomic<bool> m_switch = false;
    std::chrono::milliseconds m_nextWait{};
};

/// Keeps one connection to the endpoint, trying once a second.
class CTcpServerVyx_thread_CLIENT : public CTcpServerVyx_thread_xxx {
public:
    explicit CTcpServerVyx_thread_CLIENT(std::chrono::milliseconds connectTimeout = 8s);

    /// From any thread.
    bool IsConnected() const { return m_connected; }

protected:
    virtual void OnConnected() {}

    /// For all hooks but OnRunStart and OnRunDone.
    CTcpServerVyx_client_socket& Connection() { return *m_connection; }

private:
    void run() final;
    void KeepOpen(const s_tcp_endpoint& endpoint) final;
    SockUids CloseEverything() final;
    void Connect(const s_tcp_endpoint& endpoint);

    const std::chrono::milliseconds m_connectTimeout;
    std::optional<CTcpServerVyx_client_socket> m_connection;
    s_TickTimer m_connectTimer;
    std::atomic<bool> m_connected = false;
};

/// Listens on the endpoint's port and holds up to its maximum of connections.
class CTcpServerVyx_thread_SERVER : public CTcpServerVyx_thread_xxx {
public:
    CTcpServerVyx_thread_SERVER();

    /// From any thread.
    bool IsListening() const { return m_listening; }
    bool IsPortRefused() const { return m_portRefused; }

protected:
    /// Never called with an empty list.
    virtual void OnSocketsAccepted(const SockUids&) {}
    /// The connections whose places newcomers may take when the port is full, the oldest first.
    virtual const std::set<SOCK_UID>& SocketsThatGiveWay() const;
    /// One of those is about to be closed.
    virtual void OnGivingWay(SOCK_UID) {}

    /// For all hooks but OnRunStart and OnRunDone.
    CTcpServerVyx_host& Host() { return *m_host; }

private:
    bool HoldsManySockets() const final { return true; }
    void run() final;
    void KeepOpen(const s_tcp_endpoint& endpoint) final;
    SockUids CloseEverything() final;
    void MakeRoom(int maxConnections);

    std::optional<CTcpServerVyx_host> m_host;
    s_TickTimer m_listenTimer;
    s_TickTimer m_recreateTimer;
    std::atomic<bool> m_listening = false;
    std::atomic<bool> m_portRefused = false;
};
