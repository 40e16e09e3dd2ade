#pragma once

#include "station/database/sql_value.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

/// The column names of a result, shared by all its rows.
class ColumnNames {
public:
    void Add(std::string_view name);
    /// The first column of that name, in any letter case.
    std::optional<int> Find(std::string_view name) const;

private:
    int m_count = 0;
    std::unordered_map<std::string, int> m_indexes;
};

/// A column of a row: its name or alias in any letter case, or its position from 0.
class ColumnRef {
public:
    ColumnRef(int index) : m_index(index) {}
    ColumnRef(const char* name) : m_name(name) {}
    ColumnRef(std::string_view name) : m_name(name) {}
    ColumnRef(const QString& name) : m_name(name.toStdString()) {}

private:
    friend class Row;
    int m_index = -1;
    std::string m_name;
};

/// One fetched row. It owns its values, blobs included, and outlives the query and the connection.
/// NULL reads as 0, empty or the given fallback. A column that the result lacks throws DatabaseError.
class Row {
public:
    Row(std::shared_ptr<const ColumnNames> names, std::vector<SqlValue> values);

    const SqlValue& Value(const ColumnRef& column) const;
    bool IsNull(const ColumnRef& column) const { return Value(column).IsNull(); }

    qint64 Int64(const ColumnRef& column, qint64 ifNull = 0) const { return Value(column).ToInt64().value_or(ifNull); }
    /// Throws DatabaseError for a value that does not fit.
    int Int(const ColumnRef& column, int ifNull = 0) const;
    /// A 32-bit set stored with `SqlMask`.
    quint32 Mask(const ColumnRef& column, quint32 ifNull = 0) const
    {
        return static_cast<quint32>(Int64(column, ifNull));
    }
    bool Bool(const ColumnRef& column, bool ifNull = false) const { return Int64(column, ifNull) != 0; }
    /// Any value as text. The blanks that pad a CHAR column are removed.
    QString Text(const ColumnRef& column) const { return Value(column).ToText(); }
    QByteArray Bytes(const ColumnRef& column) const { return Value(column).ToBytes(); }
    /// A TIMESTAMP, DATE or TIME read as a clock of the zone `zone`; invalid for NULL.
    QDateTime DateTime(const ColumnRef& column, Qt::TimeSpec zone = Qt::LocalTime) const;

    const std::vector<SqlValue>& Values() const { return m_values; }
    int ColumnCount() const { return static_cast<int>(m_values.size()); }

private:
    std::shared_ptr<const ColumnNames> m_names;
    std::vector<SqlValue> m_values;
};

using Rows = std::vector<Row>;
