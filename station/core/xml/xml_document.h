#pragma once

#include "station/core/xml/xml_events.h"

#include <QString>

#include <vector>

/// A tolerant reader of the XML exchange files. It never refuses a text: it builds the best element tree it can,
/// and tells whether the document was well formed and what was wrong.
///
///     if (xml.FindNextElement("signals") && xml.EnterChildLevel()) {
///         while (xml.FindNextElement("signal"))
///             Use(xml.GetAttrib("dwdTagPID"));
///         xml.LeaveChildLevel();
///     }
class CXmlDocument {
public:
    /// Returns `IsWellFormed`.
    bool SetDocumentText(const QString& text);
    /// Finds the file's encoding by itself. True when the file was read and is well formed.
    bool LoadFromFile(const QString& path);

    bool IsWellFormed() const;
    /// The events of the last load and parse, such as `<lone_end_tag tagname="x" offset="0"/>`.
    const QString& ResultText() const { return m_events.Text(); }

    /// Moves to the next element of that name (of any, when it is empty) at this level. Stays put when there is none.
    bool FindNextElement(const QString& name = {});
    bool EnterChildLevel();
    bool LeaveChildLevel();

    /// Empty when there is no current element or no such attribute.
    QString GetAttrib(const QString& name) const;
    /// The text of the current element; empty when it has child elements.
    QString GetData() const;

private:
    /// Elements lie in document order, so an element's descendants are those between it and `next`.
    struct s_XmlElement {
        QString name = {};
        int start = 0;
        int contentStart = 0;
        int contentEnd = 0;
        size_t next = 1;
    };
    class Builder;

    static constexpr size_t kNone = 0; ///< Entry 0 is the document itself.

    void Parse(const QString& text);

    QString m_text;
    XmlEvents m_events;
    std::vector<s_XmlElement> m_elements{s_XmlElement{}};
    bool m_illFormed = false;

    std::vector<size_t> m_parents;
    size_t m_current = kNone;
    size_t m_child = kNone; ///< Where the level that was just left would be entered again.
};
