#pragma once

#include <QStringList>

#include <functional>

class Database;
struct Notice;

/// The value of SYS_PARAM.DB_VERSION in a database that needs no update.
inline constexpr int kStructureVersion = 30010;
inline constexpr char kUpgradeCaption[] = "Корректировка версии БД";

/// What the structure update needs from its caller. Either callback may be left empty.
struct StructureUpdateContext {
    /// Given to the emergency chief, who is added when no operator can manage operators.
    QString emergencyChiefPassword;
    std::function<void(int percent)> progress;
    /// Called with no transaction open.
    std::function<void(const Notice&)> notify;
};

// All of these throw DatabaseError, must be called outside a transaction, and are for the server
// workstation only. An upgrade calls DB_DropOldTriggers, DB_StoredProcedureNames, DB_EnsureGenerators
// and DB_UpdateStructure in this order, and then writes the version mark.

/// Fills a database that has just been created: all tables, procedures, default rows and the version mark.
void DB_CreateStructure(Database& db, const StructureUpdateContext& context);

/// Removes the triggers that earlier versions installed.
void DB_DropOldTriggers(Database& db);

/// Gives every stored procedure an empty body, so that none of them pins a column that has to change.
void DB_StoredProcedureNames(Database& db);

/// Creates the generators of journal and SMS-log ids where they are missing.
void DB_EnsureGenerators(Database& db);

/// Brings a database of any earlier shape to the current one. Every step changes only what differs, so a
/// run that failed can simply be repeated. Does not write the version mark.
void DB_UpdateStructure(Database& db, const StructureUpdateContext& context);

/// Adds the tables, columns, indices and procedures that a database of the current version lacks, and replaces the
/// procedures that differ. It deletes no row and writes none of the default ones. Returns what could not be done. For
/// every start of the server: another program may have written the version mark, or this one forgotten to raise it.
QStringList DB_CompleteStructure(Database& db);

/// Replaces operator and workstation passwords that are still in the clear by their hashes, adding the
/// PASSWORD_HASH columns where they are missing. To be called at every start of the server, whatever the
/// version mark says.
void DB_HashClearPasswords(Database& db);
