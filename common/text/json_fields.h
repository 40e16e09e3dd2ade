#pragma once

#include <QVariantMap>

#include <cstdint>
#include <optional>

/// Reads the members of one JSON object and remembers whether any had the wrong type, so that the caller can choose
/// between taking the zeros and refusing the object. A member that is null counts as missing; numbers are cut to the
/// width asked for.
class JsonFields {
public:
    /// Anything but an object with members has no members.
    explicit JsonFields(const QVariant& object);

    bool Has(const char* key) const { return !Member(key).isNull(); }
    QVariant Member(const char* key) const { return m_members.value(QLatin1String(key)); }

    template <typename T>
    std::optional<T> Optional(const char* key)
    {
        return Has(key) ? std::optional(T(ToNumber(Member(key), sizeof(T) > 4))) : std::nullopt;
    }

    /// Leaves the field as it is when the member is missing.
    template <typename T>
    void Read(const char* key, T& field)
    {
        field = Optional<T>(key).value_or(field);
    }

    template <typename T>
    void Read(const char* key, std::optional<T>& field)
    {
        field = Optional<T>(key);
    }

    /// Takes an array only if it has exactly one element per field.
    template <typename... T>
    void ReadArray(const char* key, T&... fields)
    {
        const QVariantList elements = Elements(key, sizeof...(T));
        auto element = elements.begin();
        if (!elements.isEmpty())
            ((fields = T(ToNumber(*element++, false))), ...);
    }

    QString Text(const char* key);

    bool IsMistyped() const { return m_mistyped; }

private:
    std::uint64_t ToNumber(const QVariant& value, bool wide);
    QVariantList Elements(const char* key, int count);

    QVariantMap m_members;
    bool m_mistyped = false;
};

/// The value of a JSON text; null when it does not parse.
QVariant ParseJsonVariant(const QByteArray& text);
/// Empty for anything but an array. Qt would take a text for the list of its characters.
QVariantList JsonElements(const QVariant& value);
QByteArray ToCompactJson(const QVariantMap& object);
