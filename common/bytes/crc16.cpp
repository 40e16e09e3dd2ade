#include "common/bytes/crc16.h"

#include <QtEndian>

#include <array>
#include <span>

namespace {

constexpr unsigned kPolynomial = 0x1021;

constexpr std::uint16_t BitwiseStep(std::uint16_t state, std::uint8_t byte, unsigned polynomial)
{
    unsigned crc = state ^ (unsigned{byte} << 8);
    for (int bit = 0; bit < 8; ++bit)
        crc = (crc << 1) ^ (crc & 0x8000 ? polynomial : 0);
    return std::uint16_t(crc);
}

constexpr auto kTable = [] {
    std::array<std::uint16_t, 256> table{};
    for (unsigned byte = 0; byte < table.size(); ++byte)
        table[byte] = BitwiseStep(0, std::uint8_t(byte), kPolynomial);
    return table;
}();

} // namespace

std::uint16_t Crc16Update(std::uint16_t state, const void* data, std::size_t size)
{
    for (const std::uint8_t byte : std::span(static_cast<const std::uint8_t*>(data), data ? size : 0))
        state = std::uint16_t((state << 8) ^ kTable[(state >> 8) ^ byte]);
    return state;
}

std::uint16_t Crc16Update(std::uint16_t state, const QByteArray& data)
{
    return Crc16Update(state, data.constData(), std::size_t(data.size()));
}

std::uint16_t Crc16UpdateAnyPoly(std::uint16_t state, const QByteArray& data, std::uint16_t polynomial)
{
    if (polynomial == kPolynomial)
        return Crc16Update(state, data);
    for (const char byte : data)
        state = BitwiseStep(state, std::uint8_t(byte), polynomial);
    return state;
}

std::uint16_t Crc16Ccitt(const QByteArray& data)
{
    return Crc16Update(0, data);
}

std::uint16_t Crc16WithTail(const QByteArray& data, std::uint32_t tail)
{
    const std::uint32_t lowByteFirst = qToLittleEndian(tail);
    return Crc16Update(Crc16Ccitt(data), &lowByteFirst, sizeof lowByteFirst);
}

std::uint16_t Crc16Swapped(const QByteArray& data)
{
    return qbswap(Crc16Ccitt(data));
}

std::uint16_t Crc16SwappedWithExtra(const QByteArray& data, std::uint32_t tail)
{
    return qbswap(Crc16WithTail(data, tail));
}

QByteArray s_crc16_be::ToBytes() const
{
    return QByteArray().append(char(swapped & 0xFF)).append(char(swapped >> 8));
}

QByteArray WithCrc16(const QByteArray& packet)
{
    return packet + s_crc16_be{Crc16Swapped(packet)}.ToBytes();
}

QByteArray WithCrc16(const QByteArray& packet, std::uint32_t tail)
{
    return packet + s_crc16_be{Crc16SwappedWithExtra(packet, tail)}.ToBytes();
}

bool EndsWithCrc16(const QByteArray& packet)
{
    return packet.size() >= s_crc16_be::kSize && packet == WithCrc16(packet.chopped(s_crc16_be::kSize));
}

bool EndsWithCrc16(const QByteArray& packet, std::uint32_t tail)
{
    return packet.size() >= s_crc16_be::kSize && packet == WithCrc16(packet.chopped(s_crc16_be::kSize), tail);
}
