#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

/// Four upper-case hexadecimal digits for each character.
QByteArray SmsTextToUcs2Hex(const QString& text);

/// Reads groups of four digits of either case, up to the first group that is not hexadecimal.
/// A character that Windows-1251 lacks becomes '?'.
QString Ucs2HexToCyrText(const QByteArray& hex);

/// As much of a text as one SMS holds. It never ends inside a number: half a flat's number is another flat.
QString BeginningForOneSms(const QString& text);

struct SmsPdu {
    QByteArray hex;
    qsizetype length = 0; ///< The octet count that the modem's send command expects.
};

/// The SMS-SUBMITs for a modem in PDU mode: several for a long text, which the telephone joins again. None for an empty
/// text or a number without digits.
std::vector<SmsPdu> SmsPdusBuildUcs2(const QString& number, const QString& text);
