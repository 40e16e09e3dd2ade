#pragma once

#include "station/network/engine/connection_state.h"
#include "station/network/workstations/net_messages.h"

#include <map>

// A file travels as an opening record, and then in pieces.

constexpr int kFilePieceSize = 1024 * 1024;
/// Holds for a file as it travels and for what it unpacks to.
constexpr int kMaxNetFileSize = 64 * 1024 * 1024;
constexpr int kExampleFileSize = 11;

/// A whole file, with the request that it answers and the connection at whose other end the asker or the sender is.
struct s_netmsg_file_reply {
    s_native_conn_key connection = kNoConnection;
    s_netmsg_file_ask request = {};
    QByteArray bytes = {};
    FileEncoding encoding = FileEncoding::Plain;

    /// The bytes as they were before any packing.
    std::optional<QByteArray> Content() const;
};

struct FilePiece {
    s_netmsg_file_piece record;
    QByteArray bytes = {};

    /// An opening record of a file within the limit, or one of the pieces into which such a file is cut.
    bool IsValid() const;
};

/// The payload of `e_netcmd_file_piece`: the length of the record's text, that text, and the bytes.
QByteArray s_netmsg_PackPiece(const FilePiece& piece);
/// Only ever gives a valid piece.
std::optional<FilePiece> s_netmsg_UnpackPiece(const QByteArray& payload);

/// One file on its way out.
class s_file_send_state {
public:
    explicit s_file_send_state(const s_netmsg_file_reply& file);

    const s_netmsg_file_ask& Request() const { return m_opening.file_asker; }
    /// The opening record, then the pieces, then nothing.
    std::optional<FilePiece> Next();

private:
    s_netmsg_file_piece m_opening;
    QByteArray m_bytes;
    std::optional<quint32> m_nextPiece; ///< Nothing until the opening record has gone.
};

/// One file on its way in. It takes memory for the pieces that have come, not for the size that was announced.
class s_file_recv_state {
public:
    explicit s_file_recv_state(const s_netmsg_file_piece& opening) : m_opening(opening) {}

    const s_netmsg_file_ask& Request() const { return m_opening.file_asker; }
    /// Ignores a piece of another file. Pieces may come in any order, and more than once.
    void Add(const FilePiece& piece);
    int ReceivedPercent() const;
    /// Nothing while a piece is missing, and when the file's CRC is wrong.
    std::optional<s_netmsg_file_reply> WholeFile(s_native_conn_key sender) const;

private:
    s_netmsg_file_piece m_opening;
    std::map<quint32, QByteArray> m_pieces;
};
