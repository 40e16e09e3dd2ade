#include "common/text/json_fields.h"

#include <QJsonArray>
#include <QJsonDocument>

#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

constexpr double kTwoTo32 = 4294967296.0;
constexpr double kTwoTo64 = kTwoTo32 * kTwoTo32;

bool IsContainer(const QVariant& value)
{
    return value.typeId() == QMetaType::QVariantMap || value.typeId() == QMetaType::QVariantList;
}

/// The string whose opening quote stands at `start`, with its quotes.
std::string_view QuotedAt(std::string_view text, std::size_t start)
{
    std::size_t end = start + 1;
    while (end < text.size() && text[end] != '"')
        end += text[end] == '\\' ? 2 : 1;
    return text.substr(start, end + 1 - start);
}

/// One spelling for all the ways in which a name can be escaped.
std::string PlainName(std::string_view quoted)
{
    if (quoted.find('\\') == std::string_view::npos)
        return std::string(quoted);
    const auto list = QJsonDocument::fromJson('[' + QByteArray(quoted.data(), int(quoted.size())) + ']');
    return '"' + list.array().at(0).toString().toStdString() + '"';
}

/// When a member's name comes again, Qt 5.15 never frees the object or array that it held first. Anyone who can reach
/// a port could fill the memory that way, so such a text must not get to Qt's parser.
bool IsSafeToParse(std::string_view text)
{
    constexpr std::size_t kMaxDepth = 1024;               // Qt's own limit.
    std::vector<std::set<std::string>> containerNames(1); // For each level that is open.
    std::string_view lastString;
    std::optional<std::string> member; // Whose value comes next.
    for (std::size_t position = 0; position < text.size(); ++position) {
        const char symbol = text[position];
        if (symbol == '"') {
            lastString = QuotedAt(text, position);
            position += lastString.size() - 1;
        } else if (symbol == ':') {
            member = PlainName(std::exchange(lastString, {}));
            if (containerNames.back().contains(*member))
                return false;
        } else if (symbol == '{' || symbol == '[') {
            if (containerNames.size() > kMaxDepth)
                return false;
            if (member)
                containerNames.back().insert(*std::exchange(member, {}));
            containerNames.emplace_back();
        } else if ((symbol == '}' || symbol == ']') && containerNames.size() > 1) {
            containerNames.pop_back();
            member.reset();
        }
    }
    return true;
}

} // namespace

JsonFields::JsonFields(const QVariant& object) : m_members(object.toMap()), m_mistyped(!object.toList().isEmpty()) {}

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
    const QVariantList elements = value.toList();
    return elements.size() == count ? elements : QVariantList();
}

QVariant ParseJsonVariant(const QByteArray& text)
{
    const bool safe = IsSafeToParse({text.constData(), std::size_t(text.size())});
    return safe ? QJsonDocument::fromJson(text).toVariant() : QVariant();
}

QByteArray ToCompactJson(const QVariantMap& object)
{
    return QJsonDocument::fromVariant(object).toJson(QJsonDocument::Compact);
}
