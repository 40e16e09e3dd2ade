#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// 0..15 for a hexadecimal digit of either case.
std::optional<int> HexDigitValue(QChar digit);

/// "00" to "FF".
QString TwoDigitCodeText(quint8 byte);
/// Two upper-case digits per byte.
QString BytesToHexText(const QByteArray& bytes);

/// The value of the leading hexadecimal digits (the last 16 of them); 0 when there are none.
quint64 HexTextToInt(const QString& text);
/// Reads pairs of digits until `most` bytes are there. Nothing for a bad pair or fewer than `least` bytes.
std::optional<QByteArray> HexTextToVector(const QString& text, int least, int most);

constexpr char HexDigitOfLowNibble(quint8 byte)
{
    return "0123456789ABCDEF"[byte & 0x0F];
}

constexpr char HexDigitOfHighNibble(quint8 byte)
{
    return HexDigitOfLowNibble(byte >> 4);
}

/// Reverses the order of the first `count` nibbles. Nibble 0 is the low half of byte 0.
QByteArray ReverseNibbles(const QByteArray& bytes, int count);
