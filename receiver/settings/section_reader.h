#pragma once

#include <QVariantMap>

#include <span>

/// A constant of an enumeration and the name under which config.json stores it.
struct s_constant_name {
    quint32 value;
    const char* name;
};

/// Reads one object of config.json key by key. A missing key leaves the field as it is; a value
/// that cannot be converted gives zero or an empty text.
class CSectionReader {
public:
    /// Anything but an object counts as an empty one.
    explicit CSectionReader(const QVariant& section);

    QVariant Value(const QString& key) const { return m_map.value(key); }

    void Read(const QString& key, QString& field) const;
    void Read(const QString& key, bool& field) const;
    void Read(const QString& key, quint32& field) const;
    /// Keeps the low 16 bits.
    void Read(const QString& key, quint16& field) const;
    void ReadWithin(const QString& key, quint32& field, quint32 lowest, quint32 highest) const;

    /// Takes a constant's name, or any number.
    template <typename Enum>
    void ReadConstant(const QString& key, Enum& field, std::span<const s_constant_name> names) const
    {
        if (m_map.contains(key))
            field = static_cast<Enum>(ConstantValue(m_map[key], names));
    }

private:
    static quint32 ConstantValue(const QVariant& stored, std::span<const s_constant_name> names);

    QVariantMap m_map;
};

/// The stored form of a constant: its name, or the bare number when it has none.
template <typename Enum>
QVariant StoredConstant(Enum constant, std::span<const s_constant_name> names)
{
    const auto value = static_cast<quint32>(constant);
    for (const auto& entry : names) {
        if (entry.value == value)
            return QString(entry.name);
    }
    return value;
}
