#include "station/database/schema/schema_operations.h"

#include "station/database/connection.h"

#include <QRegularExpression>

#include <map>

namespace {

constexpr auto kColumnDeclaration = "{name} {type} {options}";
/// A column can be filled only after it is committed. Until then it carries this comment, by which the next run
/// knows the work that an error or a power cut left undone.
constexpr auto kUnfilledComment = "заполнение не закончено";

bool CatalogueHas(Database& db, const QString& catalogue, const QString& nameColumn, const QString& name)
{
    const QString sql = QString("select 1 from %1 where %2 = ?").arg(catalogue, nameColumn);
    return db.QueryRow(sql, {name.toUpper()}).has_value();
}

struct StoredColumn {
    /// Spelled as in a definition for the types that are ever widened, else empty.
    QString type;
    QString comment;
};

using StoredColumns = std::map<QString, StoredColumn>;

StoredColumns ReadColumns(Database& db, const QString& table)
{
    constexpr auto kSql = R"(
        select trim(C.RDB$FIELD_NAME),
            trim(decode(F.RDB$FIELD_TYPE, 8, 'INTEGER', 16, 'BIGINT', 37, 'VARCHAR(' || F.RDB$CHARACTER_LENGTH || ')')),
            cast(left(C.RDB$DESCRIPTION, 255) as varchar(255))
        from RDB$RELATION_FIELDS C join RDB$FIELDS F on F.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE
        where C.RDB$RELATION_NAME = ?)";
    StoredColumns columns;
    for (const Row& row : db.Query(kSql, {table.toUpper()}))
        columns[row.Text(0)] = {row.Text(1), row.Text(2)};
    return columns;
}

void SetComment(Database& db, const QString& table, const QString& column, const QString& text)
{
    db.Execute(QString("comment on column %1.%2 is '%3'").arg(table, column, SqlDoubleApostrophes(text)));
}

void FillColumn(Database& db, const QString& table, const ColumnDefinition& column)
{
    Transaction transaction(db);
    column.fill(db);
    SetComment(db, table, column.name, {});
    transaction.Commit();
}

void EnsureColumn(Database& db, const QString& table, const ColumnDefinition& column, const StoredColumns& stored)
{
    if (const auto found = stored.find(column.name); found != stored.end()) {
        if (column.wasNarrower && found->second.type != column.type)
            db.Execute(QString("alter table %1 alter %2 type %3").arg(table, column.name, column.type));
        if (column.fill && found->second.comment == kUnfilledComment)
            FillColumn(db, table, column);
    } else if (column.formerName && stored.contains(column.formerName)) {
        db.Execute(QString("alter table %1 alter %2 to %3").arg(table, column.formerName, column.name));
    } else {
        DB_AddField(db, table, column);
    }
}

void EnsureComment(Database& db, const QString& table, const ColumnDefinition& column, const StoredColumns& stored)
{
    if (!column.comment)
        return;
    const QString text = QString(column.comment).replace('_', ' ').replace('%', ' ');
    if (const auto found = stored.find(column.name); found == stored.end() || found->second.comment != text)
        SetComment(db, table, column.name, text);
}

bool IsDefinedAs(const StoredIndex& stored, const s_DbIndexInfo& index)
{
    return stored.kind == index.kind && stored.columns.join(',') == index.columns.join(',').toUpper();
}

std::optional<StoredIndex> ReadIndex(Database& db, const QString& name)
{
    constexpr auto kSql = R"(
        select trim(I.RDB$RELATION_NAME), trim(S.RDB$FIELD_NAME), I.RDB$UNIQUE_FLAG, I.RDB$INDEX_TYPE
        from RDB$INDICES I left join RDB$INDEX_SEGMENTS S on S.RDB$INDEX_NAME = I.RDB$INDEX_NAME
        where I.RDB$INDEX_NAME = ? order by S.RDB$FIELD_POSITION)";
    const Rows segments = db.Query(kSql, {name.toUpper()});
    if (segments.empty())
        return std::nullopt;
    const Row& first = segments.front();
    StoredIndex index{name.toUpper(), first.Text(0)};
    if (first.Bool(2))
        index.kind = IndexKind::Unique;
    else if (first.Bool(3))
        index.kind = IndexKind::Descending;
    for (const Row& segment : segments)
        index.columns << segment.Text(1);
    return index;
}

void DeleteDuplicatedKeys(Database& db, const QString& table, const QStringList& columns)
{
    QStringList notNull;
    QStringList sameKey;
    for (const QString& column : columns) {
        // A unique index admits any number of keys that are null throughout, but no other repeats.
        notNull << column + " is not null";
        sameKey << column + " is not distinct from ?";
    }
    const QString find = QString("select %1 from %2 where %3 group by %1 having count(*) > 1")
                             .arg(columns.join(", "), table, notNull.join(" or "));
    const QString remove = QString("delete from %1 where %2").arg(table, sameKey.join(" and "));
    for (const Row& row : db.Query(find)) {
        SqlParams key;
        for (int i = 0; i < row.ColumnCount(); ++i)
            key.push_back(row.Value(i));
        db.Execute(remove, key);
    }
}

const char* Keyword(IndexKind kind)
{
    switch (kind) {
    case IndexKind::Unique:
        return "unique";
    case IndexKind::Descending:
        return "descending";
    case IndexKind::Plain:
        break;
    }
    return "";
}

void CreateIndex(Database& db, const QString& table, const s_DbIndexInfo& index)
{
    db.Execute(
        QString("create %1 index %2 on %3 (%4)").arg(Keyword(index.kind), index.name, table, index.columns.join(", ")));
}

} // namespace

bool DB_TableExists(Database& db, const QString& table)
{
    return CatalogueHas(db, "RDB$RELATIONS", "RDB$RELATION_NAME", table);
}

bool DB_FieldExists(Database& db, const QString& table, const QString& column)
{
    constexpr auto kSql = "select 1 from RDB$RELATION_FIELDS where RDB$RELATION_NAME = ? and RDB$FIELD_NAME = ?";
    return db.QueryRow(kSql, {table.toUpper(), column.toUpper()}).has_value();
}

bool DB_TriggerExists(Database& db, const QString& trigger)
{
    return CatalogueHas(db, "RDB$TRIGGERS", "RDB$TRIGGER_NAME", trigger);
}

bool DB_GeneratorExists(Database& db, const QString& generator)
{
    return CatalogueHas(db, "RDB$GENERATORS", "RDB$GENERATOR_NAME", generator);
}

bool DB_ProcedureExists(Database& db, const QString& procedure)
{
    return CatalogueHas(db, "RDB$PROCEDURES", "RDB$PROCEDURE_NAME", procedure);
}

bool DB_ProcedureMatches(Database& db, const QString& statement)
{
    static const QRegularExpression name(R"(procedure\s+(\w+))");
    const auto stored = db.QueryRow("select RDB$PROCEDURE_SOURCE from RDB$PROCEDURES where RDB$PROCEDURE_NAME = ?",
                                    {name.match(statement).captured(1).toUpper()});
    // The source is the body. Its parameters need no look of their own: each is used there.
    return stored && !stored->Text(0).isEmpty() && statement.endsWith(stored->Text(0));
}

bool DB_IndexExists(Database& db, const QString& index)
{
    return CatalogueHas(db, "RDB$INDICES", "RDB$INDEX_NAME", index);
}

bool DB_IndexMatches(Database& db, const QString& table, const s_DbIndexInfo& index)
{
    const std::optional<StoredIndex> stored = ReadIndex(db, index.name);
    return stored && stored->table == table.toUpper() && IsDefinedAs(*stored, index);
}

std::vector<StoredIndex> DB_ListIndices(Database& db, const QString& table, const QString& column)
{
    constexpr auto kSql = R"(
        select distinct trim(I.RDB$INDEX_NAME)
        from RDB$INDICES I join RDB$INDEX_SEGMENTS S on S.RDB$INDEX_NAME = I.RDB$INDEX_NAME
        where cast(? as varchar(31)) in ('', I.RDB$RELATION_NAME) and cast(? as varchar(31)) in ('', S.RDB$FIELD_NAME)
        order by 1)";
    std::vector<StoredIndex> indices;
    for (const Row& row : db.Query(kSql, {table.toUpper(), column.toUpper()})) {
        if (const auto index = ReadIndex(db, row.Text(0)))
            indices.push_back(*index);
    }
    return indices;
}

bool DB_TableIsEmpty(Database& db, const QString& table)
{
    return !DB_TableExists(db, table) || !db.QueryRow("select first 1 1 from " + table);
}

void DB_CreateTable(Database& db, const QString& table, const ColumnList& columns)
{
    if (!DB_TableExists(db, table))
        db.Execute(QString("create table %1 (%2)").arg(table, JoinColumns(columns, kColumnDeclaration)));
}

void DB_DropTable(Database& db, const QString& table)
{
    if (DB_TableExists(db, table))
        db.Execute("drop table " + table);
}

void DB_AddField(Database& db, const QString& table, const ColumnDefinition& column)
{
    if (DB_FieldExists(db, table, column.name))
        return;
    Transaction addition(db);
    db.Execute(QString("alter table %1 add %2").arg(table, JoinColumns({column}, kColumnDeclaration)));
    if (column.fill)
        SetComment(db, table, column.name, kUnfilledComment);
    addition.Commit();
    if (column.fill)
        FillColumn(db, table, column);
}

void DB_DropField(Database& db, const QString& table, const QString& column)
{
    if (DB_FieldExists(db, table, column))
        db.Execute(QString("alter table %1 drop %2").arg(table, column));
}

bool DB_EnsureIndex(Database& db, const QString& table, const s_DbIndexInfo& index)
{
    const std::optional<StoredIndex> stored = ReadIndex(db, index.name);
    if (stored && stored->table != table.toUpper())
        return false;
    if (stored && (index.anyDefinitionWillDo || IsDefinedAs(*stored, index)))
        return true;

    if (index.kind == IndexKind::Unique)
        DeleteDuplicatedKeys(db, table, index.columns);
    if (stored)
        db.Execute("drop index " + index.name);
    CreateIndex(db, table, index);
    return true;
}

QStringList DB_CompleteTable(Database& db, const TableDefinition& table)
{
    DB_CreateTable(db, table.name, table.columns);
    const StoredColumns stored = ReadColumns(db, table.name);
    QStringList failures;
    const auto add = [&](const QString& name, const std::function<void()>& work) {
        if (const Status added = TryDatabase(work); !added)
            failures << QString("%1.%2: %3").arg(table.name, name, added.Reason().simplified());
    };
    for (const ColumnDefinition& column : table.columns)
        add(column.name, [&] { EnsureColumn(db, table.name, column, stored); });
    for (const s_DbIndexInfo& index : table.indices) {
        add(index.name, [&] {
            if (!DB_IndexExists(db, index.name))
                CreateIndex(db, table.name, index);
        });
    }
    return failures;
}

void DB_EnsureTable(Database& db, const TableDefinition& table)
{
    DB_CreateTable(db, table.name, table.columns);
    const StoredColumns stored = ReadColumns(db, table.name);
    for (const ColumnDefinition& column : table.columns) {
        EnsureColumn(db, table.name, column, stored);
        EnsureComment(db, table.name, column, stored);
    }
    for (const s_DbIndexInfo& index : table.indices)
        DB_EnsureIndex(db, table.name, index);
    for (const char* column : table.obsoleteColumns) {
        // A column that something else depends on cannot be dropped, and does no harm by staying.
        if (stored.contains(column))
            std::ignore = TryDatabase([&] { DB_DropField(db, table.name, column); });
    }
}
