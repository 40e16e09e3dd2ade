#pragma once

#include "station/core/xml/xml_text.h"

#include <QString>
#include <QVariant>

#include <initializer_list>
#include <utility>

/// What happened while a document was loaded and parsed, as a row of empty XML elements.
class XmlEvents {
public:
    void Add(const QString& name, std::initializer_list<std::pair<const char*, QVariant>> attributes = {})
    {
        if (m_text.size() > kFullAt)
            return;
        m_text += '<' + name;
        for (const auto& [key, value] : attributes)
            m_text += QString(" %1=\"%2\"").arg(key, XmlEscapeText(value.toString(), XmlQuotes::Escape));
        m_text += "/>";
    }

    const QString& Text() const { return m_text; }

private:
    static constexpr int kFullAt = 999;
    QString m_text;
};
