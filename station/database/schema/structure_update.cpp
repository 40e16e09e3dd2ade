#include "station/database/schema/structure_update.h"

#include "station/core/operator_interface.h"
#include "station/database/connection.h"
#include "station/database/schema/accounts.h"
#include "station/database/schema/conversions/conversions.h"
#include "station/database/schema/default_rows.h"
#include "station/database/schema/procedures.h"
#include "station/database/schema/schema_operations.h"
#include "station/database/schema/tables.h"

#include <QDebug>

#include <algorithm>

namespace {

/// Every version has had these. A file without one of them is not a station's database.
constexpr const char* kBaseTables[] = {"MESS_LOG", "OBJECTS", "MESS_TYPES", "OPERS", "OBJECT_TYPES"};

constexpr const char* kObsoleteTriggers[] = {
    "MESS_LOG_BI",
    "tr_OBX_ACTs_AIAUAD",
    "tr_COLORS_AIAUAD",
    "tr_DEVs_AIAUAD",
    "tr_DEVsOFUSER_AIAUAD",
    "tr_ZORVAN_GRs_AIAUAD",
    "tr_MESTYPEs_AIAUAD",
    "tr_MTPs_ONECODEMES_AIAUAD",
    "tr_OBJ_TYPEs_AIAUAD",
    "tr_OBJGROUPs_AIAUAD",
    "tr_OPERs_AIAUAD",
    "tr_WS_RIGHTs_AIAUAD",
    "tr_HOLIDAYS_ZV23_AIAUAD",
    "objects_bi_bu",
    "OBJECTS_AD",
    "tr_OBJZ_COMMENTZ_BI",
    "tr_PID_STAND_AIAUAD",
    "tr_PID_ALT_AIAUAD",
    "tr_BRELOK11_14_DATA_AIAUAD",
};

constexpr const char* kObsoleteTables[] = {
    "T_4P2_MESSAGES", "MESS_LOG_W2", "MESS_LOG_W3", "MESS_LOG_W4",  "MESS_LOG_W5",   "MESS_LOG_W6",
    "MESS_LOG_W7",    "MESS_LOG_W8", "MESS_LOG_W9", "MESS_LOG_W10", "MESS_LOG_W255", "OBJZ_EDITINGNOW",
};

constexpr const char* kObsoleteTablesIfEmpty[] = {
    "HOLIDAYS",      "OBJECTS_4P2",         "OBJECTS_DATA",        "OBJECTS_FEEDBACK",
    "R5T_OBJ_DESRC", "R5T_CLIENTS_REGDATA", "ADDRESSEZ_GUIDZ_R5T", "OBJECTS_ADDEVENTS",
};

constexpr const char* kRightsColumns[] = {
    "RIGHTS_32SET",     "CANREADONLY",        "CANEDITBASE",        "CANQUIT",
    "CANSHUTDOWNZONES", "CANSHUTDOWNOBJECTS", "CANDIRECTPERIODICS",
};

struct IdGenerator {
    const char* name;
    const char* table;
    const char* column;
};

constexpr IdGenerator kGenerators[] = {
    {"NEW_MESS_ID", "MESS_LOG", "MESSAGE_ID"},
    {"NEW_MESS_SMSHTTPSERV_GEN", "SMSHTTPSERV", "UID"},
};

void ReportProgress(const StructureUpdateContext& context, int percent)
{
    if (context.progress)
        context.progress(percent);
}

void Notify(const StructureUpdateContext& context, const Notice& notice)
{
    if (context.notify)
        context.notify(notice);
}

void RequireBaseTables(Database& db)
{
    for (const char* table : kBaseTables) {
        if (!DB_TableExists(db, table))
            throw DatabaseError(QString("В базе данных нет таблицы %1").arg(table));
    }
}

/// Earlier versions had the keys as constraints. These keep columns from being widened and default rows from being
/// replaced. The tables below get indices instead.
void DropKeyConstraints(Database& db)
{
    // In this order the foreign keys go before the keys that they refer to.
    constexpr auto kKeys = R"(
        select trim(RDB$RELATION_NAME), trim(RDB$CONSTRAINT_NAME) from RDB$RELATION_CONSTRAINTS
        where RDB$INDEX_NAME is not null and RDB$RELATION_NAME not starting with 'RDB$' order by RDB$CONSTRAINT_TYPE)";
    const QString drop = R"(alter table "%1" drop constraint "%2")";
    // A key stays if a procedure needs it that somebody has added. Mostly its table is an added one too.
    for (const Row& key : db.Query(kKeys))
        std::ignore = TryDatabase([&] { db.Execute(drop.arg(key.Text(0), key.Text(1))); });
}

void UpdateTables(Database& db, const StructureUpdateContext& context)
{
    constexpr int kShareOfProgress = 55;
    int done = 0;
    for (const TableDefinition& table : StationTables()) {
        DB_EnsureTable(db, table);
        ReportProgress(context, ++done * kShareOfProgress / int(StationTables().size()));
    }
}

bool HasFormerColumns(Database& db)
{
    return std::ranges::any_of(StationTables(), [&](const TableDefinition& table) {
        return std::ranges::any_of(table.columns, [&](const ColumnDefinition& column) {
            return column.formerName && DB_FieldExists(db, table.name, column.formerName) &&
                   !DB_FieldExists(db, table.name, column.name);
        });
    });
}

void ResetSoundDefault(Database& db)
{
    constexpr auto kHasOtherDefault = R"(
        select 1 from RDB$RELATION_FIELDS where RDB$RELATION_NAME = 'MESS_TYPES' and RDB$FIELD_NAME = 'MESS_SOUND_BODY'
            and RDB$DEFAULT_VALUE is not null and coalesce(RDB$DEFAULT_SOURCE, '') not containing 'DEFAULT NULL')";
    if (db.QueryRow(kHasOtherDefault))
        db.Execute("alter table MESS_TYPES alter MESS_SOUND_BODY set DEFAULT NULL");
}

void ContinueIdsAfterLargest(Database& db)
{
    for (const IdGenerator& generator : kGenerators) {
        db.Execute(QString("delete from %1 where %2 < 0").arg(generator.table, generator.column));
        const qint64 largest = db.QueryInt(QString("select max(%1) from %2").arg(generator.column, generator.table));
        db.Execute(QString("set generator %1 to %2").arg(generator.name).arg(largest));
    }
}

/// Apart from the table's definition, since an upgrade forces the indices there: removing the duplicates would delete
/// objects.
s_DbIndexInfo ObjectKey()
{
    return {"PK_OBJECTS", {"NOMER", "RAZDEL"}, IndexKind::Unique};
}

void EnsureVersionRow(Database& db, const StructureUpdateContext& context)
{
    try {
        if (DB_TableIsEmpty(db, "SYS_PARAM"))
            db.Execute("insert into SYS_PARAM (DB_VERSION) values (0)");
    } catch (const DatabaseError& error) {
        Notify(context, {error.Text(), "Ошибка 0005 при корректировке базы", Severity::Error});
        throw;
    }
}

void EnsureSharedSettingsRow(Database& db)
{
    db.Execute("delete from INTER_WS_SETTS where UID is distinct from 0");
    if (DB_TableIsEmpty(db, "INTER_WS_SETTS"))
        db.Execute("insert into INTER_WS_SETTS (UID) values (0)");
}

void ConvertData(Database& db, const StructureUpdateContext& context)
{
    ConvertOldSchedules(db);
    DescribeStoredSounds(db);
    if (const QStringList failures = ConvertOldData(db); !failures.isEmpty()) {
        Notify(context, {"Не удалось перенести часть данных прежней версии. Они оставлены в базе без изменений.\n\n" +
                             failures.join('\n'),
                         kUpgradeCaption});
    }
}

/// A table that cannot be dropped does no harm by staying. Those that stay for their rows are named to the operator.
void DropObsoleteTables(Database& db, const StructureUpdateContext& context)
{
    for (const char* table : kObsoleteTables)
        std::ignore = TryDatabase([&] { DB_DropTable(db, table); });
    QStringList kept;
    for (const char* table : kObsoleteTablesIfEmpty) {
        std::ignore = TryDatabase([&] {
            if (DB_TableIsEmpty(db, table))
                DB_DropTable(db, table);
            else
                kept << table;
        });
    }
    if (kept.isEmpty())
        return;
    qWarning().noquote() << "Tables of the earlier version that are left with their rows:" << kept.join(", ");
    Notify(context, {"Данные этих таблиц прежней версии не перенесены. Они оставлены в базе, но программа их не "
                     "использует: " +
                         kept.join(", ") + ".\n\nЧто из них нужно (например праздники, HOLIDAYS), внесите заново.",
                     kUpgradeCaption});
}

void ResetMessageTypes(Database& db, const StructureUpdateContext& context)
{
    constexpr int kLinesOnScreen = 20;
    const QStringList lost = RefreshMessageTypes(db);
    if (lost.isEmpty())
        return;
    // They are to be set again, when the notice has long been closed.
    qWarning().noquote() << "Message types that got the default text and acknowledgement had:" << lost.join("; ");
    QString text = "Виды сообщений получили стандартные тексты и квитирование. Прежде у вас было:\n\n" +
                   lost.mid(0, kLinesOnScreen).join('\n');
    if (lost.size() > kLinesOnScreen)
        text += QString("\n... и ещё %1").arg(lost.size() - kLinesOnScreen);
    Notify(context, {text + "\n\nВесь список записан в LOG/station.log.", kUpgradeCaption});
}

} // namespace

void DB_CreateStructure(Database& db, const StructureUpdateContext& context)
{
    for (const char* table : kBaseTables)
        DB_CreateTable(db, table, StationTable(table).columns);

    DB_StoredProcedureNames(db);
    DB_EnsureGenerators(db);
    DB_UpdateStructure(db, context);
    db.Execute("update SYS_PARAM set DB_VERSION = ?", {kStructureVersion});
}

QStringList DB_CompleteStructure(Database& db)
{
    QStringList failures;
    // A column that a procedure uses cannot be renamed. Those emptied here are written anew below.
    if (HasFormerColumns(db))
        DB_StoredProcedureNames(db);
    for (const TableDefinition& table : StationTables())
        failures += DB_CompleteTable(db, table);
    failures += DB_CompleteTable(db, {"OBJECTS", {}, {ObjectKey()}});
    for (const QString& procedure : StoredProcedureTexts()) {
        const Status current = TryDatabase([&] {
            if (!DB_ProcedureMatches(db, procedure))
                db.Execute(procedure);
        });
        if (!current)
            failures << current.Reason().simplified();
    }
    return failures;
}

void DB_DropOldTriggers(Database& db)
{
    for (const char* trigger : kObsoleteTriggers) {
        if (DB_TriggerExists(db, trigger))
            db.Execute(QString("drop trigger %1").arg(trigger));
    }
}

void DB_StoredProcedureNames(Database& db)
{
    for (const char* procedure : kStoredProcedures)
        db.Execute(QString("create or alter procedure %1 as begin end").arg(procedure));
}

void DB_EnsureGenerators(Database& db)
{
    for (const IdGenerator& generator : kGenerators) {
        if (!DB_GeneratorExists(db, generator.name))
            db.Execute(QString("create generator %1 start with 1").arg(generator.name));
    }
}

void DB_UpdateStructure(Database& db, const StructureUpdateContext& context)
{
    ReportProgress(context, 1);
    RequireBaseTables(db);
    const bool hadRights =
        std::ranges::all_of(kRightsColumns, [&](const char* column) { return DB_FieldExists(db, "OPERS", column); });

    DropKeyConstraints(db);
    // Without the key the steps below take minutes for thousands of objects. An object with two rows keeps it out.
    std::ignore = DB_CompleteTable(db, {"OBJECTS", {}, {ObjectKey()}});
    UpdateTables(db, context);
    ResetSoundDefault(db);
    ContinueIdsAfterLargest(db);
    EnsureVersionRow(db, context);
    EnsureSharedSettingsRow(db);
    ConvertData(db, context);
    DropObsoleteTables(db, context);
    ReportProgress(context, 62);

    DB_HashClearPasswords(db);
    if (EnsureChiefOperator(db, context.emergencyChiefPassword) || !hadRights)
        Notify(context, {"ПОСЛЕ КОНВЕРТАЦИИ ПРОВЕРЬТЕ И ИСПРАВЬТЕ ПРАВА ОПЕРАТОРОВ.",
                         "Изменена система прав операторов", Severity::Information});
    ReportProgress(context, 67);

    for (const QString& procedure : StoredProcedureTexts())
        db.Execute(procedure);
    db.Execute("execute procedure pr_CLEAR_OBJECTS_FANTOMS");
    ReportProgress(context, 87);

    ResetMessageTypes(db, context);
    ReportProgress(context, 92);
    WriteDefaultRows(db);
    ReportProgress(context, 100);
}
