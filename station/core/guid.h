#pragma once

#include <QString>
#include <QUuid>

// A GUID is a QUuid: the null one means "none", and QUuid::createUuid() makes a new one.

/// The 36-character lower-case form without braces, as the database and the documents hold it.
inline QString GuidToText(const QUuid& guid)
{
    return guid.toString(QUuid::WithoutBraces);
}

/// The null GUID for anything but the 36-character form.
inline QUuid GuidFromText(const QString& text)
{
    constexpr int kTextLength = 36;
    return text.size() == kTextLength ? QUuid::fromString(text) : QUuid();
}
