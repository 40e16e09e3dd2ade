#include "station/core/text/hex_text.h"

#include <algorithm>

std::optional<int> HexDigitValue(QChar digit)
{
    const int code = digit.unicode();
    if (code >= '0' && code <= '9')
        return code - '0';
    if (code >= 'A' && code <= 'F')
        return code - 'A' + 10;
    if (code >= 'a' && code <= 'f')
        return code - 'a' + 10;
    return std::nullopt;
}

QString TwoDigitCodeText(quint8 byte)
{
    return BytesToHexText(QByteArray(1, static_cast<char>(byte)));
}

QString BytesToHexText(const QByteArray& bytes)
{
    return QString::fromLatin1(bytes.toHex().toUpper());
}

quint64 HexTextToInt(const QString& text)
{
    quint64 value = 0;
    for (const QChar character : text) {
        const auto digit = HexDigitValue(character);
        if (!digit)
            break;
        value = value << 4 | static_cast<quint64>(*digit);
    }
    return value;
}

std::optional<QByteArray> HexTextToVector(const QString& text, int least, int most)
{
    QByteArray bytes;
    for (int at = 0; at < text.size() && bytes.size() < most; at += 2) {
        const auto high = HexDigitValue(text[at]);
        const auto low = at + 1 < text.size() ? HexDigitValue(text[at + 1]) : std::nullopt;
        if (!high || !low)
            return std::nullopt;
        bytes.append(static_cast<char>(*high << 4 | *low));
    }
    return bytes.size() >= least ? std::optional(bytes) : std::nullopt;
}

QByteArray ReverseNibbles(const QByteArray& bytes, int count)
{
    count = std::min(count, int(bytes.size()) * 2);
    QByteArray result = bytes;
    for (int to = 0; to < count; ++to) {
        const int from = count - 1 - to;
        const int nibble = static_cast<quint8>(bytes[from / 2]) >> from % 2 * 4 & 0x0F;
        const int kept = result.at(to / 2) & (to % 2 ? 0x0F : 0xF0);
        result[to / 2] = static_cast<char>(kept | nibble << to % 2 * 4);
    }
    return result;
}
