#include "station/events/decoder/packet_decoder.h"

#include "station/events/decoder/packet_fields.h"
#include "station/objects/event_codes.h"

#include <algorithm>
#include <array>

namespace {

void DecodePacket(DecodedMessage& message, const PacketBytes& packet);

/// The channel in byte 1, and from `at` on the route and the object. False when the object is not a valid one.
bool DecodeRadioHeader(DecodedMessage& message, const PacketBytes& packet, int at)
{
    message.link.channelPri = packet[1] & 0x0F;
    message.routed = packet.Bit(1, 7);
    message.link.routePosition = (packet[at] & 0x07) + 1;
    message.link.repeaterLevel = packet[at] >> 4;
    message.link.panelLevel = packet[at + 1] & 0x0F;
    const quint8 partition = message.routed ? 1 : (packet[at + 1] >> 4) + 1;
    message.address = packet.Bit(1, 5) ? kControlPanelAddr : s_ObjAddr{packet.Word(at + 3, at + 2), partition};
    return message.address.IsValid();
}

/// Bytes 6 to 10, of which the first tells what the others hold.
void DecodeFlaggedEvent(DecodedMessage& message, const PacketBytes& packet)
{
    if (packet.Bit(6, 1))
        SetUser(message, packet[10]);
    if (packet.Bit(6, 2) && packet.Bit(6, 4))
        SetDataWord(message, packet.Word(9, 8));
    else if (packet.Bit(6, 2))
        SetZoneNumber(message, packet[8]);
    message.dataIsZoneNumber = packet.Bit(6, 3);
    SetEvent(message, packet[7]);
}

void SetGps(DecodedMessage& message, GpsRecord gps)
{
    const auto isImpossible = [](const GpsAngle& angle) { return angle.minutes >= 60 || angle.hundredths >= 100; };
    gps.formatError = isImpossible(gps.latitude) || isImpossible(gps.longitude);
    message.gps = gps;
    message.decoded = true;
}

GpsAngle Angle(int degrees, int minutes, int hundredths, bool negative = false)
{
    return {static_cast<quint8>(degrees & 0x7F), static_cast<quint8>(minutes & 0x3F),
            static_cast<quint8>(hundredths & 0x7F), negative};
}

void SetFuel(DecodedMessage& message, quint16 sensor, quint8 kind, const QByteArray& highByteFirst)
{
    qint64 value = 0;
    for (const char byte : highByteFirst)
        value = value << 8 | static_cast<quint8>(byte);
    message.fuel = {sensor, kind, value};
    SetEvent(message, kMessFuel);
    message.auxiliary = true;
}

void DecodeRadioPacket(DecodedMessage& message, const PacketBytes& packet)
{
    if (!DecodeRadioHeader(message, packet, 2))
        return;
    const quint8 type = packet[6];
    if ((type & 0xE0) == 0x20) {
        DecodeFlaggedEvent(message, packet);
    } else if ((type & 0xFC) == 0x5C && message.packetKind == kPacketRadio) {
        SetGps(message, {.latitude = Angle(0, packet[7], packet[8]), .longitude = Angle(0, packet[9], packet[10])});
    } else if ((type & 0xFC) == 0x44) {
        SetFuel(message, packet.Bit(6, 0) ? 2 : 1, 1, packet.Mid(7, 4));
    } else if ((type & 0xFC) == 0x40) {
        const int selector = packet[7] & 0x1F;
        const bool isKnown = selector < 4;
        SetFuel(message, isKnown ? selector % 2 + 1 : 0, isKnown ? selector / 2 + 1 : 0, packet.Mid(8, 3));
    } else if ((type & 0xFB) == 0x60 && packet[7] < 4) {
        SetContactId(message, packet.Word(7, 8), !packet.Bit(6, 2), packet.Word(10, 9));
    }
}

void DecodeTimedEvent(DecodedMessage& message, const PacketBytes& packet)
{
    const quint8 type = packet[10];
    const bool isPeriodic = message.routed ? (type & 0xFC) == 0x04 : (type & 0xC0) == 0x40;
    const bool isPlainCode = message.routed ? type == 0x01 : (type & 0xF0) == 0x10;
    if (type >= 0x80)
        DecodeArmingRecord(message, type, packet.Word(11, 12));
    else if (isPeriodic)
        DecodePeriodicRecord(message, type, packet.Word(11, 12));
    else if ((type & 0xE0) == 0x20)
        DecodeUserRecord(message, type, packet[11], packet[12]);
    else if (isPlainCode)
        DecodeCodeRecord(message, packet[11], packet[12]);
}

quint16 GpsStatus(const PacketBytes& packet)
{
    const int middleBits = (packet[8] >> 1 | packet[7]) >> 5;
    return static_cast<quint16>(packet.Bit(11, 7) << 15 | middleBits << 10 | packet.Bit(11, 6) << 9);
}

void DecodeTimedGps(DecodedMessage& message, const PacketBytes& packet)
{
    SetGps(message, {.latitude = Angle(packet[7], packet[8], packet[9], packet.Bit(9, 7)),
                     .longitude = Angle(packet[10], packet[11], packet[12], packet.Bit(12, 7)),
                     .altitude = static_cast<quint16>(packet.Word(14, 15) & 0x7FFF),
                     .belowSeaLevel = packet.Bit(14, 7),
                     .speed = packet[13],
                     .status = GpsStatus(packet)});
    message.auxiliary = true;
}

void DecodeTimedFuel(DecodedMessage& message, const PacketBytes& packet)
{
    QByteArray value = packet.Mid(9, 7);
    std::ranges::reverse(value);
    SetFuel(message, packet[8], packet[7], value);
}

void DecodeTimedPacket(DecodedMessage& message, const PacketBytes& packet)
{
    constexpr int kSummedBytes = 17;
    quint8 sum = 0;
    for (int position = 0; position < kSummedBytes; ++position)
        sum += packet[position];
    if (sum != 0 || packet.Bit(1, 4) || packet.Bit(6, 7) || packet.Bit(17, 3))
        return;
    if (!DecodeRadioHeader(message, packet, 17))
        return;

    message.offline = packet.Bit(1, 6);
    message.clock = {.year = static_cast<quint8>(packet[6] & 0x7F),
                     .month = static_cast<quint8>((packet[4] >> 6) << 2 | packet[5] >> 6),
                     .day = static_cast<quint8>(packet[2] & 0x1F),
                     .hour = static_cast<quint8>(packet[3] & 0x1F),
                     .minute = static_cast<quint8>(packet[4] & 0x3F),
                     .second = static_cast<quint8>(packet[5] & 0x3F),
                     .hourTopBits = static_cast<quint8>(packet[3] >> 5)};
    constexpr std::array kRecordDecoders = {DecodeTimedEvent, DecodeTimedGps, DecodeTimedFuel};
    if (const std::size_t recordClass = packet[2] >> 5; recordClass < kRecordDecoders.size())
        kRecordDecoders[recordClass](message, packet);
}

void DecodeContainer(DecodedMessage& message, const PacketBytes& packet)
{
    const int payloadSize = packet[2];
    if (packet.Size() < payloadSize + kContainerOverhead)
        return;
    const QByteArray payload = packet.Mid(kContainerPayloadStart, payloadSize);
    if (packet[1] == kContainerOfPacket) {
        DecodePacket(message, PacketBytes(payload));
    } else if (packet[1] == kContainerOfZones) {
        message.zoneList.emplace();
        for (int item = 0; item + 2 <= payload.size(); item += 2)
            message.zoneList->append(payload.at(item));
        message.address = kControlPanelAddr;
        message.auxiliary = true;
        message.decoded = true;
    }
}

void DecodeBusPacket(DecodedMessage& message, const PacketBytes& packet)
{
    const bool hasSender = message.packetKind != kPacketBus;
    message.link.channelPri = packet[1];
    message.link.channelPer = packet[2] & (hasSender ? 0x0F : 0x7F);
    if (const int level = packet[2] >> 4 & 0x07; hasSender && level != 0)
        message.link.gsmLevel = static_cast<quint8>(2 * level + 1);
    if (packet.Bit(2, 7))
        return;

    message.link.panelLevel = packet[3] & 0x0F;
    message.routed = packet[10] != 0;
    DecodeBusMessage(message, PacketBytes(packet.Mid(4, 6)), packet[3] >> 4);

    const auto doubleWord = [&packet](int at) {
        return quint32{packet.Word(at, at + 1)} << 16 | packet.Word(at + 2, at + 3);
    };
    message.realNumber = message.address.NOMER;
    if (hasSender) {
        message.link.sender = {doubleWord(13), packet.Word(17, 18)};
        message.imei = packet.Word(19, 20);
    }
    if (message.packetKind == kPacketBusWithGroup)
        message.regionGroup = doubleWord(21);
}

/// The end of a lettered event: nothing, or a user and then nothing.
bool DecodeOptionalUser(DecodedMessage& message, const PacketBytes& packet, int at)
{
    if (packet[at] == 0)
        return true;
    if (packet[at] >> 6 != 1)
        return false;
    SetUser(message, (packet[at] & 0x3F) + 1);
    return packet[at + 1] == 0;
}

void DecodeLetterEPacket(DecodedMessage& message, const PacketBytes& packet)
{
    constexpr quint8 kEventRecord = 16;
    constexpr quint8 kCode4p2Record = 17;
    constexpr quint8 kMaskFollows = 0x82;
    constexpr quint8 kZoneFollows = 0xA1;

    message.packetKind = kPacketLetterE;
    (packet.Bit(1, 3) ? message.link.repeaterLevel : message.link.panelLevel) = packet[1] & 0x07;
    message.address = {static_cast<quint16>((packet.Word(2, 3) & 0x7FF) + 1),
                       static_cast<quint8>((packet[2] >> 4) + 1)};

    int userAt = 6;
    if (packet[6] == kMaskFollows) {
        SetZoneMask(message, packet.Word(7, 8));
        userAt = 9;
    } else if (packet[6] == kZoneFollows) {
        SetZoneNumber(message, packet[7]);
        userAt = 8;
    }
    if (packet[4] == kEventRecord && DecodeOptionalUser(message, packet, userAt))
        SetEvent(message, packet[5]);
    else if (packet[4] == kCode4p2Record && packet[6] == kZoneFollows && packet[8] == 0)
        SetEvent(message, kMessCode4p2);
}

void DecodeLetterFPacket(DecodedMessage& message, const PacketBytes& packet)
{
    message.address = {packet.Word(5, 4), static_cast<quint8>(std::max(packet[3] >> 3, 1))};
    if (!message.address.IsValid())
        return;
    message.link.channelPri = packet[1] & 0x07;
    message.link.repeaterLevel = packet[2] >> 4 & 0x07;
    message.link.routePosition = packet[2] & 0x07;
    message.link.panelLevel = packet[3] & 0x07;

    if ((packet[6] & 0xE0) == 0x20) {
        DecodeFlaggedEvent(message, packet);
    } else if ((packet[6] & 0xF8) == 0x58) {
        SetEvent(message, packet[7]);
        SetGps(message, {.latitude = Angle(0, packet[7] & 0x1F, packet[8] & 0x1F),
                         .longitude = Angle(0, packet[9], packet[10])});
    }
}

struct KindDecoder {
    quint8 kind;
    int leastSize;
    void (*decode)(DecodedMessage&, const PacketBytes&);
};

constexpr std::array<KindDecoder, 10> kDecoders = {{
    {kPacketRadio, 15, DecodeRadioPacket},
    {kPacketRadioShort, 14, DecodeRadioPacket},
    {kPacketTimed, 25, DecodeTimedPacket},
    {kPacketContainer, kContainerOverhead, DecodeContainer},
    {kPacketBus, 15, DecodeBusPacket},
    {kPacketBusWithSender, 23, DecodeBusPacket},
    {kPacketBusWithGroup, 27, DecodeBusPacket},
    {kPacketLetterD, 11, DecodeLetterEPacket},
    {kPacketLetterE, 11, DecodeLetterEPacket},
    {kPacketLetterF, 11, DecodeLetterFPacket},
}};

void DecodePacket(DecodedMessage& message, const PacketBytes& packet)
{
    message.packetKind = packet[0];
    const auto decoder = std::ranges::find(kDecoders, message.packetKind, &KindDecoder::kind);
    if (decoder != kDecoders.end() && packet.Size() >= decoder->leastSize)
        decoder->decode(message, packet);
}

} // namespace

DecodedMessage s_DevPacketDecoder::Decode() const
{
    DecodedMessage message;
    DecodePacket(message, PacketBytes(m_packet));
    return message;
}
