#include "station/core/records/mess_filter.h"

#include "common/device_codes.h"
#include "station/core/text/bitset_texts.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/number_lists.h"

namespace {

/// The station's own event, which has a box among the devices' messages.
constexpr int kScheduleViolated = 275;

/// Fills the set from the digits of a stored text, last digit first, and returns the option letters after them.
template <size_t N>
QString ReadBits(const QString& text, std::bitset<N>& bits)
{
    int end = text.size();
    while (end > 0 && QStringLiteral("FRT").contains(text[end - 1]))
        --end;
    bits = BitsetFromBitString<N>(text.left(end));
    return text.mid(end);
}

const char* Letter(bool set, const char* letter)
{
    return set ? letter : "";
}

/// Tests member `number` of a set that counts from 1.
template <size_t N>
bool Holds(const std::bitset<N>& bits, int number)
{
    return number >= 1 && number <= static_cast<int>(N) && bits[static_cast<size_t>(number - 1)];
}

/// "4+2" signals are chosen by their kind, and the station's own events start at 256.
bool HasNoBox(int messageClass)
{
    return messageClass >= 1 && messageClass < 256 && messageClass != kMessCode4p2 &&
           DeviceCodeOf(static_cast<quint32>(messageClass)).filter.groups == 0;
}

template <size_t N>
void Add(std::bitset<N>& bits, quint64 number)
{
    if (number >= 1 && number <= N)
        bits.set(number - 1);
}

/// Applies the two characters that follow an 'x'. False when they end the reading.
bool ApplyCompactItem(s_MessFilter& filter, const QString& item)
{
    const bool isSwitch = item[1] == '0' || item[1] == '1';
    if (item[0] == 'L') {
        if (isSwitch)
            filter.on = item[1] == '0';
    } else if (item[0] == 'R') {
        if (isSwitch)
            filter.classOption = filter.commonKind = item[1] == '1';
    } else if (item[0] == 'S') {
        const quint64 kind = HexTextToInt(item.mid(1));
        filter.commonKind |= kind == 0;
        Add(filter.kinds, kind);
    } else if (HexDigitValue(item[0])) {
        Add(filter.classes, HexTextToInt(item));
    } else {
        return false;
    }
    return true;
}

s_MessFilter ParseCompactForm(const QString& text)
{
    s_MessFilter filter;
    for (int at = text.indexOf('x'); at >= 0 && at + 2 < text.size(); at = text.indexOf('x', at + 3)) {
        if (!ApplyCompactItem(filter, text.mid(at + 1, 2)))
            break;
    }
    return filter;
}

std::bitset<s_MessFilter::kCidCount> ParseCidSet(const QString& text)
{
    std::bitset<s_MessFilter::kCidCount> set;
    ParseNumberList(text, s_MessFilter::kCidCount, 0, [&set](int slot) { set.set(static_cast<size_t>(slot)); });
    return set;
}

bool HoldsCid(const std::bitset<s_MessFilter::kCidCount>& set, int number)
{
    return set.none() || Holds(set, number + 1);
}

} // namespace

s_MessFilter MessFilter_ParseTexts(const MessFilterTexts& texts)
{
    if (texts.classes.startsWith('x'))
        return ParseCompactForm(texts.classes);

    s_MessFilter filter;
    const QString classLetters = ReadBits(texts.classes, filter.classes);
    const QString kindLetters = ReadBits(texts.kinds, filter.kinds);
    const QString zoneLetters = ReadBits(texts.zones, filter.zones);
    filter.on = classLetters.contains('F') || kindLetters.contains('F');
    filter.classOption = classLetters.contains('R');
    filter.withCode275 = classLetters.contains('T');
    filter.commonKind = kindLetters.contains('R');
    filter.zonesOn = zoneLetters.contains('F');
    filter.zoneOption = zoneLetters.contains('R');
    return filter;
}

MessFilterTexts MessFilter_BuildTexts(const s_MessFilter& filter)
{
    return {
        BitsetToBitString(filter.classes) + Letter(filter.classOption, "R") + Letter(filter.on, "F") +
            Letter(filter.withCode275, "T"),
        BitsetToBitString(filter.kinds) + Letter(filter.commonKind, "R") + Letter(filter.on, "F"),
        BitsetToBitString(filter.zones) + Letter(filter.zoneOption, "R") + Letter(filter.zonesOn, "F"),
    };
}

void MessFilter_SetCidTexts(s_MessFilter& filter, const QString& codes, const QString& parts)
{
    filter.cidCodesText = codes;
    filter.cidPartsText = parts;
    filter.cidCodes = ParseCidSet(filter.cidCodesText);
    filter.cidParts = ParseCidSet(filter.cidPartsText);
}

bool MessFilter_TestClassBit(const s_MessFilter& filter, int messageClass, bool respectOff)
{
    if (respectOff && !filter.on)
        return messageClass >= 1 && messageClass <= s_MessFilter::kClassCount;
    return Holds(filter.classes, messageClass) || (filter.classOption && HasNoBox(messageClass));
}

bool MessFilter_TestClass(const s_MessFilter& filter, int messageClass, int kind, quint32 contactId, bool respectOff)
{
    if (!MessFilter_TestClassBit(filter, messageClass, respectOff))
        return false;
    if (respectOff && !filter.on)
        return true;
    if (messageClass == kMessCode4p2)
        return kind >= 1 && kind <= s_MessFilter::kKindCount ? Holds(filter.kinds, kind) : filter.commonKind;
    if (messageClass == kMessContactId)
        return HoldsCid(filter.cidCodes, static_cast<int>(contactId % 1000));
    return true;
}

bool MessFilter_TestCidPart(const s_MessFilter& filter, int messageCode, int part)
{
    return messageCode != kMessContactId || HoldsCid(filter.cidParts, part);
}

bool MessFilter_TestMessage(const s_MessFilter& filter, const FilteredMessage& message)
{
    if (!MessFilter_TestClass(filter, message.messageClass, message.kind, message.contactId, false))
        return false;
    if (!Holds(filter.classes, message.messageClass) && !message.needsQuit)
        return false;
    if (!message.hasZones || !filter.zonesOn)
        return true;
    return message.zoneBits == 0 ? filter.zoneOption : (filter.zones.to_ulong() & message.zoneBits) != 0;
}

bool MessFilter_IsOffOrFlag1(const s_MessFilter& filter)
{
    return !filter.on || filter.classOption;
}

bool MessFilter_Flag5AndCode275(const s_MessFilter& filter, int messageCode)
{
    return filter.withCode275 && messageCode == kScheduleViolated;
}
