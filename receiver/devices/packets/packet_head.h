#pragma once

// Where a packet begins and ends. What it says is left to the readers of the formats.

#include "common/bytes/crc16_spans.h"

#include <QtGlobal>

#include <optional>

// The first byte of a packet names its protocol.
constexpr quint8 kProtocol24 = 0x24; ///< '$': scrambled messages.
constexpr quint8 kProtocol26 = 0x26; ///< '&': encrypted messages and command frames.
constexpr quint8 kProtocol28 = 0x28; ///< '(': encrypted messages with a clock, and raw data.
constexpr quint8 kProtocol29 = 0x29; ///< ')': messages passed on by another receiver.

// The second byte names the type of a packet that the receiver reads. It becomes the record's `PackVariant`.
constexpr quint8 kScrambled24 = 1;
constexpr quint8 kScrambledWithImei24 = 4;
constexpr quint8 kMasked24 = 7;
constexpr quint8 kMaskedWithGroupBits24 = 11;
constexpr quint8 kMessages26 = 0x0F;
constexpr quint8 kCommandFrame26 = 0x10;
constexpr quint8 kMessages28 = 0x14;
constexpr quint8 kRawDataFromDevice28 = 0x18;
constexpr quint8 kTypeBits28 = 0x1F; ///< The others are flags.

constexpr int kShortHeadSize = 3; ///< Of a '$' packet.
constexpr int kLongHeadSize = 4;  ///< Of all others.
constexpr int kCrcSize = 2;

/// A four-byte head, the largest 16-bit length and the CRC.
constexpr int kLongestDevicePacket = kLongHeadSize + 0xFFFF + kCrcSize;

struct PacketHead {
    /// Of the whole packet, with its CRC. While the head itself is cut short, just more than there is.
    std::size_t size = 0;
    bool crcCoversPassword = true;
    /// Its type is known, and its length is one at which that type carries something.
    bool readable = false;

    /// Whether the packet stands whole at `start` of `buffer`, and ends with its CRC. `crcs` follows `buffer`.
    bool IsIntact(std::string_view buffer, std::size_t start, quint32 adminpass, Crc16Spans& crcs) const;
};

/// Nothing unless `bytes` begin with the first byte of a protocol.
std::optional<PacketHead> ReadPacketHead(std::string_view bytes);
