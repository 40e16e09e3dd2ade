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
