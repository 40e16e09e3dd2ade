#pragma once

#include <QByteArray>

#include <optional>

/// The smallest width, at least 1, that holds the value. `mask` is given the greatest value of that width.
int BitsNeeded(quint64 value, quint64* mask = nullptr);

constexpr quint64 RoundUpTo8(quint64 value)
{
    return (value + 7) / 8 * 8;
}

/// A string of bits, least significant first: bit k is bit k mod 8 of byte k / 8. Unused high bits are 0.
class s_bit_vector {
public:
    s_bit_vector() = default;
    /// The bits of the bytes, of the last one only the lowest `bitsInLastByte`. Empty when those are 0.
    explicit s_bit_vector(QByteArray bytes, quint8 bitsInLastByte = 8);

    quint64 GetBitCount() const { return m_bitCount; }
    int GetFreeBitsInLastByte() const { return static_cast<int>(RoundUpTo8(m_bitCount) - m_bitCount); }
    /// The used bits of the last byte.
    quint8 GetRightMask() const { return m_data.isEmpty() ? 0 : 0xFF >> GetFreeBitsInLastByte(); }
    /// As many low bits as the last byte has free.
    quint8 GetLeftMaskMirrored() const { return static_cast<quint8>((1 << GetFreeBitsInLastByte()) - 1); }
    const QByteArray& Bytes() const { return m_data; }

    /// Appends the first `count` bits of the source, and of an empty one nothing. False, with nothing appended, when
    /// another source has fewer.
    bool AppendBits(const QByteArray& source, quint64 count);
    /// `count` bits, the first in bit 0 of the first byte; nothing when they reach past the end.
    std::optional<QByteArray> GetBits(quint64 position, quint64 count) const;

    /// The same with the low bits of a number, 32 at most.
    void AppendNumber(quint32 value, int count);
    std::optional<quint32> GetNumber(quint64 position, int count) const;

private:
    QByteArray m_data;
    quint64 m_bitCount = 0;
};
