#pragma once

#include <QByteArray>
#include <QString>

class XmlEvents;

/// The encoding that an XML declaration or an HTML head names, as written; empty when there is none.
QString XmlDeclaredEncoding(const QString& text);

/// The text of a file, whose encoding is taken from its byte-order mark, its declaration or its look.
/// The station stores Windows-1251, so a character outside it becomes '?' here already.
QString XmlDecodeFile(const QByteArray& bytes, XmlEvents& events);
