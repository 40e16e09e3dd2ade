#pragma once

#include "common/http_request_detector.h"
#include "common/port_tally.h"
#include "platform/time/timer.h"
#include "station/network/engine/connection_state.h"

#include <QHostAddress>
#include <QHostInfo>
#include <QObject>

#include <memory>
#include <optional>
#include <vector>

class QDeadlineTimer;
class QTcpServer;
class QTcpSocket;

/// What keeps a connection from being closed when its traf period runs out.
enum class SignOfLife {
    AnyBytes,
    OwnerTouch, ///< Only `TouchClient`: the owner decides which bytes count.
    NotNeeded,
};

struct SocketEngineOptions {
    qint64 sendCap = 1024 * 1024; ///< Unsent bytes per connection.
    s_link_periods periods{};
    SignOfLife signOfLife = SignOfLife::AnyBytes;
    QHostAddress::SpecialAddress listenOn = QHostAddress::AnyIPv4;
};

/// The TCP connections of one link: those that it accepts, or the one that it makes. It belongs to one thread and
/// works in that thread's event loop. Every operation ignores a key that is no longer connected, and may be called
/// from the handlers of the signals.
class C_SOCKET_native_link : public QObject {
    Q_OBJECT

public:
    enum class IdleTimer { Tail, Traf };

    explicit C_SOCKET_native_link(const SocketEngineOptions& options, QObject* parent = nullptr);
    /// Closes everything without a signal.
    ~C_SOCKET_native_link() override;

    /// Accepts peers from now on; port 0 listens nowhere. The listener is closed while `clientLimit` peers are
    /// connected, and a busy port is tried again at every check. Another port or limit drops all connections.
    void Listen(quint16 port, int clientLimit);
    bool ListenerIsOpen() const;
    /// It should be open, but another program has the port.
    bool IsPortRefused() const;

    /// Starts an attempt that ends in `Opened` or `ConnectFailed`. Does nothing while there is a connection or an
    /// attempt, or without a host or a port.
    void Connect(const QString& host, quint16 port, std::chrono::milliseconds timeLimit);
    bool IsConnecting() const { return m_attempt != nullptr; }

    /// Drops the connection with whatever it has not yet sent or delivered. `Closed` is emitted before this returns.
    void CloseConnection(s_native_conn_key key);
    /// Closes all connections and gives up an attempt to connect. A server goes on listening.
    void ResetConnections();
    /// `ResetConnections`, and no more listening.
    void Shutdown();

    /// Oldest first.
    std::vector<s_native_conn_key> GetClients() const;

    /// Queues the bytes, all or none. False when the connection is gone or they exceed its `SendRoom`; a peer that
    /// far behind is closed, though only after the caller has returned to the event loop.
    bool SendToClient(s_native_conn_key key, const QByteArray& bytes);
    /// How many more bytes may be queued now.
    qint64 SendRoom(s_native_conn_key key) const;
    /// Whether the peer's system has confirmed all that was sent. Over a pulled cable it never does.
    bool IsConfirmed(s_native_conn_key key) const;
    /// Blocks until the queued bytes are written or the time is up. For the last moments of a link's thread.
    void Flush(std::chrono::milliseconds timeLimit);
    /// Delivers at once all that has arrived, so that closing the connections afterwards loses none of it.
    void ReceiveFromAll();
    /// A `Shutdown` that also gets what the peers have written but is still under way: each is told that the connection
    /// ends, and is read until it has closed its side. Blocks meanwhile. False when a peer was given up, after
    /// `silence` without a byte or `timeLimit` in all.
    bool TakeLeave(std::chrono::milliseconds silence, std::chrono::milliseconds timeLimit);

    /// Restarts the timers whose period changes, on every connection.
    void SetIdleTimeout(s_link_periods periods);
    void TouchClient(s_native_conn_key key, IdleTimer timer);

    std::optional<ConnectionState> GetConnInfo(s_native_conn_key key) const;
    s_InOutIndicatorMaps Snapshot() const;

signals:
    void Opened(s_native_conn_key key);
    void ConnectFailed();
    /// The engine keeps no copy of the bytes.
    void Received(s_native_conn_key key, const QByteArray& bytes);
    /// Some queued bytes were written, so there is more `SendRoom`.
    void Sent(s_native_conn_key key);
    /// When the peer or the network ended the connection, all its bytes have been delivered before this.
    void Closed(s_native_conn_key key);
    /// Twice a second, after the silent peers have been closed.
    void Checked();

private slots:
    void TakeHostName(const QHostInfo& host);

private:
    struct Connection;

    static s_native_conn_key NextConnectionId();
    Connection* Find(s_native_conn_key key) const;

    bool HasRoom() const;
    void UpdateListener();
    void AcceptPending();
    void AbandonAttempt();
    void FailAttempt();
    void AdoptClient(QTcpSocket* socket);

    void Deliver(s_native_conn_key key, const QByteArray& bytes);
    void DeliverArrived(s_native_conn_key key);
    bool DeliverUntilEnd(s_native_conn_key key, std::chrono::milliseconds silence, const QDeadlineTimer& deadline);
    void CountSent(s_native_conn_key key, qint64 count);
    void CloseSoon(s_native_conn_key key);
    void Check();

    SocketEngineOptions m_options;
    std::map<s_native_conn_key, std::unique_ptr<Connection>> m_connections;
    QTcpServer* m_listener;
    quint16 m_port = 0;
    int m_clientLimit = 0;
    QTcpSocket* m_attempt = nullptr;
    PortTally m_webPages{kRefusedHttpRequests};
    platform::Timer m_attemptTimer{[this] { FailAttempt(); }};
    platform::Timer m_checkTimer{[this] { Check(); }};
};
