#include "receiver/devices/message_description.h"

#include "common/device_codes.h"
#include "receiver/codetables/message_code_text.h"
#include "receiver/devices/packets/device_id.h"

namespace {

QString RestartText(const std::optional<AlarmDeviceInfo>& device)
{
    if (!device)
        return "Сброс ЦПУ нет данных о версии ПО";
    return QString("Сброс ЦПУ прибор %1 v.%2.%3")
        .arg(DeviceTypeName(device->type))
        .arg(device->versionMajor)
        .arg(device->versionMinor);
}

/// Fourteen outputs in groups of five, each shown by the last digit of its number when it is on.
QString OutputsText(quint8 low, quint8 high)
{
    const int states = (low & 0x3F) << 8 | high;
    QString text = "Состояние выходов";
    for (int output = 0; output < 14; ++output) {
        if (output % 5 == 0)
            text += ' ';
        text += (states >> output) & 1 ? QString::number((output + 1) % 10) : "-";
    }
    return text;
}

/// An 11-bit two's complement number of half degrees.
QString TemperatureText(quint8 low, quint8 high)
{
    const int raw = (low & 7) << 8 | high;
    const int halfDegrees = raw < 1024 ? raw : -((2048 - raw) % 1024);
    return QString("Температура %1 °C, датчик %2").arg(halfDegrees / 2.0).arg(((low >> 3) & 7) + 1);
}

QString ParameterText(quint16 value)
{
    enum Kind { kOutputs = 1, kTemperature = 3 };
    const quint8 low = value & 0xFF;
    const quint8 high = value >> 8;
    switch (const int kind = low >> 6) {
    case kOutputs:
        return OutputsText(low, high);
    case kTemperature:
        return TemperatureText(low, high);
    default:
        return QString("14-битный параметр, тип %1").arg(kind);
    }
}

QString RelaySourceText(const QString& letter, const std::optional<AlarmRelaySource>& source)
{
    if (!source)
        return {};
    const QString text = " / " + letter + QString::number(source->first);
    return source->second != 0 ? text + ",N" + QString::number(source->second) : text;
}

} // namespace

QString DescribeMessage(const s_decoded_six_bytes& record)
{
    const auto& atr = record.CONT.atr;
    if (atr.kyrMesCod == kMessProcessorReset)
        return RestartText(atr.devinfo_);
    if (atr.kyrMesCod == kMessContactId && atr.CID_)
        return QString("CID %1 %2").arg(atr.CID_->qualifier != 0 ? 3 : 1).arg(atr.CID_->code);
    if (atr.kyrMesCod == kMessParameter && atr.dataBits == 16)
        return ParameterText(static_cast<quint16>(atr.dataWord));
    return MessageCodeText(atr.kyrMesCod, atr.dataBits != 0 ? atr.dataWord : 0);
}

QString ChannelText(const AlarmChannel& channel)
{
    switch (channel.CanPER) {
    case kEthernetChannel:
        return "Eth";
    case kWifiChannel:
        return "WiF";
    case kControlPanelChannel:
        return "PKP";
    case kRadioChannel:
        return "Rad";
    default:
        return IsGsmChannel(channel.CanPER) ? "GSM" : "???";
    }
}

QString ChannelSignalText(const AlarmChannel& channel)
{
    const quint8 number = channel.CanPER;
    QString text = ChannelText(channel);
    if (IsGsmChannel(number) || number == kControlPanelChannel || number == kRadioChannel)
        text += QString::number(number);
    if (IsGsmChannel(number) || number == kWifiChannel)
        text += ",L" + QString::number(channel.SigLvlGSM);
    return text + RelaySourceText("П", channel.srcOrpu_) + RelaySourceText("Р", channel.srcRetr_);
}

QString DeviceTypeName(quint8 type)
{
    if (type >= 6 && type <= 12)
        return "неизвестный";
    if (type <= 26)
        return QString("Кирел-%1").arg(type);
    return type == AlarmDeviceInfo::kUnknownType ? "<invalid value>" : "неизвестный тип";
}
