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

int BitsNeeded(quint64 value)
{
    return std::max(1, static_cast<int>(std::bit_width(value)));
}

s_bit_vector::s_bit_vector(QByteArray bytes)
    : m_data(std::move(bytes)), m_bitCount(static_cast<quint64>(m_data.size()) * 8)
{
}

void s_bit_vector::AppendBits(quint32 value, int count)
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

std::optional<quint32> s_bit_vector::GetBits(quint64 position, int count) const
{
    if (position > m_bitCount || static_cast<quint64>(count) > m_bitCount - position)
        return std::nullopt;
    quint64 window = 0;
    for (int byte = ByteCount(position + static_cast<quint64>(count)); byte-- > static_cast<int>(position / 8);)
        window = window << 8 | static_cast<quint8>(m_data[byte]);
    return static_cast<quint32>(LowBits(window >> position % 8, count));
}
