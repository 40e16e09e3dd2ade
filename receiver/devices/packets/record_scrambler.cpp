#include "receiver/devices/packets/record_scrambler.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"

#include <bit>

namespace {

constexpr int kScrambledSize = 8;
constexpr int kPlainSize = 7;
constexpr int kPlainBits = 8 * kPlainSize;

// The three tables that devices hold as well.

/// Which of the 64 scrambled bits an entry names. Each quarter starts with one order of the 56 plain bits.
constexpr int SelectorTable(int index)
{
    const int place = index % 64;
    const int shifted = place < kPlainBits ? (place + 13 * (index / 64)) % kPlainBits : place;
    return (37 * shifted + 11) % 64;
}

constexpr int MaskTable(int index)
{
    return (73 * index + 29 * (index / 32) + 41) % 256;
}

constexpr int CheckTable(int index)
{
    return (101 * index + 53 * (index / 64) + 7) % 256;
}

quint64 GatherBits(quint64 scrambled, int firstEntry, int count)
{
    quint64 value = 0;
    for (int bit = 0; bit < count; ++bit)
        value |= ((scrambled >> SelectorTable(firstEntry + bit)) & 1) << bit;
    return value;
}

/// Everything that follows from the selector byte hidden in a record.
class RecordKey {
public:
    explicit RecordKey(quint8 selector) : m_selector(selector), m_companion(std::rotl(selector, 3))
    {
        m_companion += std::popcount(selector) % 2;
    }

    quint8 Mask(int i) const { return MaskTable(8 * m_selector + i) + Addend(i); }
    quint8 Check(int i) const { return CheckTable(7 * m_selector + i) + Addend(kPlainSize + i); }

    int BitOrderStart() const
    {
        if (m_companion & 0x80)
            return m_companion & 0x10 ? 64 : 128;
        return m_companion & 0x10 ? 192 : 0;
    }

private:
    quint8 Addend(int i) const { return i % 2 == 0 ? m_selector : m_companion; }

    quint8 m_selector;
    quint8 m_companion;
};

} // namespace

std::optional<QByteArray> DescrambleRecord(const QByteArray& record, quint32 adminpass)
{
    ByteReader reader(record);
    const quint64 scrambled = reader.U64();
    const quint16 checkValue = reader.U16Be();
    const RecordKey key(static_cast<quint8>(GatherBits(scrambled, kPlainBits, 8)));

    ByteWriter covered;
    covered.U64(scrambled);
    for (int i = 0; i < kScrambledSize; ++i)
        covered.U8(key.Check(i));
    if (!reader.Ok() || Crc16Ccitt(covered.U32Be(~adminpass).Data()) != checkValue)
        return std::nullopt;

    const quint64 masked = GatherBits(scrambled, key.BitOrderStart(), kPlainBits);
    ByteWriter plain;
    for (int i = 0; i < kPlainSize; ++i)
        plain.U8(static_cast<quint8>(masked >> (8 * i)) ^ key.Mask(i));
    return plain.Data();
}
