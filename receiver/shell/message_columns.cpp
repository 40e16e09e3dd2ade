#include "receiver/shell/message_columns.h"

#include "receiver/devices/message_description.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/device_packet.h"
#include "receiver/devices/session_forms.h"
#include "receiver/transport/received_message.h"

namespace {

using Message = s_received_message_item;
using Shows = s_message_column::Shows;

constexpr auto kTimeFormat = "hh:mm:ss";
constexpr auto kDateFormat = "dd.MM.yyyy";

constexpr auto kReceivedTip = "время получения сообщения IP-приёмником";
constexpr auto kDeviceTimeTip =
    "Время формирования сообщения в приборе.Зелёный цвет - отброшено фильтром по времени\n"
    "'*' - нет времени формирования. В фильтрации не участвует (заполняется временем получения)\n"
    "'-' - нарушен порядок времени. Далее отсчёт похожих сообщений идёт от этого времени";
constexpr auto kSearchTip = "Если поставить курсор в эту колонку и начать вводить текст,\n"
                            "найдётся первая запись, начинающаяся с введённого текста\n"
                            "(время между нажатиями клавиш должно быть небольшое)";

constexpr QRgb kLateColour = 0xffdd88;
constexpr QRgb kRepeatColour = 0x50ff50;
constexpr QRgb kNotRegisteredColour = 0xc8c8c8;
constexpr QRgb kPendingColour = 0xffc8c8;

const s_object_address& AddressOf(const Message& message)
{
    return message.m_record.CONT.atr.uniqnum.address;
}

QVariant Decimal(quint64 number)
{
    return QString::number(number);
}

QVariant ReceivedText(const Message& message, const char* format)
{
    return message.m_receivedUtc.toLocalTime().toString(format);
}

QVariant DeviceTimeText(const Message& message, const char* format)
{
    const AlarmContent& content = message.m_record.CONT;
    QString text = BcdDateTimeToUtc(content.time_dev_utc).toLocalTime().toString(format);
    if (content.time_dev_was_null)
        text += " *";
    if (message.HasFlag(e_flag_time_back))
        text += " -";
    return text;
}

QVariant UserText(const Message& message)
{
    const auto& user = message.m_record.CONT.atr.UserNum;
    return user ? QString::number(*user) : QString("");
}

/// Sixteen zones in groups of five, each shown by the last digit of its number when it is set.
QString ZonePicture(quint32 zones)
{
    QString picture;
    for (int zone = 1; zone <= 16; ++zone) {
        picture += (zones >> (zone - 1)) & 1 ? QString::number(zone % 10) : "-";
        if (zone % 5 == 0)
            picture += ' ';
    }
    return picture;
}

QString EventDataText(const AlarmAttributes& event)
{
    if (event.CID_)
        return QString("польз. или зона=%1 , раздел=%2  ").arg(event.CID_->userOrZone).arg(event.CID_->group);
    const quint32 value = event.dataWord & ((1u << event.dataBits % 32) - 1);
    if (event.ZoneMask)
        return ZonePicture(value);
    return QString("%1 (0x%2)").arg(value).arg(value, event.dataBits / 4, 16, QChar('0'));
}

QVariant DataText(const Message& message)
{
    QString text = EventDataText(message.m_record.CONT.atr);
    if (const auto& level = message.m_record.CHAN.levelForRD)
        text += QString(" (РД, у=%1)").arg(*level);
    return text;
}

QVariant DeviceText(const Message& message)
{
    return DeviceIdText(message.m_record.CONT.atr.uniqnum.IMEIorMAC, kChannelKnown + message.m_record.CHAN.CanPER);
}

QVariant ServerText(const Message& message)
{
    return QString("%1 %2").arg(ProtocolName(message.m_transport)).arg(message.m_serverNumber);
}

QVariant SeriesText(const Message& message)
{
    const AlarmChannel& channel = message.m_record.CHAN;
    switch (message.m_record.HDR) {
    case kProtocol24:
        return "GSM";
    case kProtocol26:
        return "Ж-серия";
    case kProtocol28:
        return channel.srcRetr_ || channel.srcOrpu_ ? "ДЗТ" : "Ю-серия";
    default:
        return "";
    }
}

QVariant RawEntryText(const Message& message)
{
    const QByteArray entry = RawEntryOf(message);
    return entry.isEmpty() ? QVariant() : UpperHex(entry, ' ');
}

QVariant PacketStartText(const Message& message)
{
    return message.m_packet.isEmpty() ? QVariant() : UpperHex(message.m_packet.left(4)) + "...";
}

s_message_column Extra(s_message_column column)
{
    column.extra = true;
    return column;
}

} // namespace

const std::vector<s_message_column>& MessageTableColumns()
{
    using M = const Message&;
    static const std::vector<s_message_column> columns{
        {"Время", kReceivedTip, 55, [](M m) { return ReceivedText(m, kTimeFormat); }},
        {"Дата", kReceivedTip, 70, [](M m) { return ReceivedText(m, kDateFormat); }},
        {"Время форм.", kDeviceTimeTip, 70, [](M m) { return DeviceTimeText(m, kTimeFormat); }, Shows::Repeat},
        {"Дата форм.", kDeviceTimeTip, 75, [](M m) { return DeviceTimeText(m, kDateFormat); }, Shows::Repeat},
        {"Объект", "Номер объекта", 50, [](M m) { return Decimal(AddressOf(m).n); }},
        {"Разд.", "'Старый' раздел", 35, [](M m) { return QVariant(AddressOf(m).p); }},
        {"Группа", "ID группы", 35, [](M m) { return Decimal(AddressOf(m).gr); }},
        {"Район", "Район", 35, [](M m) { return Decimal(AddressOf(m).d); }},
        {"Сообщение", kSearchTip, 170, [](M m) { return QVariant(DescribeMessage(m.m_record)); }, Shows::Lateness},
        {"Пользователь", kSearchTip, 33, UserText},
        {"Данные/Зоны", kSearchTip, 90, DataText},
        {"IMEI/MAC", "IMEI/MAC", 105, DeviceText},
        Extra({"сокет", "UID сокета", 30, [](M m) { return QVariant(m.m_socketUid); }}),
        {"Сигнал", kSearchTip, 70, [](M m) { return QVariant(ChannelSignalText(m.m_record.CHAN)); }},
        {"TCP/UDP", "Тип протокола", 50, ServerText},
        {"Серия", kSearchTip, 55, SeriesText},
        Extra({"Отладочная информация", kSearchTip, 120, RawEntryText}),
        Extra({"data", kSearchTip, 60, PacketStartText}),
        Extra({"host", kSearchTip, 40, [](M m) { return QVariant(m.m_senderHost.toString()); }}),
        Extra({"port", kSearchTip, 40, [](M m) { return QVariant(m.m_senderPort); }}),
        Extra({"watcher_uid", "watcher_uid", 36, [](M m) { return Decimal(m.m_messageNumber); }}),
        Extra({"pack", kSearchTip, 50, [](M m) { return QVariant(m.m_record.CHAN.PackID); }}),
    };
    return columns;
}

QColor MessageCellColour(const s_received_message_item& message, const s_message_column& column, bool pending)
{
    if (column.shows == Shows::Lateness && message.m_record.CONT.time_dev_was_old)
        return kLateColour;
    if (column.shows == Shows::Repeat && message.HasFlag(e_flag_repeat))
        return kRepeatColour;
    if (message.HasFlag(e_flag_not_registered))
        return kNotRegisteredColour;
    return pending ? QColor(kPendingColour) : QColor();
}

QByteArray RawEntryOf(const s_received_message_item& message)
{
    return message.m_raw16.isEmpty() ? message.m_raw8 : message.m_raw16;
}

QString UpperHex(const QByteArray& bytes, char separator)
{
    return QString::fromLatin1(bytes.toHex(separator).toUpper());
}
