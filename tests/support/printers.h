#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <ostream>

// How a failed expectation shows Qt's values. Every test is compiled with this header.

inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

inline void PrintTo(const QByteArray& bytes, std::ostream* out)
{
    *out << '<' << bytes.toPercentEncoding(" !\"#$&'()*+,/:;=?@[]{}").toStdString() << '>';
}

inline void PrintTo(const QDateTime& time, std::ostream* out)
{
    *out << time.toString(Qt::ISODateWithMs).toStdString();
}
