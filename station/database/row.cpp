#include "station/database/row.h"

#include "station/database/database_error.h"

#include <utility>

namespace {

std::string UpperCase(std::string_view name)
{
    std::string upper(name);
    for (char& letter : upper) {
        if (letter >= 'a' && letter <= 'z')
            letter = static_cast<char>(letter - 'a' + 'A');
    }
    return upper;
}

} // namespace

void ColumnNames::Add(std::string_view name)
{
    m_indexes.emplace(UpperCase(name), m_count++);
}

std::optional<int> ColumnNames::Find(std::string_view name) const
{
    const auto found = m_indexes.find(UpperCase(name));
    return found == m_indexes.end() ? std::nullopt : std::optional(found->second);
}

Row::Row(std::shared_ptr<const ColumnNames> names, std::vector<SqlValue> values)
    : m_names(std::move(names)), m_values(std::move(values))
{
}

const SqlValue& Row::Value(const ColumnRef& column) const
{
    const bool byName = !column.m_name.empty();
    const int index = byName ? m_names->Find(column.m_name).value_or(-1) : column.m_index;
    if (index < 0 || index >= ColumnCount())
        throw DatabaseError("В результате запроса нет столбца " +
                            (byName ? QString::fromStdString(column.m_name) : QString::number(index)));
    return m_values[static_cast<std::size_t>(index)];
}

int Row::Int(const ColumnRef& column, int ifNull) const
{
    const qint64 number = Int64(column, ifNull);
    if (!std::in_range<int>(number))
        throw DatabaseError(QString("Число %1 из базы данных слишком велико").arg(number));
    return static_cast<int>(number);
}

QDateTime Row::DateTime(const ColumnRef& column, Qt::TimeSpec zone) const
{
    const auto* stored = std::get_if<QDateTime>(&Value(column).Get());
    if (!stored)
        return {};
    const QDateTime time(stored->date(), stored->time(), zone);
    if (time.isValid())
        return time;
    // The hour that the spring clock change skips.
    const QDateTime later = stored->addSecs(3600);
    return QDateTime(later.date(), later.time(), zone);
}
