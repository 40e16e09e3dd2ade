#pragma once

// Over TCP the line bytes travel in blocks: 0x24 0xFF, the length, two spare bytes, the payload and a CRC-16,
// all little-endian.

#include "common/bytes/crc16_spans.h"

#include <QByteArray>

constexpr int kMaxTcpPayload = 4096;

QByteArray MakeTcpBlock(const QByteArray& payload);

/// Takes the blocks out of one connection's stream and skips everything else.
class TcpBlockReader {
public:
    /// The payloads of the good blocks that these bytes complete, joined.
    QByteArray Feed(const QByteArray& bytes);

private:
    QByteArray m_buffer;
    Crc16Spans m_crcs;
};
