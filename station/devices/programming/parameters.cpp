#include "station/devices/programming/parameters.h"

#include "common/bytes/byte_io.h"
#include "common/text/cp1251.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/text_helpers.h"
#include "station/devices/programming/parameter_errors.h"

#include <QRegularExpression>

#include <bit>
#include <map>

namespace {

using Type = s_SDT_ParamInfo::Type;
using Control = s_SDT_ParamInfo::Control;
using Error = ParameterError;

constexpr int kValueBits = 64;
constexpr int kMostCells = 32;
constexpr quint64 kAllBits = ~quint64(0);

enum class Shape { Number, Text, Grid };

struct TypeTraits {
    Control control;
    Shape shape = Shape::Number;
};

/// Null for an unknown type.
const TypeTraits* TraitsOf(Type type)
{
    static const std::map<Type, TypeTraits> traits = {
        {Type::CheckBox, {Control::CheckBox}},
        {Type::Decimal, {Control::Edit}},
        {Type::Bcd, {Control::Edit}},
        {Type::Hexadecimal, {Control::Edit}},
        {Type::Signed, {Control::Edit}},
        {Type::Text, {Control::Edit, Shape::Text}},
        {Type::ComboIndex, {Control::Combo}},
        {Type::CellMask, {Control::Cells}},
        {Type::CellMaskOf15, {Control::Cells}},
        {Type::AtMostOneCell, {Control::Cells}},
        {Type::ChoiceInRow, {Control::Cells}},
        {Type::ChoiceInColumn, {Control::Cells}},
        {Type::NumberedChoice, {Control::Cells}},
        {Type::OwnWord, {Control::Own}},
        {Type::OwnNumber24, {Control::Own}},
        {Type::OwnNumber26, {Control::Own}},
        {Type::OwnGrid20, {Control::Own, Shape::Grid}},
        {Type::OwnGridOfOne, {Control::Own, Shape::Grid}},
        {Type::OwnGrid22, {Control::Own, Shape::Grid}},
        {Type::OwnGrid23, {Control::Own, Shape::Grid}},
        {Type::OwnGrid25, {Control::Own, Shape::Grid}},
    };
    const auto found = traits.find(type);
    return found == traits.end() ? nullptr : &found->second;
}

int BitsOf(const s_SDT_ParamInfo& info)
{
    constexpr int kAlsoEightBytes = 60;
    return info.bits == kAlsoEightBytes ? kValueBits : info.bits;
}

qint64 SizeInMap(const s_SDT_ParamInfo& info)
{
    if (info.HoldsBytes())
        return qint64(info.elementSize) * (info.type == Type::Text ? 1 : info.elementCount);
    return info.type == Type::OwnWord ? 2 : std::max(1, BitsOf(info) / 8);
}

quint64 LargestOf(int bits)
{
    return kAllBits >> (kValueBits - bits);
}

bool IsPackedDecimal(const s_SDT_ParamInfo& info)
{
    return info.type == Type::Bcd && info.mask == 0;
}

/// The largest number that the parameter's place in the map can hold.
quint64 CapacityOf(const s_SDT_ParamInfo& info)
{
    if (!IsPackedDecimal(info))
        return LargestOf(std::min(BitsOf(info), int(SizeInMap(info)) * 8));
    quint64 limit = 1;
    for (int byte = 0; byte < SizeInMap(info); ++byte)
        limit *= 100;
    return limit - 1;
}

std::pair<quint64, quint64> Bounds(const s_SDT_ParamInfo& info)
{
    return {info.minimum, info.maximum == 0 ? CapacityOf(info) : std::min(info.maximum, CapacityOf(info))};
}

/// A bound of 0 is not set.
std::pair<qint64, qint64> SignedBounds(const s_SDT_ParamInfo& info)
{
    constexpr qint64 kLeast = -128;
    constexpr qint64 kMost = 127;
    return {info.minimum == 0 ? kLeast : std::max(qint64(info.minimum), kLeast),
            info.maximum == 0 ? kMost : std::min(qint64(info.maximum), kMost)};
}

Status CheckType(const s_SDT_ParamInfo& info)
{
    if (info.number == 0 || !TraitsOf(info.type))
        return ParameterFailure(Error::UnsoundDescriptor);
    bool sound = info.HoldsBytes() ? info.elementCount != 0 && info.elementSize != 0
                                   : info.elementCount == 0 && info.elementSize == 0;
    if (info.type == Type::CellMaskOf15)
        sound = sound && info.bits == 16;
    if (info.type == Type::OwnGridOfOne)
        sound = sound && info.bits == 8 && info.elementCount == 1;
    return sound ? Status() : ParameterFailure(Error::UnsoundDescriptor);
}

Status CheckBits(const s_SDT_ParamInfo& info)
{
    const int bits = BitsOf(info);
    const bool masked = bits >= 1 && bits <= 7;
    if (bits == 0)
        return ParameterFailure(Error::NoBits);
    if (masked && info.mask == 0)
        return ParameterFailure(Error::NoMask);
    if (masked ? quint64(info.mask >> std::countr_zero(info.mask)) != LargestOf(bits) : info.mask != 0)
        return ParameterFailure(Error::MaskUnlikeBits);
    if (bits == s_SDT_ParamInfo::kChoosesStep)
        return {};
    const int most = info.ControlKind() == Control::Cells ? kMostCells : kValueBits;
    if ((!masked && (bits < 0 || bits > most || bits % 8 != 0)) || (info.type == Type::Signed && bits != 8))
        return ParameterFailure(Error::UnknownBitCount);
    return {};
}

Status CheckBounds(const s_SDT_ParamInfo& info)
{
    const auto inOrder = [](auto bounds) { return bounds.first <= bounds.second; };
    bool sound = false;
    if (info.bits == s_SDT_ParamInfo::kChoosesStep)
        sound = info.minimum <= info.maximum;
    else if (info.type == Type::Signed)
        sound = inOrder(SignedBounds(info));
    else
        sound = info.HoldsBytes() || inOrder(Bounds(info));
    return sound ? Status() : ParameterFailure(Error::MinimumAboveMaximum);
}

Status CheckSubTable(const s_SDT_ParamInfo& info)
{
    if (info.bits != s_SDT_ParamInfo::kChoosesStep)
        return {};
    if (info.type != Type::ComboIndex)
        return ParameterFailure(Error::SubTableWithoutList);
    if (!info.subTable)
        return ParameterFailure(Error::NoSubTable);
    if (info.subTable->rows.empty())
        return ParameterFailure(Error::EmptySubTable);
    return info.subTable->stepSize > 0 ? Status() : ParameterFailure(Error::BadStepSize);
}

Status CheckNames(const s_SDT_ParamInfo& info)
{
    if (info.control.isEmpty())
        return ParameterFailure(Error::NoControlName);
    if (info.control == info.mirror)
        return ParameterFailure(Error::BadMirror);
    if (info.Has(s_SDT_ParamInfo::PassesSelection) && (info.type != Type::ComboIndex || info.mirror.isEmpty()))
        return ParameterFailure(Error::BadMirrorSource);
    return {};
}

/// Its own inverse.
quint8 InDigitOrder(const s_SDT_ParamInfo& info, quint8 byte)
{
    return info.Has(s_SDT_ParamInfo::SwappedDigits) ? std::rotl(byte, 4) : byte;
}

/// Its own inverse.
QByteArray InByteOrder(const s_SDT_ParamInfo& info, QByteArray bytes)
{
    if (info.Has(s_SDT_ParamInfo::BigEndian))
        std::ranges::reverse(bytes);
    return bytes;
}

quint64 Unpacked(const s_SDT_ParamInfo& info, const QByteArray& place)
{
    quint64 number = 0;
    for (const char byte : place) {
        const quint8 digits = InDigitOrder(info, quint8(byte));
        number = number * 100 + (digits >> 4) * 10 + (digits & 0x0F);
    }
    return number;
}

QByteArray Packed(const s_SDT_ParamInfo& info, quint64 number, int size)
{
    QByteArray place(size, '\0');
    for (int at = size - 1; at >= 0; --at, number /= 100)
        place[at] = char(InDigitOrder(info, quint8(number / 10 % 10 << 4 | number % 10)));
    return place;
}

quint64 DecodeNumber(const s_SDT_ParamInfo& info, const QByteArray& place)
{
    const auto first = quint8(place.front());
    if (info.mask != 0)
        return (first & info.mask) >> std::countr_zero(info.mask);
    if (info.type == Type::Signed)
        return quint64(qint64(qint8(first)));
    if (IsPackedDecimal(info))
        return Unpacked(info, place);
    return ByteReader(InByteOrder(info, place).leftJustified(sizeof(quint64), '\0')).U64();
}

/// What `place` holds once the value is in it.
QByteArray Encode(const s_SDT_ParamInfo& info, QByteArray place, const ParameterValue& value)
{
    if (info.HoldsBytes())
        return std::get<QByteArray>(value).leftJustified(place.size(), '\0');
    const quint64 number = std::get<quint64>(value);
    if (IsPackedDecimal(info))
        return Packed(info, number, place.size());
    if (info.mask == 0)
        return InByteOrder(info, ByteWriter().U64(number).Data().left(place.size()));
    place[0] = char((place.at(0) & ~info.mask) | (number << std::countr_zero(info.mask) & info.mask));
    return place;
}

ParameterValue Clamped(const s_SDT_ParamInfo& info, const ParameterValue& value)
{
    if (info.HoldsBytes()) {
        const bool terminated = info.type == Type::Text && !info.Has(s_SDT_ParamInfo::Unterminated);
        return std::get<QByteArray>(value).left(int(SizeInMap(info)) - (terminated ? 1 : 0));
    }
    if (info.type == Type::Signed) {
        const auto [least, most] = SignedBounds(info);
        return quint64(std::clamp(qint64(std::get<quint64>(value)), least, most));
    }
    const auto [least, most] = Bounds(info);
    return std::clamp(std::get<quint64>(value), least, most);
}

QString Without(const char* unwanted, QString text)
{
    return text.remove(QRegularExpression(unwanted));
}

/// Of a text of decimal digits alone.
quint64 SaturatedNumber(const QString& digits)
{
    bool fits = false;
    const quint64 number = digits.toULongLong(&fits);
    return fits || digits.isEmpty() ? number : kAllBits;
}

} // namespace

bool s_SDT_ParamInfo::HoldsBytes() const
{
    const TypeTraits* traits = TraitsOf(type);
    return traits && traits->shape != Shape::Number;
}

Status s_SDT_ParamInfo::Check(int mapSize) const
{
    for (const auto check : {CheckType, CheckBits, CheckBounds, CheckSubTable, CheckNames}) {
        if (Status sound = check(*this); !sound)
            return sound;
    }
    if (address >= kAddressLimit)
        return ParameterFailure(Error::AddressTooLarge);
    return address >= 0 && address + SizeInMap(*this) <= mapSize ? Status() : ParameterFailure(Error::BeyondMap);
}

Control s_SDT_ParamInfo::ControlKind() const
{
    return TraitsOf(type)->control;
}

ParameterValue s_SDT_ParamInfo::Load(const QByteArray& map) const
{
    const QByteArray place = map.mid(address, int(SizeInMap(*this)));
    if (HoldsBytes())
        return type == Type::Text ? place.split('\0').front() : place;
    const quint64 number = DecodeNumber(*this, place);
    return type == Type::CheckBox ? quint64(number != 0) : number;
}

bool s_SDT_ParamInfo::Store(QByteArray& map, const ParameterValue& value) const
{
    // A value may have several forms in the map (a text and what follows its end): the device's own stays.
    const ParameterValue clamped = Clamped(*this, value);
    if (Has(NotExchanged) || Has(ReadOnly) || clamped == Load(map))
        return false;
    const int size = int(SizeInMap(*this));
    map.replace(address, size, Encode(*this, map.mid(address, size), clamped));
    return true;
}

void s_SDT_ParamInfo::Reset(QByteArray& map) const
{
    Store(map, HoldsBytes() ? ParameterValue(QByteArray()) : minimum);
}

QString s_SDT_ParamInfo::ToText(const ParameterValue& value) const
{
    if (type == Type::Text)
        return FromCp1251(std::get<QByteArray>(value));
    const quint64 number = std::get<quint64>(value);
    if (type == Type::Hexadecimal)
        return QString::number(number, 16).rightJustified(2 * int(SizeInMap(*this)), '0');
    return type == Type::Signed ? QString::number(qint64(number)) : QString::number(number);
}

ParameterValue s_SDT_ParamInfo::FromText(const QString& text) const
{
    switch (type) {
    case Type::Text:
        return ToCp1251(text);
    case Type::Hexadecimal:
        return HexTextToInt(text.trimmed());
    case Type::Bcd: // A letter ends the number.
        return quint64(TextToInt64(Without("[^0-9a-fA-F]", text)));
    case Type::Signed:
        return quint64(TextToInt64(Without("[^0-9-]", text)));
    default:
        return SaturatedNumber(Without("[^0-9]", text));
    }
}
