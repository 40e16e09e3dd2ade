#pragma once

#include <QString>

/// Our own number for 32-bit code points in the machine's byte order.
constexpr int kCodePointsPage = 65005;

/// The code page of an encoding name in any case: 0 for the empty name, -1 for an unknown one.
/// Only a name that begins with "UTF-32" in capitals gives `kCodePointsPage`.
int XmlEncodingCodePage(const QString& name);

/// False when either name is unknown. The empty name is Windows-1251.
bool XmlEncodingsDiffer(const QString& first, const QString& second);

/// The name for DecodeText and EncodeText. Empty when the text is to be read as Windows-1251: for that page itself, an
/// unknown one, or one that Qt does not know.
QByteArray EncodingOfCodePage(int codePage);
