#pragma once

#include <QByteArray>
#include <QString>

class XmlEvents;

/// The encoding that an XML declaration or an HTML head names, as written; empty when there is none.
QString XmlDeclaredEncoding(const QString& text);

/// The text of a file, whose encoding is taken from its byte-order mark, its declaration or its look.
/// The station stores Windows-1251, so a character outside it becomes '?' here already.
QString XmlDecodeFile(const QByteArray& bytes, XmlEvents& events);

struct XmlTextConversion {
    QByteArray bytes;
    bool loss = false; ///< Something was ill-formed or had no equivalent, and became '?'.

    /// Between the encodings of these names; one that is empty or unknown is Windows-1251. Writes no byte-order mark.
    static XmlTextConversion Convert(const QByteArray& source, const QString& sourceName, const QString& targetName);
};
