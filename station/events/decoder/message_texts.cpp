#include "station/events/decoder/message_texts.h"

#include "common/alarm_record.h"
#include "common/text/format_text.h"

namespace {

QString TransmitChannelText(quint8 channel)
{
    if (channel == 0)
        return "E";
    if (channel < kWifiChannel)
        return FormatText("G%d", channel);
    if (channel == kWifiChannel)
        return "W";
    return channel == kOwnPanelChannel || channel == kNoTransmitChannel ? "" : "??";
}

QString FuelSensorName(quint8 kind)
{
    switch (kind) {
    case 1:
        return "Счётчик расхода топл.";
    case 2:
        return "Скорость расхода топлива";
    case 3:
        return "Уровень топлива в баке";
    default:
        return "(неизвестный тип) датчик";
    }
}

/// An alarm record has no clock of its own to show, only its moment.
DeviceClock ClockOf(const DecodedMessage& message)
{
    if (message.clock.month != 0 || !message.stamp.utc.isValid())
        return message.clock;
    const QDateTime local = message.stamp.utc.toLocalTime();
    const QDate date = local.date();
    const QTime time = local.time();
    return {quint8(date.year() % 100), quint8(date.month()),  quint8(date.day()),
            quint8(time.hour()),       quint8(time.minute()), quint8(time.second())};
}

} // namespace

s_ChannelTexts m_a_MessChannelCodes(quint8 primaryChannel, quint8 transmitChannel)
{
    constexpr quint8 kLastRadioChannel = 15;
    constexpr quint8 kLastServerChannel = 23;
    constexpr quint8 kInternetChannel = 254;

    if (primaryChannel == 0)
        return {"A"};
    if (primaryChannel <= kLastRadioChannel)
        return {FormatText("V%d", primaryChannel)};
    if (primaryChannel <= kLastServerChannel) {
        const int server = primaryChannel - kLastRadioChannel;
        return {FormatText("S%d", server), TransmitChannelText(transmitChannel),
                server == 2 || server == 4 || server == 6};
    }
    if (primaryChannel == kInternetChannel)
        return {"i", TransmitChannelText(transmitChannel)};
    return {primaryChannel == kNoPrimaryChannel ? "" : "??"};
}

QString RouteCodeText(const LinkBlock& link)
{
    const auto text = [](const char* pattern, quint8 level) { return FormatText(pattern, level).left(2); };
    if (link.channelPer == kWifiChannel)
        return text("W%X", link.gsmLevel);
    if (link.repeaterLevel != 0)
        return text("Р%X", link.repeaterLevel);
    return link.gsmLevel != 0 ? text("G%X", link.gsmLevel) : text("П%X", link.panelLevel);
}

QString OnlineText(const DecodedMessage& message)
{
    const DeviceClock clock = ClockOf(message);
    return FormatText("%s%02d.%02d.%02d %02d:%02d:%02d", message.offline ? "OFF " : "onl ", clock.day, clock.month,
                      clock.year, clock.hour, clock.minute, clock.second);
}

QString GpsText(const GpsRecord& gps)
{
    const GpsAngle& longitude = gps.longitude;
    const GpsAngle& latitude = gps.latitude;
    return FormatText("GPS %sД%02d'%02d'%02d %sШ%02d'%02d'%02d  вс=%s%05dм ск=%03dml/h", longitude.negative ? "з" : "в",
                      longitude.degrees, longitude.minutes, longitude.hundredths, latitude.negative ? "ю" : "с",
                      latitude.degrees, latitude.minutes, latitude.hundredths, gps.belowSeaLevel ? "-" : "+",
                      gps.altitude, gps.speed);
}

QString FuelText(const FuelReading& fuel)
{
    return FormatText("%s № %d = %8s", FuelSensorName(fuel.kind), fuel.sensor, QString::number(fuel.value));
}

QString CpuResetText(const DeviceVersion& device)
{
    return FormatText("Сброс ЦПУ прибор %s v.%u.%u", DevTypeName(device.type), device.versionMajor & 0x7F,
                      device.versionMinor & 0x7F);
}

QString AcsAccessText(quint16 accessWord)
{
    return FormatText("(скуд) d=0x%04X, %s #%d, доступ %d", accessWord, (accessWord & 0x8000) ? "выход" : "вход",
                      (accessWord >> 8 & 0x7F) + 1, (accessWord & 0xFF) + 1);
}

QString DevTypeName(quint8 type)
{
    const bool isKnown = type <= 3 || type == 5 || (type >= 13 && type <= 22);
    return isKnown ? FormatText("Кирел-%d", type) : "неизвестный тип";
}
