#include "receiver/settings/section_reader.h"

#include <algorithm>

CSectionReader::CSectionReader(const QVariant& section) : m_map(section.toMap()) {}

void CSectionReader::Read(const QString& key, QString& field) const
{
    field = m_map.value(key, field).toString();
}

void CSectionReader::Read(const QString& key, bool& field) const
{
    field = m_map.value(key, field).toULongLong() != 0;
}

void CSectionReader::Read(const QString& key, quint32& field) const
{
    field = m_map.value(key, field).toUInt();
}

void CSectionReader::Read(const QString& key, quint16& field) const
{
    field = static_cast<quint16>(m_map.value(key, field).toUInt());
}

void CSectionReader::ReadWithin(const QString& key, quint32& field, quint32 lowest, quint32 highest) const
{
    field = static_cast<quint32>(std::clamp<quint64>(m_map.value(key, field).toULongLong(), lowest, highest));
}

quint32 CSectionReader::ConstantValue(const QVariant& stored, std::span<const s_constant_name> names)
{
    const QString text = stored.toString();
    for (const auto& entry : names) {
        if (text == QLatin1String(entry.name))
            return entry.value;
    }
    return stored.toUInt();
}
