#include "station/network/workstations/files/file_inbox.h"

namespace {

// Pushed pictures are stored one by one, so several may have to wait.
constexpr std::size_t kMaxPushedFiles = 1000;
constexpr qint64 kMaxPushedBytes = 4 * qint64{kMaxNetFileSize};

/// The file, when this piece completes it.
std::optional<s_netmsg_file_reply> Collect(std::optional<s_file_recv_state>& incoming, s_native_conn_key sender,
                                           const FilePiece& piece)
{
    if (piece.record.m_mode == s_netmsg_file_piece::Mode::Opening)
        incoming.emplace(piece.record);
    if (!incoming)
        return std::nullopt;
    incoming->Add(piece);
    auto file = incoming->WholeFile(sender);
    if (file)
        incoming.reset();
    return file;
}

} // namespace

void FileInbox::Expect(s_native_conn_key connection, const s_netmsg_file_ask& request)
{
    const std::lock_guard lock(m_mutex);
    m_senders[connection].channels[request.m_fileindex] = {request.file_uid, {}, {}};
}

void FileInbox::Abandon(s_native_conn_key connection, const s_netmsg_file_ask& request)
{
    const std::lock_guard lock(m_mutex);
    if (const auto sender = m_senders.find(connection); sender != m_senders.end()) {
        std::erase_if(sender->second.channels,
                      [&](const auto& channel) { return channel.second.expected == request.file_uid; });
    }
}

std::optional<FileInbox::TransferState> FileInbox::State(s_native_conn_key connection,
                                                         const s_netmsg_file_ask& request) const
{
    const std::lock_guard lock(m_mutex);
    const auto sender = m_senders.find(connection);
    if (sender == m_senders.end())
        return std::nullopt;
    for (const auto& [index, channel] : sender->second.channels) {
        if (channel.expected == request.file_uid && channel.whole)
            return TransferState{100, false};
        if (channel.expected == request.file_uid && channel.incoming)
            return TransferState{channel.incoming->ReceivedPercent(), sender->second.silence.IsExpired()};
    }
    return std::nullopt;
}

std::optional<s_netmsg_file_reply> FileInbox::s_netmsg_TakeReceivedFile(s_native_conn_key connection,
                                                                        e_filename_index index)
{
    const std::lock_guard lock(m_mutex);
    const auto sender = m_senders.find(connection);
    return sender == m_senders.end() ? std::nullopt : std::exchange(sender->second.channels[index].whole, {});
}

std::optional<s_netmsg_file_reply> FileInbox::TakePushedFile()
{
    const std::lock_guard lock(m_mutex);
    if (m_pushedFiles.empty())
        return std::nullopt;
    const s_netmsg_file_reply file = std::move(m_pushedFiles.front());
    m_pushedFiles.pop_front();
    return file;
}

std::optional<s_netmsg_file_reply> FileInbox::TakePendingAsk()
{
    const std::lock_guard lock(m_mutex);
    if (m_pendingAsks.empty())
        return std::nullopt;
    const auto oldest = m_pendingAsks.extract(m_pendingAsks.begin());
    return s_netmsg_file_reply{oldest.key(), oldest.mapped()};
}

void FileInbox::StorePiece(s_native_conn_key connection, const FilePiece& piece, bool mayPush)
{
    const s_netmsg_file_ask& request = piece.record.file_asker;
    const std::lock_guard lock(m_mutex);
    Sender& sender = m_senders[connection];
    if (s_file_channel& channel = sender.channels[request.m_fileindex]; channel.expected == request.file_uid) {
        if (auto file = Collect(channel.incoming, connection, piece))
            channel.whole = std::move(file);
    } else if (mayPush && request.m_fileindex == e_filename_index_object_picture) {
        if (const auto file = Collect(sender.pushed, connection, piece))
            KeepPushed(*file);
    }
}

void FileInbox::KeepPushed(const s_netmsg_file_reply& file)
{
    qint64 bytes = file.bytes.size();
    for (const s_netmsg_file_reply& waiting : m_pushedFiles)
        bytes += waiting.bytes.size();
    if (bytes <= kMaxPushedBytes && m_pushedFiles.size() < kMaxPushedFiles)
        m_pushedFiles.push_back(file);
}

void FileInbox::StoreAsk(s_native_conn_key connection, const s_netmsg_file_ask& request)
{
    const auto rank = [](const s_netmsg_file_ask& ask) { return std::pair(ask.m_fileindex, ask.file_uid); };
    const std::lock_guard lock(m_mutex);
    s_netmsg_file_ask& waiting = m_pendingAsks.try_emplace(connection, request).first->second;
    if (rank(request) < rank(waiting))
        waiting = request;
}

void FileInbox::NoteBytes(s_native_conn_key connection)
{
    const std::lock_guard lock(m_mutex);
    if (const auto sender = m_senders.find(connection); sender != m_senders.end())
        sender->second.silence.Restart();
}

void FileInbox::ForgetConnection(s_native_conn_key connection)
{
    const std::lock_guard lock(m_mutex);
    m_senders.erase(connection);
    m_pendingAsks.erase(connection);
}
