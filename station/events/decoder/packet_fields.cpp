#include "station/events/decoder/packet_fields.h"

#include "station/core/records/event_code_dict.h"

#include <array>

namespace {

constexpr quint8 kZoneRecord = 0x01;

quint8 UserOfType(quint8 type)
{
    return (type & 0x1F) + 1;
}

void CountZoneFromOne(DecodedMessage& message, CodeTrait countedFromZero)
{
    if (message.hasData && DeviceCodeOf(message.code).Has(countedFromZero))
        ++message.data;
}

void DecodeZoneRecord(DecodedMessage& message, const PacketBytes& bus)
{
    DecodeCodeRecord(message, bus[4], bus[5]);
    message.linkOnly = message.code == kMessLinkOnly;
    CountZoneFromOne(message, kFromZeroOnBus);
}

void DecodeDirectBusMessage(DecodedMessage& message, const PacketBytes& bus)
{
    const quint8 level = bus[0] >> 3 & 0x0E;
    message.link.repeaterLevel = level != 0 ? level + 1 : 0;
    message.address = {static_cast<quint16>((bus.Word(1, 2) & 0x7FF) + 1), static_cast<quint8>((bus[1] >> 4) + 1)};
    if (message.link.channelPer == kOwnPanelChannel)
        message.address = kControlPanelAddr;

    const quint8 type = bus[3];
    if (type >= 0x80) {
        DecodeArmingRecord(message, type, bus.Word(4, 5));
    } else if (type >= 0x40) {
        DecodePeriodicRecord(message, type, bus.Word(4, 5));
    } else if (type >= 0x20) {
        DecodeUserRecord(message, type, bus[4], bus[5]);
    } else if (type >= 0x10) {
        DecodeCodeRecord(message, bus[4], bus[5]);
        CountZoneFromOne(message, kFromZeroInOldRecords);
    } else if (type == kZoneRecord) {
        DecodeZoneRecord(message, bus);
    }
}

void DecodeBusContactId(DecodedMessage& message, const PacketBytes& bus, quint8 linkSource)
{
    const int group = (bus[3] & 0x1C) << 2 | (linkSource & 0x0F);
    SetContactId(message, bus.Word(3, 4) & 0x3FF, !bus.Bit(5, 7), static_cast<quint16>(group << 8 | (bus[5] & 0x7F)));
}

void DecodeBusCpuReset(DecodedMessage& message, const PacketBytes& bus)
{
    message.cpuReset = {.type = static_cast<quint8>((bus[5] >> 3 & 0x18) | (bus[3] & 0x07)),
                        .versionMajor = static_cast<quint8>(bus[4] & 0x7F),
                        .versionMinor = static_cast<quint8>((bus[4] >> 1 & 0x40) | (bus[5] & 0x3F))};
    SetEvent(message, kMessProcessorReset);
}

void DecodeRoutedBusMessage(DecodedMessage& message, const PacketBytes& bus, quint8 linkSource)
{
    if (bus.Bit(1, 3))
        return;
    message.link.repeaterLevel = bus[1] >> 4;
    message.link.routePosition = (bus[0] >> 5) + 1;
    message.address = {static_cast<quint16>(bus.Word(0, 2) & 0x1FFF), 1};
    if (!message.address.IsValid())
        return;

    const quint8 type = bus[3];
    if ((type & 0xE0) == 0xC0) {
        DecodeBusContactId(message, bus, linkSource);
    } else if (type >= 0x80) {
        DecodeArmingRecord(message, type, bus.Word(4, 5));
    } else if ((type & 0xE0) == 0x20) {
        DecodeUserRecord(message, type, bus[4], bus[5]);
    } else if ((type & 0xF0) == 0x10) {
        message.busSubAddress = type & 0x0F;
        DecodeZoneRecord(message, bus);
    } else if ((type & 0xF8) == 0x08) {
        DecodeBusCpuReset(message, bus);
    } else if (type == 0x07) {
        SetDataWord(message, bus.Word(4, 5));
        SetEvent(message, kMessAccessControl);
    } else if ((type & 0xFC) == 0x04) {
        DecodePeriodicRecord(message, type, bus.Word(4, 5));
    } else if (type == kZoneRecord) {
        DecodeZoneRecord(message, bus);
    } else if (type == 0) {
        SetDataWord(message, bus.Word(5, 4));
        SetEvent(message, kMessParameter);
    }
}

} // namespace

void SetEvent(DecodedMessage& message, quint16 code)
{
    message.code = code;
    message.auxiliary = code == kMessAuxiliary;
    message.decoded = true;
}

void SetUser(DecodedMessage& message, quint8 user)
{
    message.user = user;
    message.hasUser = true;
}

void SetZoneNumber(DecodedMessage& message, quint8 zone)
{
    message.data = zone;
    message.hasData = true;
    message.dataIsZoneNumber = true;
}

void SetDataWord(DecodedMessage& message, quint16 word)
{
    message.data = word;
    message.hasData = true;
    message.dataIs16Bits = true;
}

void SetZoneMask(DecodedMessage& message, quint16 mask)
{
    SetDataWord(message, mask);
    message.dataIsZoneNumber = false;
}

void SetContactId(DecodedMessage& message, quint16 code, bool restoral, quint16 word)
{
    message.contactId = s_CidCode{code, restoral}.GetValue();
    SetDataWord(message, word);
    SetEvent(message, kMessContactId);
}

void DecodeArmingRecord(DecodedMessage& message, quint8 type, quint16 mask)
{
    constexpr std::array<std::optional<quint16>, 4> kCodes = {kMessAccess, kMessArmed, std::nullopt, kMessDisarmed};
    if (const auto code = kCodes[type >> 5 & 0x03]) {
        SetUser(message, UserOfType(type));
        SetZoneMask(message, mask);
        SetEvent(message, *code);
    }
}

void DecodePeriodicRecord(DecodedMessage& message, quint8 type, quint16 mask)
{
    constexpr std::array<std::optional<quint16>, 4> kCodes = {kMessTestPeriodic, kMessProtectionPeriodic,
                                                              kMessAlarmMask, std::nullopt};
    if (const auto code = kCodes[type & 0x03]) {
        SetZoneMask(message, mask);
        SetEvent(message, *code);
    }
}

void DecodeCodeRecord(DecodedMessage& message, quint8 code, quint8 zone)
{
    if (code & 0x80)
        SetZoneNumber(message, zone);
    SetEvent(message, code & 0x7F);
}

void DecodeUserRecord(DecodedMessage& message, quint8 type, quint8 code, quint8 zone)
{
    SetUser(message, UserOfType(type));
    DecodeCodeRecord(message, code, zone);
}

void DecodeBusMessage(DecodedMessage& message, const PacketBytes& bus, quint8 linkSource)
{
    if (message.routed)
        DecodeRoutedBusMessage(message, bus, linkSource);
    else
        DecodeDirectBusMessage(message, bus);

    if (!message.decoded) {
        message.code = kMessUndecoded;
        message.rawHexText = QString::fromLatin1(bus.Mid(0, bus.Size()).toHex(' ').toUpper());
    }
}
