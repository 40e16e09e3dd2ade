#pragma once

#include <QString>

enum class XmlQuotes { Keep, Escape };

/// Escapes '<', '&' and '>'; the value of an attribute needs its quotes escaped too.
QString XmlEscapeText(const QString& text, XmlQuotes quotes = XmlQuotes::Keep);

/// Resolves numeric and HTML character references. One that is unknown, or whose character Windows-1251 lacks,
/// stays as written.
QString XmlUnescapeText(const QString& text);
