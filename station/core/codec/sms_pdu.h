#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// What one SMS holds in UCS-2.
constexpr int kUcs2SmsLength = 70;

/// The first 70 characters, four upper-case hexadecimal digits each.
QByteArray SmsTextToUcs2Hex(const QString& text);

/// Reads groups of four digits of either case, up to the first group that is not hexadecimal.
/// A character that Windows-1251 lacks becomes '?'.
QString Ucs2HexToCyrText(const QByteArray& hex);

struct SmsPdu {
    QByteArray hex;
    int length = 0; ///< The octet count that the modem's send command expects.
};

/// An SMS-SUBMIT for a modem in PDU mode. Nothing for an empty text or a number without digits.
std::optional<SmsPdu> SmsPduBuildUcs2(const QString& number, const QString& text);
