#include "common/text/json_fields.h"

#include <QJsonDocument>

namespace {

constexpr double kTwoTo32 = 4294967296.0;
constexpr double kTwoTo64 = kTwoTo32 * kTwoTo32;

bool IsContainer(const QVariant& value)
{
    return value.typeId() == QMetaType::QVariantMap || value.typeId() == QMetaType::QVariantList;
}

} // namespace

JsonFields::JsonFields(const QVariant& object) : m_members(object.toMap()), m_mistyped(!JsonElements(object).isEmpty())
{
}

QString JsonFields::Text(const char* key)
{
    const QVariant value = Member(key);
    m_mistyped |= IsContainer(value);
    return value.toString();
}

std::uint64_t JsonFields::ToNumber(const QVariant& value, bool wide)
{
    if (value.isNull())
        return 0;
    // Writers give 64-bit numbers as decimal text where a JSON number would be rounded, so the digits still count.
    if (value.typeId() == QMetaType::QString || IsContainer(value)) {
        m_mistyped = true;
        return value.toULongLong();
    }
    const double real = value.toDouble();
    const bool isReal = value.typeId() == QMetaType::Double;
    if (real < 0 || (isReal && !(real < kTwoTo64))) {
        m_mistyped = true;
        return 0;
    }
    m_mistyped |= !wide && real >= kTwoTo32;
    return isReal ? std::uint64_t(real) : value.toULongLong();
}

QVariantList JsonFields::Elements(const char* key, int count)
{
    const QVariant value = Member(key);
    m_mistyped |= value.toMap().size() == count;
    const QVariantList elements = JsonElements(value);
    return elements.size() == count ? elements : QVariantList();
}

QVariant ParseJsonVariant(const QByteArray& text)
{
    return QJsonDocument::fromJson(text).toVariant();
}

QVariantList JsonElements(const QVariant& value)
{
    return value.typeId() == QMetaType::QVariantList ? value.toList() : QVariantList();
}

QByteArray ToCompactJson(const QVariantMap& object)
{
    return QJsonDocument::fromVariant(object).toJson(QJsonDocument::Compact);
}
