#pragma once

#include "receiver/devices/device_intake.h"
#include "receiver/transport/sockets/tcp_threads.h"

/// TCP device server 1..6. It follows its entry of the published settings by itself, and idles while that is off.
/// It keeps the session table and writes what its out-queue holds to the devices. `shared` and `sessions` must outlive
/// it.
class C_TCP_devices_server_thread : public CTcpServerVyx_thread_SERVER {
public:
    static constexpr int kMaxConnections = 2000;

    C_TCP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index,
                                QObject* parent = nullptr);
    ~C_TCP_devices_server_thread() override;

    // From any thread, like IsListening.
    int AliveCounter() const { return m_intake.AliveCounter(); }
    int SocketCount() const { return m_socket_count; }
    /// Connections that have not delivered a message yet.
    int UnidentifiedCount() const { return m_unidentified_count; }

private:
    struct Connection {
        PacketOrigin origin;
        /// The size of the receive buffer when its head was last found incomplete; until it grows there is nothing to
        /// do.
        std::size_t incompleteSize = 0;
    };

    void OnRunStart() override;
    void OnLoopStep() override;
    void OnSocketsAccepted(const SockUids& uids) override;
    void OnSocketsClosed(const SockUids& uids) override;
    void OnRunDone() override;

    void FollowSettings();
    void SendQueued();
    void PromptUnidentified();
    void CheckTimeouts();
    void DecodeSocketBytes(SOCK_UID uid, Connection& connection);
    void PublishCounts();

    const int m_index;
    s_device_sessions& m_sessions;
    s_LockedQueue<s_raw_data_item>& m_outQueue;
    DeviceIntake m_intake;

    std::map<SOCK_UID, Connection> m_connections;
    /// When each unidentified connection is next asked for its state.
    std::map<SOCK_UID, s_TickTimer> m_inject_table;
    s_TickTimer m_watchTimer;

    std::atomic<int> m_socket_count = 0;
    std::atomic<int> m_unidentified_count = 0;
};
