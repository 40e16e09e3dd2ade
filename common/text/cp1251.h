#pragma once

#include <QByteArray>
#include <QString>

/// Windows-1251, the encoding of the database, the files and the wire. All 256 byte values survive a round trip.
QString FromCp1251(const QByteArray& bytes);

/// Of the characters that the code page lacks, blanks and dashes become plain ones, all others '?'.
QByteArray ToCp1251(const QString& text);
