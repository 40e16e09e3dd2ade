#pragma once

#include "receiver/links/link_client_thread.h"
#include "receiver/links/relay_serial_line.h"

/// Feeds other monitoring software with ready-made lines or frames, as a TCP client or over a serial port.
/// It never resends and ignores what the peer says.
class CProtocolRelay_thread : public CLinkClientThread {
public:
    static constexpr std::size_t kQueueSize = 4096;

    ~CProtocolRelay_thread() override;

    // From any thread.
    /// `sendInterval` is the least time between two entries on the serial port.
    void SetLink(const s_relay_link& link, std::chrono::milliseconds sendInterval = 0ms);
    /// Entries wait here while the relay is off or down; a full queue drops its oldest.
    s_LockedQueue<QByteArray>& Queue() { return m_out_queue; }
    /// Call it before each round of pushes. While a TCP peer is connected and reads, the queue takes `backlog` entries
    /// on top of kQueueSize; otherwise it is cut back to kQueueSize.
    void AllowBacklog(std::size_t backlog);
    /// Connected, or its serial port open.
    bool IsUp() const { return IsConnected() || m_is_com_open; }

protected:
    CProtocolRelay_thread(QString name, QByteArray serialHeartbeat);

private:
    struct Settings {
        s_relay_link link;
        std::chrono::milliseconds sendInterval{};

        bool operator==(const Settings&) const = default;
    };

    void OnSwitchChanged() override;
    void OnLoopStep() override;
    void OnSocketsClosed(const SockUids& closed) override;
    void OnStopping() override;
    void OnRunDone() override;
    bool SendOldest() override;

    void ServeTcp();
    void WatchPeersReading();
    void ServeSerial(const Settings& settings);
    void CloseSerial();

    const QString m_name;
    const QByteArray m_serialHeartbeat;
    s_MutexedValue<Settings> m_settings;
    s_LockedQueue<QByteArray> m_out_queue{kQueueSize};
    std::optional<RelaySerialLine> m_serialLine; ///< Exists in serial mode only.
    std::atomic<bool> m_is_com_open = false;

    qint64 m_confirmedBytes = 0; ///< Of this connection.
    s_TickTimer m_stallTimer;
    std::atomic<bool> m_peerStalled = false;
};

/// The relay for Contact ID lines.
class CRetransCID_thread final : public CProtocolRelay_thread {
public:
    CRetransCID_thread();
    ~CRetransCID_thread() override { Stop(); }
};

/// The relay for the frames of the KYR2000 control panel.
class CRetransKYR2000_thread final : public CProtocolRelay_thread {
public:
    CRetransKYR2000_thread();
    ~CRetransKYR2000_thread() override { Stop(); }
};
