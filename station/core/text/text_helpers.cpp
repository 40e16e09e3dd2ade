#include "station/core/text/text_helpers.h"

#include <QRegularExpression>
#include <QStringList>

#include <bit>
#include <cstdlib>
#include <optional>

namespace {

/// One to four numbers (decimal, 0x hexadecimal or 0 octal), of which the last fills the remaining bytes.
std::optional<quint32> ParseIpv4(const QString& text)
{
    const QStringList fields = text.split('.');
    if (fields.size() > 4)
        return std::nullopt;
    quint64 address = 0;
    for (int index = 0; index < fields.size(); ++index) {
        const int width = index + 1 < fields.size() ? 8 : 32 - 8 * index;
        bool isNumber = false;
        const quint64 value = fields[index].toULongLong(&isNumber, 0);
        if (!isNumber || !fields[index][0].isDigit() || value >> width != 0)
            return std::nullopt;
        address = address << width | value;
    }
    return static_cast<quint32>(address);
}

QString OutputsText(int outputs)
{
    constexpr int kOutputCount = 14;
    QString text = "Состояние выходов ";
    for (int number = 1; number <= kOutputCount; ++number) {
        text += (outputs >> (number - 1) & 1) ? QString::number(number % 10) : "-";
        if (number % 5 == 0)
            text += ' ';
    }
    return text;
}

QString TemperatureText(int word)
{
    constexpr int kSignBit = 0x400;
    const int halfDegrees = (word & (kSignBit - 1)) - (word & kSignBit);
    const int sensor = (word >> 11 & 7) + 1;
    return QString::asprintf("Температура %+.1f °C, датчик %d", halfDegrees * 0.5, sensor);
}

} // namespace

qint64 TextToInt64(const QString& text)
{
    return std::strtoll(text.toLatin1().constData(), nullptr, 10);
}

QString AsTyped(QString text)
{
    return text.replace(QChar::Nbsp, ' ').remove(QChar::SoftHyphen);
}

QString IpTextNormalize(QString text, bool keepAsTyped)
{
    static const QRegularExpression kPointKeys("[,/бБю]");
    text.remove(' ').remove('\t').replace(kPointKeys, ".");
    if (keepAsTyped || text.isEmpty())
        return text;
    const quint32 address = ParseIpv4(text).value_or(0xFFFFFFFF);
    return QString::asprintf("%u.%u.%u.%u", address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF);
}

QString MonthShortName(int month)
{
    static constexpr const char* kNames[] = {"янв", "фев", "мар", "апр", "май", "июн",
                                             "июл", "авг", "сен", "окт", "ноя", "дек"};
    return month >= 1 && month <= 12 ? kNames[month - 1] : "???";
}

QString EscapeForListText(const QString& text, int maxLength)
{
    return text.left(maxLength).replace('|', '!').replace('\'', '"');
}

QString OutputsStateText(quint8 first, quint8 second)
{
    constexpr int kOutputsKind = 1;
    const int word = first << 8 | second;
    return first >> 6 == kOutputsKind ? OutputsText(word) : TemperatureText(word);
}

int SingleBitIndex(quint32 value)
{
    return std::has_single_bit(value) ? std::countr_zero(value) : -1;
}

quint32 SingleBitOrZero(quint32 value)
{
    return std::has_single_bit(value) ? value : 0;
}
