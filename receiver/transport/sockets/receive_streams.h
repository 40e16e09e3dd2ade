#pragma once

#include "common/bytes/byte_queue.h"
#include "common/threads/tick_timer.h"

#include <map>
#include <set>
#include <utility>
#include <vector>

class CLoopWaker;

/// Names one socket for the whole run. It is never 0 and never reused, and a newer socket has a larger one.
using SOCK_UID = quint64;
using SockUids = std::vector<SOCK_UID>;

struct s_tcp_limits {
    quint32 receiveMaximum = 1 << 20; ///< Unconsumed bytes per socket; beyond them the peer is made to wait.
    quint32 sendMaximum = 1 << 20;    ///< Unsent bytes per socket; beyond them a write is refused.
    std::chrono::seconds staleTimeout{5};
    std::chrono::seconds silenceTimeout{60};
    /// Asks idle peers for a sign of life, and ends the connection of one that has vanished. That costs traffic.
    bool dropVanished = false;

    bool operator==(const s_tcp_limits&) const = default;
};

/// Neither time-out closes anything: the owner decides what to do.
struct s_sock_timers_state {
    bool stale = false;   ///< Bytes have waited for the stale time-out with none of them consumed.
    bool silent = false;  ///< Nothing has arrived for the silence time-out.
    int stalePercent = 0; ///< How much of each time-out has passed.
    int silencePercent = 0;
};

/// The bytes that each socket of a container has received and its owner has not consumed yet.
/// An unknown socket is empty and is left alone.
class CTcpServerVyx_streams {
public:
    /// Up to `count` bytes from the front. They stay where they are.
    QByteArray PeekReceived(SOCK_UID uid, std::size_t count = kWholeQueue);
    /// All of them without a copy, good until the next read, write or drop. Unlike a peek it does not count as the
    /// owner's last look at a connection that has ended.
    std::string_view ViewReceived(SOCK_UID uid) const;
    /// Consumes bytes from the front and restarts the stale timer. If some are left, the loop takes another pass.
    void DropReceived(SOCK_UID uid, std::size_t count = kWholeQueue);
    std::size_t ReceivedSize(SOCK_UID uid) const;
    /// Those that have received bytes or have ended since the last call.
    std::set<SOCK_UID> TakeSocketsWithNews() { return std::exchange(m_withNews, {}); }

    s_sock_timers_state GetSockTimersState(SOCK_UID uid) const;
    void RestartSilenceTimer(SOCK_UID uid);

    /// New time-outs start from now on all sockets. The two maximums stay as they were at construction.
    void ApplyTimeouts(const s_tcp_limits& limits);

protected:
    CTcpServerVyx_streams(const s_tcp_limits& limits, CLoopWaker& waker);
    ~CTcpServerVyx_streams() = default;

    void RegisterSock(SOCK_UID uid);
    void RemoveSock(SOCK_UID uid);
    std::size_t RoomLeft(SOCK_UID uid) const;
    void AppendReceived(SOCK_UID uid, const QByteArray& bytes);
    void NoteEnd(SOCK_UID uid) { m_withNews.insert(uid); }
    /// The owner has seen what is buffered and can do nothing more with it, or has stopped looking.
    bool OwnerIsDoneWith(SOCK_UID uid) const;

    const s_tcp_limits& Limits() const { return m_limits; }
    CLoopWaker& Waker() const { return m_waker; }

private:
    struct s_stream {
        s_bounded_bytes bytes;
        s_TickTimer staleTimer;
        s_TickTimer silenceTimer;
        bool seen = false; ///< Peeked at, and unchanged since.
    };

    s_stream* FindStream(SOCK_UID uid);
    const s_stream* FindStream(SOCK_UID uid) const;

    s_tcp_limits m_limits;
    CLoopWaker& m_waker;
    std::map<SOCK_UID, s_stream> m_streams;
    std::set<SOCK_UID> m_withNews;
};
