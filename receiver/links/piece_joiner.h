#pragma once

#include "common/link_envelope.h"

/// Puts together a payload that the station sends in pieces.
class PieceJoiner {
public:
    static constexpr int kMaxPayloadSize = 10 << 20;

    /// The whole payload once its last piece has come. A series with a gap, or an endless one, yields nothing.
    std::optional<QByteArray> Add(const s_link_frame& frame);

private:
    QByteArray m_payload;
    std::uint32_t m_seriesId = 0;
    std::uint32_t m_nextIndex = 0;
};
