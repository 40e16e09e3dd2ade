#pragma once

#include <QString>
#include <QStringList>

#include <vector>

class Database;

/// One column as the current version wants it.
struct ColumnDefinition {
    const char* name;
    const char* type;
    /// What follows the type, such as "DEFAULT 0 NOT NULL".
    const char* options = "";
    const char* comment = nullptr;
    /// Earlier versions made the column narrower; it is widened when found so.
    bool wasNarrower = false;
    /// Earlier versions kept the same values under this name.
    const char* formerName = nullptr;
    /// Derives the values of existing rows, once, when the column is added to a table that lacked it.
    void (*fill)(Database&) = nullptr;
};

using ColumnList = std::vector<ColumnDefinition>;

enum class IndexKind { Plain, Unique, Descending };

struct s_DbIndexInfo {
    QString name;
    QStringList columns;
    IndexKind kind = IndexKind::Plain;
    /// An index of this name is left alone however it is defined.
    bool anyDefinitionWillDo = false;
};

/// One table as the current version wants it. All names are in upper case.
struct TableDefinition {
    const char* name;
    ColumnList columns;
    std::vector<s_DbIndexInfo> indices = {};
    /// Columns of earlier versions that hold nothing worth converting.
    std::vector<const char*> obsoleteColumns = {};
};

/// Joins the columns with commas, each written as `pattern` with {name}, {type} and {options} filled in.
QString JoinColumns(const ColumnList& columns, const QString& pattern);

ColumnList operator+(ColumnList first, const ColumnList& second);
