#include "common/headers_table.h"

#include <QJsonDocument>
#include <QVariant>

#include <utility>

namespace {

constexpr auto kListKey = "headers_list";
constexpr auto kMaximumKey = "m_table_count_max";
constexpr auto kCountKey = "m_table_count_curr";

quint32 NumberOr(const QVariant& value, quint32 otherwise)
{
    bool isNumber = false;
    const qint64 number = value.toLongLong(&isNumber);
    return isNumber && std::in_range<quint32>(number) ? quint32(number) : otherwise;
}

} // namespace

void s_headers_table::Count(std::optional<quint8> protocol, bool behindRepeater, bool seriesFormat)
{
    QString text = protocol ? QString::asprintf("0x%02X", *protocol) : "0x??";
    if (behindRepeater)
        text += seriesFormat ? 'T' : 'M';
    ++headers_list[text];
    ++m_table_count_curr;
}

QByteArray s_headers_table::ToJsonString() const
{
    QVariantMap counts;
    for (auto count = headers_list.begin(); count != headers_list.end(); ++count)
        counts[count.key()] = count.value();
    return QJsonDocument::fromVariant(QVariantMap{{kListKey, counts}, {kCountKey, m_table_count_curr}}).toJson();
}

s_headers_table s_headers_table::FromVariant(const QVariant& table)
{
    const QVariantMap members = table.toMap();
    s_headers_table headers;
    const QVariantMap counts = members[kListKey].toMap();
    for (auto count = counts.begin(); count != counts.end(); ++count)
        headers.headers_list[count.key()] = NumberOr(count.value(), 0);
    headers.m_table_count_max = NumberOr(members[kMaximumKey], kDefaultObjectCapacity);
    headers.m_table_count_curr = NumberOr(members[kCountKey], 0);
    return headers;
}
