#pragma once

#include <QByteArray>

#include <optional>

/// The smallest width, at least 1, that holds the value.
int BitsNeeded(quint64 value);

constexpr quint64 RoundUpTo8(quint64 value)
{
    return (value + 7) / 8 * 8;
}

/// A string of bits, least significant first: bit k is bit k mod 8 of byte k / 8. Unused high bits are 0.
class s_bit_vector {
public:
    s_bit_vector() = default;
    /// All the bits of the bytes.
    explicit s_bit_vector(QByteArray bytes);

    quint64 GetBitCount() const { return m_bitCount; }
    const QByteArray& Bytes() const { return m_data; }

    /// Appends the low `count` bits, 32 at most.
    void AppendBits(quint32 value, int count);
    /// `count` bits, 32 at most, as a number; nothing when they reach past the end.
    std::optional<quint32> GetBits(quint64 position, int count) const;

private:
    QByteArray m_data;
    quint64 m_bitCount = 0;
};
