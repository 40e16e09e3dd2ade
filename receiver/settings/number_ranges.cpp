#include "receiver/settings/number_ranges.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

void s_number_ranges::ParseNumberRanges(const QString& newText)
{
    static const QRegularExpression dashes("-+");
    text = newText;
    ranges.clear();
    for (const QString& item : text.split(',', Qt::SkipEmptyParts)) {
        const QStringList ends = item.split(dashes);
        if (ends.size() > 2)
            continue;
        const std::uint32_t from = (ends.first().isEmpty() ? ends.last() : ends.first()).toUInt();
        const std::uint32_t to = ends.last().isEmpty() ? from : ends.last().toUInt();
        ranges.emplace(std::min(from, to), std::max(from, to));
    }
}

QString s_number_ranges::NumberRangesToText() const
{
    QStringList items;
    for (const auto& [first, last] : ranges)
        items << (first == last ? QString::number(first) : QString("%1-%2").arg(first).arg(last));
    return items.join(',');
}

bool s_number_ranges::RangesContain(std::uint32_t value) const
{
    return std::any_of(ranges.begin(), ranges.upper_bound(value),
                       [value](const auto& range) { return value <= range.second; });
}
