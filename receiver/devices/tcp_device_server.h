#pragma once

#include "receiver/devices/device_intake.h"
#include "receiver/transport/sockets/tcp_threads.h"

/// TCP device server 1..6. It follows its entry of the published settings by itself, and idles while that is off.
/// It keeps the session table and writes what its out-queue holds to the devices. `shared` and `sessions` must outlive
/// it.
class C_TCP_devices_server_thread : public CTcpServerVyx_thread_SERVER {
public:
    static constexpr int kMaxConnections = 2000;

    C_TCP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index);
    ~C_TCP_devices_server_thread() override;

    // From any thread, like IsListening.
    int AliveCounter() const { return m_intake.AliveCounter(); }
    int SocketCount() const { return m_socket_count; }
    /// Connections that have not delivered a message yet.
    int UnidentifiedCount() const { return m_unidentified_count; }

private:
    struct Connection {
        PacketOrigin origin;
        PacketFinder finder;
        s_TickTimer timeToProve;   ///< Runs from its arrival.
        bool proven = false;       ///< It has delivered a valid packet.
        std::size_t junkBytes = 0; ///< Since its last valid packet.
    };

    void OnRunStart() override;
    void OnLoopStep() override;
    void OnSocketsAccepted(const SockUids& uids) override;
    void OnSocketsClosed(const SockUids& uids) override;
    void OnRunDone() override;
    const std::set<SOCK_UID>& SocketsThatGiveWay() const override { return m_replaceable; }
    void OnGivingWay(SOCK_UID uid) override;

    void FollowSettings();
    void SendQueued();
    void PromptUnidentified();
    void CheckTimeouts();
    void CheckSignsOfLife();
    void DropLateCommands();
    void ServeConnections();
    /// One connection's turn. Returns how much junk it met.
    std::size_t DecodeSocketBytes(SOCK_UID uid);
    void Judge(Connection& connection, const s_decode_result& result);
    void LogCrowding();
    void PublishCounts();

    const int m_index;
    s_device_sessions& m_sessions;
    s_LockedQueue<s_raw_data_item>& m_outQueue;
    DeviceIntake m_intake;

    std::map<SOCK_UID, Connection> m_connections;
    /// When each unidentified connection is next asked for its state.
    std::map<SOCK_UID, s_TickTimer> m_inject_table;
    /// How long each device that has not confirmed a command has given no sign of life.
    std::map<SOCK_UID, s_TickTimer> m_commands;
    std::set<SOCK_UID> m_due;        ///< Their bytes wait for a turn.
    std::set<SOCK_UID> m_unanswered; ///< Their devices have not confirmed the last sign of life.
    /// They have had their chance to deliver a valid packet, or their devices have vanished.
    std::set<SOCK_UID> m_replaceable;
    s_TickTimer m_watchTimer;
    s_TickTimer m_fullLogPause;
    PortTally m_pushedOut;
    PortTally m_vanished;

    std::atomic<int> m_socket_count = 0;
    std::atomic<int> m_unidentified_count = 0;
};
