#pragma once

#include <QByteArray>

#include <cstddef>
#include <cstdint>

// CRC-16/XMODEM: polynomial 0x1021, starting from 0, no reflection, no final XOR.
// The byte order in which it is stored is each frame's own rule.

/// Continues `state` (0 at the start) over more bytes and returns the new state.
[[nodiscard]] std::uint16_t Crc16Update(std::uint16_t state, const void* data, std::size_t size);
[[nodiscard]] std::uint16_t Crc16Update(std::uint16_t state, const QByteArray& data);
/// The same with another polynomial, which is worked out bit by bit.
[[nodiscard]] std::uint16_t Crc16UpdateAnyPoly(std::uint16_t state, const QByteArray& data, std::uint16_t polynomial);

std::uint16_t Crc16Ccitt(const QByteArray& data);
/// The CRC of the data followed by `tail`, low byte first. Devices mix in their administrator code this way without
/// sending it.
std::uint16_t Crc16WithTail(const QByteArray& data, std::uint32_t tail);

/// The CRC with its bytes exchanged: written as a little-endian word, it stands high byte first.
std::uint16_t Crc16Swapped(const QByteArray& data);
std::uint16_t Crc16SwappedWithExtra(const QByteArray& data, std::uint32_t tail);

/// A packet's CRC field, whose high byte comes first.
struct s_crc16_be {
    static constexpr int kSize = 2;

    std::uint16_t swapped = 0; ///< The field read as a little-endian word.

    bool Check(const QByteArray& data) const { return swapped == Crc16Swapped(data); }
    QByteArray ToBytes() const;
};

/// The packet with its CRC appended, high byte first.
QByteArray WithCrc16(const QByteArray& packet);
QByteArray WithCrc16(const QByteArray& packet, std::uint32_t tail);

/// Whether the last two bytes are the CRC of the rest, high byte first.
bool EndsWithCrc16(const QByteArray& packet);
bool EndsWithCrc16(const QByteArray& packet, std::uint32_t tail);
