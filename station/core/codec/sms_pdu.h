#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

/// In characters.
constexpr int kLongestSingleSms = 70;

/// Four upper-case hexadecimal digits for each character.
QByteArray SmsTextToUcs2Hex(const QString& text);

/// Reads groups of four digits of either case, up to the first group that is not hexadecimal.
/// A character that Windows-1251 lacks becomes '?'.
QString Ucs2HexToCyrText(const QByteArray& hex);

struct SmsPdu {
    QByteArray hex;
    int length = 0; ///< The octet count that the modem's send command expects.
};

/// The SMS-SUBMITs for a modem in PDU mode: several for a long text, which the telephone joins again. None for an empty
/// text or a number without digits.
std::vector<SmsPdu> SmsPdusBuildUcs2(const QString& number, const QString& text);
