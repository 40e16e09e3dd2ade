#include "station/events/texts/loader_row.h"

#include "common/text/format_text.h"
#include "station/core/is_among.h"
#include "station/core/text/dev_event_text.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/text_helpers.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/objects/reference_data.h"

#include <algorithm>

namespace {

constexpr quint16 kPacketsShownWithoutStrayBits[] = {kPacketRadio, kPacketTimed, kPacketLetterE, kPacketLetterF};

bool IsLettered(const DecodedMessage& message)
{
    return message.packetKind == kPacketLetterE || message.packetKind == kPacketLetterF;
}

/// The zone as the device's own documents count it.
quint8 ShownZoneNumber(const DecodedMessage& message)
{
    const bool countsFromZero = message.packetKind == kPacketLetterE && message.NamesZone();
    return static_cast<quint8>(message.data + (countsFromZero ? 1 : message.NumberCorrection()));
}

quint16 ShownValue(const DecodedMessage& message, const CObjectCondition* object)
{
    if (!message.hasData)
        return 0;
    if (message.dataIsZoneNumber)
        return message.dataIs16Bits ? message.data : ShownZoneNumber(message);
    const bool namesAllZones =
        DeviceCodeOf(message.code).Has(kZoneMask) && IsAmong(message.packetKind, kPacketsShownWithoutStrayBits);
    return object && namesAllZones ? message.data & object->ZONE_BEING_MASK : message.data;
}

QString ZonesOrDataText(const DecodedMessage& message, quint16 value)
{
    if (!message.hasData)
        return {};
    if (message.dataIsZoneNumber)
        return FormatText(message.dataIs16Bits ? " data=%04xh            " : "%d  (0x%X)", value, value);
    QString marks;
    for (int bit = 0; bit < kMaskZoneCount; ++bit)
        marks += (value >> bit & 1) ? '*' : '-';
    return marks.insert(10, ' ').insert(5, ' ');
}

QString EventName(quint16 code, quint16 data = 0)
{
    return m_a_DevEventText_ByCode(code, data, DevEventTextMode::NameOrSource);
}

QString Code4p2Argument(const DecodedMessage& message, const CObjectCondition* object, quint16 value)
{
    if (object && object->DEVICE_TYPE == kDeviceType4p2)
        return FormatText("событие %x ", value & 0xFF);
    if (!message.hasData)
        return "событие ? (нет данных!)";
    return message.dataIs16Bits ? FormatText("событие 0x%04x (16 бит!)", value)
                                : FormatText("событие 0x%s", TwoDigitCodeText(value & 0xFF));
}

QString MessageText(const ReferenceData& data, const DecodedMessage& message, const CObjectCondition* object,
                    quint16 value)
{
    switch (message.code) {
    case kMessParameter:
        return OutputsStateText(value & 0xFF, value >> 8);
    case kMessThermostatMode:
        return EventName(message.code) + ThermostatModeText(value);
    case kMessCode4p2:
        return FormatText(data.MessType(message.code).m_GetText(), Code4p2Argument(message, object, value));
    case kMessContactId:
        return CidPointText(s_CidCode::FromValue(message.contactId), value);
    case kMessFuel:
        return FuelText(message.fuel);
    default:
        break;
    }
    if (message.code == kMessProcessorReset && message.cpuReset)
        return CpuResetText(*message.cpuReset);
    const DeviceCode& code = DeviceCodeOf(message.code);
    if (code.data == CodeData::Unknown || !code.name)
        return FormatText("Неизвестный тип сообщения, 0x%02x", message.code & 0xFF);
    return EventName(message.code, value);
}

QString SenderText(const DecodedMessage& message)
{
    const auto [ip, port] = message.link.sender;
    return FormatText(" (IMEI=%015u, %d.%d.%d.%d:%d)", message.imei, ip >> 24, ip >> 16 & 0xFF, ip >> 8 & 0xFF,
                      ip & 0xFF, port);
}

/// The cells that depend on what the message says.
void DecodeDevMessageTexts(s_LoaderRowTexts& row, const ReferenceData& data, const DecodedMessage& message)
{
    if (message.linkOnly) {
        row.message = EventName(message.code) + SenderText(message);
    } else if (message.gps) {
        row.message = message.gps->formatError ? "Ошибка формата GPS" : GpsText(*message.gps);
    } else {
        const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(message.address);
        const quint16 value = ShownValue(message, object);
        row.zonesOrData = ZonesOrDataText(message, value);
        row.message = MessageText(data, message, object, value);
        row.user = message.hasUser ? QString::number(message.user) : "   ";
    }
    if (!message.decoded && message.code == kMessUndecoded)
        row.message += "  " + message.rawHexText;
}

void DescribeRoute(s_LoaderRowTexts& row, const DecodedMessage& message)
{
    const LinkBlock& link = message.link;
    if (link.repeaterLevel != 0) {
        const bool withPosition = message.routed || IsLettered(message);
        row.routeAddress = FormatText(withPosition ? "%x / № %d" : "%x", link.repeaterLevel, link.routePosition);
    }
    if (IsLettered(message)) {
        row.routeCode = FormatText("%x", link.panelLevel);
        row.primaryChannel = link.channelPri != 0 ? "------ " : "";
        if (link.channelPri != 0 && link.channelPri != kNoPrimaryChannel)
            row.primaryChannel.insert(link.channelPri - 1, QString::number(link.channelPri));
        return;
    }
    const s_ChannelTexts channels = m_a_MessChannelCodes(link.channelPri, link.channelPer);
    row.deviceTime = OnlineText(message);
    row.routeCode = RouteCodeText(link);
    row.primaryChannel = channels.primary;
    row.transmitChannel = channels.transmit;
}

} // namespace

std::optional<s_LoaderRowTexts> FormatLoaderRow(const ReferenceData& data, const DecodedMessage& message,
                                                const QDateTime& arrival, bool repeat)
{
    const bool isContainer = message.packetKind == kPacketContainer;
    if (isContainer && !message.zoneList)
        return std::nullopt;

    s_LoaderRowTexts row;
    row.address = message.address;
    row.repeat = repeat;
    row.repeaterLevel = message.link.repeaterLevel;
    row.panelLevel = message.link.panelLevel;
    const QDate date = arrival.date();
    row.arrivalTime =
        FormatText("%s (%2d.%02d.%04d)", arrival.time().toString("hh:mm:ss"), date.day(), date.month(), date.year());
    row.object = GetDisplayText(message.address, data.m_Objects,
                                {.blanksAroundSeparator = !IsLettered(message), .panelText = true});

    if (isContainer) {
        row.message = "0A,1:   ";
        for (const char zone : *message.zoneList)
            row.message += TwoDigitCodeText(zone);
    } else {
        DecodeDevMessageTexts(row, data, message);
        DescribeRoute(row, message);
    }
    return row;
}
