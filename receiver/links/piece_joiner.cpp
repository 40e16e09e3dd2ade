#include "receiver/links/piece_joiner.h"

std::optional<QByteArray> PieceJoiner::Add(const s_link_frame& frame)
{
    if (!frame.header.piece)
        return frame.payload;

    const s_part_info& piece = *frame.header.piece;
    if (piece.inx == 0) {
        *this = {};
        m_seriesId = piece.id;
    }
    const bool follows = piece.id == m_seriesId && piece.inx == m_nextIndex;
    if (!follows || m_payload.size() + frame.payload.size() > kMaxPayloadSize) {
        *this = {};
        return std::nullopt;
    }

    m_payload += frame.payload;
    ++m_nextIndex;
    if (!piece.is_last)
        return std::nullopt;
    return std::exchange(*this, {}).m_payload;
}
