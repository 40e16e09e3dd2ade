#include "station/devices/programming/parameters.h"

#include "common/bytes/byte_io.h"

#include <bit>

namespace {

constexpr int kValueBits = 64;
constexpr quint64 kAllBits = ~quint64(0);

quint64 LargestOf(int bits)
{
    return kAllBits >> (kValueBits - bits);
}

int SizeInMap(int bits)
{
    return (bits + 7) / 8;
}

} // namespace

Status s_SDT_ParamInfo::Check(int mapSize) const
{
    const bool masked = bits >= 1 && bits <= 7;
    if (maximum != 0 && maximum < minimum)
        return Failure{"SDTerr_MinValueMoreThanMaxOne"};
    if (masked && mask == 0)
        return Failure{"SDTerr_BitPoleHasZeroMask"};
    if (masked ? quint64(mask >> std::countr_zero(mask)) != LargestOf(bits) : mask != 0)
        return Failure{"SDTerr_BitPoleMaskDoNotLikeToBitsNum"};
    if (!masked && (bits <= 0 || bits > kValueBits || bits % 8 != 0))
        return Failure{"SDTerr_UnKnownBitsNum"};
    if (address < 0 || address + SizeInMap(bits) > mapSize)
        return Failure{"выход за край карты"};
    return {};
}

quint64 s_SDT_ParamInfo::Load(const QByteArray& map) const
{
    const quint64 value = ByteReader(map.mid(address, SizeInMap(bits)).leftJustified(sizeof(quint64), '\0')).U64();
    return mask == 0 ? value : (value & mask) >> std::countr_zero(mask);
}

void s_SDT_ParamInfo::Store(QByteArray& map, quint64 value) const
{
    value = std::clamp(value, minimum, maximum != 0 ? maximum : LargestOf(bits));
    if (mask != 0)
        value = (map.at(address) & ~mask) | (value << std::countr_zero(mask) & mask);
    map.replace(address, SizeInMap(bits), ByteWriter().U64(value).Data().left(SizeInMap(bits)));
}

quint64 DigitsOf(const QString& text)
{
    quint64 number = 0;
    for (const QChar character : text) {
        if (character >= '0' && character <= '9')
            number = number >= kAllBits / 10 ? kAllBits : number * 10 + character.digitValue();
    }
    return number;
}
