#pragma once

#include <QString>

#include <optional>

class XmlEvents;

/// One piece of markup, or the text between two.
struct s_XmlNode {
    enum class Kind { EndOfText, Error, StartTag, EndTag, Text, Whitespace, CData, Instruction, Comment, DocumentType };

    Kind kind = Kind::EndOfText;
    int start = 0;
    int end = 0;
    QString name = {}; ///< Of a tag, or the target of an instruction.
    bool isEmptyElement = false;
};

/// Reads the node at `start`. Bad markup becomes an error node, whose reason goes to `events`.
s_XmlNode XmlReadNode(const QString& text, int start, XmlEvents& events);

/// An attribute of the tag at `tagStart`, still escaped. One without a value gives its own name.
std::optional<QString> XmlFindAttribute(const QString& text, int tagStart, const QString& name,
                                        Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);
