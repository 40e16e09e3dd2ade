#include "station/core/codec/bit_vector.h"

#include <algorithm>
#include <bit>

namespace {

quint64 LowBits(quint64 value, int count)
{
    return value & ((quint64{1} << count) - 1);
}

int ByteCount(quint64 bits)
{
    return static_cast<int>(RoundUpTo8(bits) / 8);
}

} // namespace

int BitsNeeded(quint64 value, quint64* mask)
{
    const int width = std::max(1, static_cast<int>(std::bit_width(value)));
    if (mask)
        *mask = ~quint64{0} >> (64 - width);
    return width;
}

s_bit_vector::s_bit_vector(QByteArray bytes, quint8 bitsInLastByte)
{
    if (bytes.isEmpty() || bitsInLastByte == 0)
        return;
    m_data = std::move(bytes);
    m_bitCount = static_cast<quint64>(m_data.size() - 1) * 8 + (bitsInLastByte - 1) % 8 + 1;
    if (GetFreeBitsInLastByte() > 0)
        m_data.back() = static_cast<char>(m_data.back() & GetRightMask());
}

void s_bit_vector::AppendNumber(quint32 value, int count)
{
    const quint64 used = m_bitCount % 8;
    quint64 pending = LowBits(value, count) << used;
    if (used != 0) {
        m_data.back() = static_cast<char>(static_cast<quint8>(m_data.back()) | (pending & 0xFF));
        pending >>= 8;
    }
    m_bitCount += static_cast<quint64>(count);
    for (; m_data.size() < ByteCount(m_bitCount); pending >>= 8)
        m_data.append(static_cast<char>(pending & 0xFF));
}

bool s_bit_vector::AppendBits(const QByteArray& source, quint64 count)
{
    if (!source.isEmpty() && count > static_cast<quint64>(source.size()) * 8)
        return false;
    const QByteArray bytes = source.left(ByteCount(count));
    for (const char byte : bytes) {
        const auto width = std::min<quint64>(count, 8);
        AppendNumber(static_cast<quint8>(byte), static_cast<int>(width));
        count -= width;
    }
    return true;
}

std::optional<quint32> s_bit_vector::GetNumber(quint64 position, int count) const
{
    if (position > m_bitCount || static_cast<quint64>(count) > m_bitCount - position)
        return std::nullopt;
    quint64 window = 0;
    for (int byte = ByteCount(position + static_cast<quint64>(count)); byte-- > static_cast<int>(position / 8);)
        window = window << 8 | static_cast<quint8>(m_data[byte]);
    return static_cast<quint32>(LowBits(window >> position % 8, count));
}

std::optional<QByteArray> s_bit_vector::GetBits(quint64 position, quint64 count) const
{
    if (count != 0 && (count > m_bitCount || position > m_bitCount - count))
        return std::nullopt;
    QByteArray bytes;
    for (const quint64 end = position + count; position < end; position += 8)
        bytes += static_cast<char>(*GetNumber(position, static_cast<int>(std::min<quint64>(end - position, 8))));
    return bytes;
}
