#pragma once

#include <QString>

/// The number at the start of the text: blanks, a sign, digits. 0 without digits; too large a number saturates.
qint64 TextToInt64(const QString& text);

/// With plain blanks for the no-break ones of letters and web pages, and without their soft hyphens.
QString AsTyped(QString text);

/// Mends an address typed with commas, blanks or the Russian layout. Unless `keepAsTyped`, the result is the full
/// dotted form, and "255.255.255.255" when the text is no address.
QString IpTextNormalize(QString text, bool keepAsTyped);

/// "янв" to "дек" for 1..12, else "???".
QString MonthShortName(int month);

/// Makes a text fit to be a field of a '|'-separated list.
QString EscapeForListText(const QString& text, int maxLength);

/// The two bytes of a device's status word: the state of its 14 outputs, or a temperature.
QString OutputsStateText(quint8 first, quint8 second);

/// The number of the only set bit; -1 when there is none or more than one.
int SingleBitIndex(quint32 value);
quint32 SingleBitOrZero(quint32 value);
