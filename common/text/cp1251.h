#pragma once

#include <QByteArray>
#include <QString>

/// Windows-1251, the encoding of the database, the files and the wire. All 256 byte values survive a round trip.
QString FromCp1251(const QByteArray& bytes);

/// One byte for each QChar; a character that the code page lacks becomes '?'.
QByteArray ToCp1251(const QString& text);
