/*
 * Cuts a file into numbered pieces for the line and joins them again at the other end. A send
 * state yields the records one by one, and s_netmsg_PackPiece turns each into a payload;
 * s_netmsg_UnpackPiece refuses a payload whose numbers disagree. A receive state collects pieces
 * by index and gives the file back once their count and the CRC match. Counts, sizes and offsets
 * all follow from the file size, so both ends must use the same piece size.
 */
#include "station/network/workstations/files/file_pieces.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/codec/lz.h"

namespace {

using Mode = s_netmsg_file_piece::Mode;

constexpr quint32 kPieceSize = kFilePieceSize;

// Rounds up: 2.5 MiB needs 3 pieces, exactly 2 MiB needs 2, and an empty file needs none.
quint32 PieceCount(quint32 fileSize)
{
    return (fileSize + kPieceSize - 1) / kPieceSize;
}

// The index must be below PieceCount, or the unsigned subtraction wraps. Of 2.5 MiB, piece 1 has 1
// MiB and piece 2 the last 0.5 MiB.
quint32 SizeOfPiece(quint32 fileSize, quint32 index)
{
    return std::min(kPieceSize, fileSize - index * kPieceSize);
}

} // namespace

std::optional<QByteArray> s_netmsg_file_reply::Content() const
{
    if (encoding == FileEncoding::Packed)
        return ARCH::LZ::DecompressVector(bytes, kMaxNetFileSize);
    return encoding == FileEncoding::Plain ? std::optional(bytes) : std::nullopt;
}

bool FilePiece::IsValid() const
{
    if (record.file_asker.file_uid.isNull() || !IsFileIndex(record.file_asker.m_fileindex) ||
        record.filesize > kMaxNetFileSize || record.piecesize != quint32(bytes.size()))
        return false;
    if (record.m_mode == Mode::Opening)
        return record.piece_index == 0 && record.piecesize == 0 && record.shift == 0;
    return record.m_mode == Mode::Piece && record.pieces_count_need == PieceCount(record.filesize) &&
           record.piece_index < record.pieces_count_need && record.shift == record.piece_index * kPieceSize &&
           record.piecesize == SizeOfPiece(record.filesize, record.piece_index);
}

QByteArray s_netmsg_PackPiece(const FilePiece& piece)
{
    const QByteArray text = s_netmsg_ToText(piece.record);
    return ByteWriter().U32(quint32(text.size())).Bytes(text).Bytes(piece.bytes).Data();
}

std::optional<FilePiece> s_netmsg_UnpackPiece(const QByteArray& payload)
{
    ByteReader in(payload);
    const quint32 textLength = in.U32();
    const auto record = s_netmsg_FromText<s_netmsg_file_piece>(in.Bytes(textLength));
    if (!record)
        return std::nullopt;
    const FilePiece piece{*record, in.Rest()};
    return piece.IsValid() ? std::optional(piece) : std::nullopt;
}

s_file_send_state::s_file_send_state(const s_netmsg_file_reply& file)
    : m_opening{.m_mode = Mode::Opening,
                .file_asker = file.request,
                .filesize = quint32(file.bytes.size()),
                .crc_of_full_file = Crc16Ccitt(file.bytes),
                .m_fileencoding = file.encoding},
      m_bytes(file.bytes)
{
    // Whatever the receiver must know has to be in the answer value, since the ask value does not
    // travel back.
    m_opening.file_asker.m_ask_data_value = {};
}

std::optional<FilePiece> s_file_send_state::Next()
{
    // Tests whether a number is set, not whether it is 0, so the opening record goes out exactly
    // once, even for an empty file.
    if (!m_nextPiece) {
        m_nextPiece = 0;
        return FilePiece{m_opening};
    }
    s_netmsg_file_piece record = m_opening;
    record.pieces_count_need = PieceCount(record.filesize);
    if (*m_nextPiece == record.pieces_count_need)
        return std::nullopt;
    record.m_mode = Mode::Piece;
    record.file_asker = Request().Bare();
    record.piece_index = (*m_nextPiece)++;
    record.shift = record.piece_index * kPieceSize;
    record.piecesize = SizeOfPiece(record.filesize, record.piece_index);
    return FilePiece{record, m_bytes.mid(int(record.shift), int(record.piecesize))};
}

void s_file_recv_state::Add(const FilePiece& piece)
{
    const s_netmsg_file_piece& record = piece.record;
    if (record.m_mode == Mode::Piece && record.file_asker.IsSameRequest(Request()) &&
        record.filesize == m_opening.filesize)
        m_pieces[record.piece_index] = piece.bytes;
}

int s_file_recv_state::ReceivedPercent() const
{
    // 64 bits, because 64 MiB times 100 does not fit into an int.
    qint64 received = 0;
    for (const auto& [index, bytes] : m_pieces)
        received += bytes.size();
    return m_opening.filesize == 0 ? 100 : int(received * 100 / m_opening.filesize);
}

std::optional<s_netmsg_file_reply> s_file_recv_state::WholeFile(s_native_conn_key sender) const
{
    // Valid indexes lie below the count and a repeated piece replaces itself, so an equal count
    // means that none is missing. The map is sorted by index, which puts the bytes in order.
    if (m_pieces.size() != PieceCount(m_opening.filesize))
        return std::nullopt;
    s_netmsg_file_reply file{sender, Request(), {}, m_opening.m_fileencoding};
    file.bytes.reserve(int(m_opening.filesize));
    for (const auto& [index, bytes] : m_pieces)
        file.bytes += bytes;
    return Crc16Ccitt(file.bytes) == m_opening.crc_of_full_file ? std::optional(file) : std::nullopt;
}
