#pragma once

#include "station/network/workstations/files/file_pieces.h"

#include <deque>
#include <mutex>

/// The files that come to one workstation, and the requests for its own. The link's thread fills it; any thread may use
/// it.
class FileInbox {
public:
    /// A transfer from which nothing has been heard for this long has failed.
    static constexpr std::chrono::milliseconds kPatience{5000};

    struct TransferState {
        int percent = 0;
        bool stalled = false;
    };

    /// From now on the answer to this request is taken, and no earlier one for the same file index.
    void Expect(s_native_conn_key connection, const s_netmsg_file_ask& request);
    /// Drops whatever has come in answer to the request.
    void Abandon(s_native_conn_key connection, const s_netmsg_file_ask& request);
    /// Nothing until the opening record has come.
    std::optional<TransferState> State(s_native_conn_key connection, const s_netmsg_file_ask& request) const;
    /// The answer to the last request for that index, once it is whole.
    std::optional<s_netmsg_file_reply> s_netmsg_TakeReceivedFile(s_native_conn_key connection, e_filename_index index);
    /// The oldest of the whole pictures that were sent unasked.
    std::optional<s_netmsg_file_reply> TakePushedFile();
    /// The request of the oldest connection that has one, as a reply that is still empty.
    std::optional<s_netmsg_file_reply> TakePendingAsk();

    // For the link's thread.

    /// Ignores a file that nobody waits for, except a picture from a peer that `mayPush`.
    void StorePiece(s_native_conn_key connection, const FilePiece& piece, bool mayPush);
    /// Of a connection's waiting requests only one is served: that with the lowest index, then the lowest identity.
    void StoreAsk(s_native_conn_key connection, const s_netmsg_file_ask& request);
    /// A piece may take long on a slow line, so any bytes show that the transfer goes on.
    void NoteBytes(s_native_conn_key connection);
    /// Its whole pushed pictures stay.
    void ForgetConnection(s_native_conn_key connection);

private:
    struct s_file_channel {
        QUuid expected;
        std::optional<s_file_recv_state> incoming;
        std::optional<s_netmsg_file_reply> whole;
    };

    struct Sender {
        std::map<e_filename_index, s_file_channel> channels;
        std::optional<s_file_recv_state> pushed;
        s_TickTimer silence{kPatience};
    };

    void KeepPushed(const s_netmsg_file_reply& file);

    mutable std::mutex m_mutex;
    std::map<s_native_conn_key, Sender> m_senders;
    std::deque<s_netmsg_file_reply> m_pushedFiles;
    std::map<s_native_conn_key, s_netmsg_file_ask> m_pendingAsks;
};
