#include "station/database/schema/table_definition.h"

QString JoinColumns(const ColumnList& columns, const QString& pattern)
{
    QStringList items;
    for (const ColumnDefinition& column : columns) {
        items << QString(pattern)
                     .replace("{name}", column.name)
                     .replace("{type}", column.type)
                     .replace("{options}", column.options);
    }
    return items.join(",\n");
}

ColumnList operator+(ColumnList first, const ColumnList& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}
