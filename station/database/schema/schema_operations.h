#pragma once

#include "station/database/schema/table_definition.h"

// Ways to ask the database what it has and to change only what differs. Every failure is a DatabaseError: an
// error never reads as "absent" or "empty". Names are the program's own, never outside input. The changes must
// be made outside a transaction, as Firebird knows a new table or column only once it is committed.

bool DB_TableExists(Database& db, const QString& table);
bool DB_FieldExists(Database& db, const QString& table, const QString& column);
bool DB_TriggerExists(Database& db, const QString& trigger);
bool DB_GeneratorExists(Database& db, const QString& generator);
bool DB_ProcedureExists(Database& db, const QString& procedure);
/// The database has the procedure that this "create or alter procedure" statement makes.
bool DB_ProcedureMatches(Database& db, const QString& statement);
bool DB_IndexExists(Database& db, const QString& index);
/// The table has an index of this name and kind, on the same columns in the same order.
bool DB_IndexMatches(Database& db, const QString& table, const s_DbIndexInfo& index);
/// Also true for a table that does not exist.
bool DB_TableIsEmpty(Database& db, const QString& table);

struct StoredIndex {
    QString name;
    QString table;
    QStringList columns = {};
    IndexKind kind = IndexKind::Plain;
};

/// The indices of the table that include the column, by name. An empty name stands for any.
std::vector<StoredIndex> DB_ListIndices(Database& db, const QString& table, const QString& column = {});

void DB_CreateTable(Database& db, const QString& table, const ColumnList& columns);
void DB_DropTable(Database& db, const QString& table);
void DB_AddField(Database& db, const QString& table, const ColumnDefinition& column);
void DB_DropField(Database& db, const QString& table, const QString& column);

/// Makes the index exist as described. Before a unique index is made, every copy of a duplicated key is deleted.
/// False, with nothing changed, when the name belongs to an index of another table.
bool DB_EnsureIndex(Database& db, const QString& table, const s_DbIndexInfo& index);

/// Creates the table, or gives it the columns and the indices that it lacks. Unlike DB_EnsureTable it deletes and
/// replaces nothing. Returns what could not be done.
QStringList DB_CompleteTable(Database& db, const TableDefinition& table);

/// Creates the table, or gives it the columns, comments and indices that it lacks, and drops its obsolete columns.
void DB_EnsureTable(Database& db, const TableDefinition& table);
