#pragma once

#include "common/http_request_detector.h"
#include "common/port_tally.h"
#include "platform/sockets.h"
#include "receiver/transport/sockets/receive_streams.h"

#include <QHostAddress>

#include <memory>
#include <optional>

class QTcpSocket;

SOCK_UID NextSockUid();

struct s_sock_info {
    quint64 bytesReceived = 0;
    quint64 bytesSent = 0;
    quint64 bytesTaken = 0;   ///< How many of those the system has taken. The rest goes with the connection.
    QHostAddress peerAddress; ///< Of an accepted socket only.
    quint16 peerPort = 0;
};

/// The TCP sockets of one thread with their receive buffers. It does no framing, never waits for data, and wakes
/// the thread's loop whenever a socket has news. Make, use and destroy it on that thread.
/// CTcpServerVyx_host fills it by accepting, CTcpServerVyx_client_socket by connecting.
class CTcpServerVyx_container : public CTcpServerVyx_streams {
public:
    Q_DISABLE_COPY_MOVE(CTcpServerVyx_container)

    /// Moves what has arrived into the receive buffers, as far as it fits.
    void ReadAllSockets();

    /// Queues all of `bytes` and returns their count. Returns -1 when the socket is unknown or disconnected,
    /// or when its peer has left the send maximum unread.
    qint64 WriteToSock(SOCK_UID uid, const QByteArray& bytes);
    /// Writes `keepAlive` each time the peer has been silent for the silence time-out. True when it has just done so.
    bool WriteIfSilent(SOCK_UID uid, const QByteArray& keepAlive = "_");
    /// Written, but not yet taken by the system.
    qint64 UnsentBytes(SOCK_UID uid) const;
    /// Blocks until the peer has confirmed what the system has taken, or `limit` has passed. Returns how many written
    /// bytes have not reached it. Do this before closing: if the peer speaks to a closed socket, the system resets
    /// the connection and throws away what it has not sent.
    qint64 WaitForDelivery(SOCK_UID uid, std::chrono::milliseconds limit);
    /// Connected as far as the system knows, but what was last written goes unanswered.
    bool IsCutOff(SOCK_UID uid) const;
    /// See platform::PeerWatch.
    bool HasVanished(SOCK_UID uid);

    /// Removes the sockets whose connection has ended. One stays until its last bytes have been read and the
    /// owner has consumed them, or has peeked at them and consumed nothing. Those of vanished peers go too, if the
    /// limits say so.
    SockUids CloseDeadSockets();
    /// Closes at once. False when the socket is unknown.
    bool CloseSocket(SOCK_UID uid);
    /// Ends the connection. What the peer has not confirmed will never reach it.
    void ResetSocket(SOCK_UID uid) { m_sockets.at(uid).Abort(); }
    SockUids CloseAllSockets();

    bool IsConnected(SOCK_UID uid) const;
    std::optional<s_sock_info> GetSockInfo(SOCK_UID uid) const;
    /// In ascending order.
    SockUids GetAllSockUids() const;
    int SocketCount() const { return static_cast<int>(m_sockets.size()); }

protected:
    CTcpServerVyx_container(const s_tcp_limits& limits, CLoopWaker& waker);
    ~CTcpServerVyx_container();

    void AdoptSocket(SOCK_UID uid, std::unique_ptr<QTcpSocket> socket, const s_sock_info& info);

private:
    struct s_connection {
        std::unique_ptr<QTcpSocket> socket;
        s_sock_info info;
        platform::PeerWatch watch;
        HttpRequestDetector opening = {};
        std::unique_ptr<platform::SpareSocketHandle> whileWriting = {};
        // What had arrived and was still unread when a write failed: in Qt's buffer, and in the system's.
        QByteArray leftInQt = {};
        std::unique_ptr<platform::SpareSocketHandle> leftInSystem = {};

        bool MayHaveUnread() const;
        QByteArray Read(qint64 maxSize);
        void Abort();
    };

    /// Has the loop look at this socket on its next pass.
    void NoteNews(SOCK_UID uid);
    /// True when nothing is left behind.
    bool ReadWhatFits(SOCK_UID uid);
    bool IsFinished(SOCK_UID uid) const;
    SockUids GetVanishedSockUids();

    std::map<SOCK_UID, s_connection> m_sockets;
    PortTally m_webPages{kRefusedHttpRequests};
    // A pass visits only these, so that thousands of silent devices cost it nothing.
    std::set<SOCK_UID> m_unread; ///< Qt may hold bytes of theirs.
    std::set<SOCK_UID> m_ended;  ///< No longer connected.
};
