#pragma once

#include "common/threads/locked_queue.h"
#include "station/network/engine/link_thread.h"
#include "station/network/workstations/files/file_inbox.h"

/// The messages of other workstations that wait to be processed. When it is full, newcomers are refused.
class NetMessQueue : public s_LockedQueue<s_NetMess> {
public:
    static constexpr std::size_t kMaxMessages = 53498;

    NetMessQueue() : s_LockedQueue(kMaxMessages) {}
};

/// One row of the connections window.
struct ConnectionRow {
    ConnectionState connection;
    bool authorised = false;
    QString workstationText; ///< The number, or "?".
    QString authorisationText;
};

/// Which of a server's connections the window lists. A client's connection is always listed.
enum class ConnectionChoice { All = 0, Authorised = 1, Pending = 2 };

/// What the two ends of the workstation network have in common: packets, pings, messages and files.
/// A link works from `Start` to `Stop`. Its public functions only queue their work, and may be called from any thread.
class WorkstationLink : public CThread_link {
public:
    /// Nothing is sent, now or later, unless the connection has logged in.
    void Send(s_native_conn_key connection, e_netcmd command, const QByteArray& payload = {});
    /// Blocks until the system has all that was sent so far, or the time is over.
    void WaitUntilSent(std::chrono::milliseconds limit);

    /// Returns the request; its answer arrives in `Files`.
    s_netmsg_file_ask s_netmsg_SendFileAsk(s_native_conn_key connection, e_filename_index index,
                                           const Json::Value& askValue);
    /// Tells the other side to send no more of the answer.
    void FinishFileAsk(s_native_conn_key connection, const s_netmsg_file_ask& request);
    /// Answers a request, in place of an unfinished answer for the same file index. False for a file above the limit.
    bool StartFileReply(const s_netmsg_file_reply& file) { return QueueFile(file, true); }
    /// Sends a file that nobody has asked for, after those that are already on their way.
    bool s_netmsg_SendFileReply(const s_netmsg_file_reply& file) { return QueueFile(file, false); }
    FileInbox& Files() { return m_files; }

    virtual std::vector<ConnectionRow> ConnectionRows(ConnectionChoice choice) const = 0;

protected:
    WorkstationLink(const QString& threadName, quint8 ownNumber, NetMessQueue& intake);

    // All that follows is for the link's thread.

    /// The workstation at the other end, once the login has been accepted.
    virtual std::optional<quint8> LoggedInPeer(s_native_conn_key connection) const = 0;
    /// Takes the one packet that needs no login; false for any other.
    virtual bool TakeLoginPacket(s_native_conn_key connection, const s_netpacket& packet) = 0;
    /// A packet of a logged-in peer that only this end knows.
    virtual void OnPacket(s_native_conn_key connection, const s_netpacket& packet) = 0;
    /// Whether a message of a logged-in peer goes on to the intake.
    virtual bool Admits(s_native_conn_key /*connection*/, const s_NetMess& /*message*/) { return true; }
    virtual bool MayPushPictures(quint8 workstation) const = 0;

    void Run() override;
    void Finish() override;
    void Write(s_native_conn_key connection, e_netcmd command, const QByteArray& payload = {});

    std::atomic<quint8> m_ownNumber;

private:
    static constexpr std::chrono::milliseconds kPingPeriod{24000};

    struct Peer {
        NetPacketReader reader;
        std::deque<s_file_send_state> outgoingFiles;
        s_TickTimer sincePing = s_TickTimer::Expired(kPingPeriod);
        s_TickTimer sinceSent{kPingPeriod};
    };

    void OnReceived(s_native_conn_key connection, const QByteArray& bytes);
    void Dispatch(s_native_conn_key connection, const s_netpacket& packet);
    void OnClosed(s_native_conn_key connection);
    void KeepAlive();

    bool QueueFile(const s_netmsg_file_reply& file, bool replacing);
    void CancelFile(s_native_conn_key connection, const s_netmsg_file_ask& request);
    void SendPieces(s_native_conn_key connection);

    NetMessQueue& m_intake;
    FileInbox m_files;
    std::map<s_native_conn_key, Peer> m_peers;
};
