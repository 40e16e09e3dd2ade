#include "station/events/archive/journal_archiving.h"

#include "platform/files.h"
#include "platform/installation.h"
#include "station/database/station_state.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/objects/reference_data.h"

#include <QDebug>
#include <QScopeGuard>

namespace {

/// The rows up to `lastId` are to go.
struct Cut {
    qint64 lastId = 0;
    QString fileName;
};

std::optional<Cut> FindCut(Database& db, quint32 rowsToKeep)
{
    if (db.QueryInt("select count(*) from MESS_LOG") <= rowsToKeep)
        return std::nullopt;
    const qint64 lastId = db.QueryInt("select max(MESSAGE_ID) from MESS_LOG") - rowsToKeep;
    const auto newest =
        db.QueryRow("select first 1 DMESSAGE from MESS_LOG where MESSAGE_ID<=? order by MESSAGE_ID desc", {lastId});
    const auto oldest = db.QueryRow("select min(DMESSAGE) from MESS_LOG");
    if (!newest || !oldest)
        return std::nullopt;
    return Cut{lastId, SavedJournalName({.time = newest->DateTime(0)}, {.time = oldest->DateTime(0)})};
}

Status CreateInLogFolder(SavedJournalWriter& file, const QString& name, StationState& state, const ReferenceData& data)
{
    s_ProgramSettings& settings = state.m_settings;
    const auto folder = [&] { return platform::MapStoredPath(settings.m_csLogSavePath__); };
    if (!folder().isEmpty() && file.Create(folder(), name, state.Workstation()))
        return {};

    settings.m_csLogSavePath__ = s_ProgramSettings::GetDefaultLogFolder();
    if (const Status saved = settings.SaveLoadJson(true, data.m_a_SendWays); !saved)
        qWarning().noquote() << "The return to the default log folder was not saved:" << saved.Reason();
    if (Status made = platform::MakeFolders(folder()); !made)
        return made;
    return file.Create(folder(), name, state.Workstation());
}

Status WriteRows(Database& db, qint64 lastId, SavedJournalWriter& file)
{
    Status written;
    db.ForEachWhile("select " + JournalColumnList() + " from MESS_LOG where MESSAGE_ID<=? order by MESSAGE_ID",
                    {lastId}, [&](const Row& row) {
                        written = file.Add(JournalElementToRecord(ReadJournalElement(row)));
                        return bool(written);
                    });
    return written ? file.Complete() : written;
}

Result<ArchivedRows> MoveRowsToFile(StationState& state, const ReferenceData& data, quint32 rowsToKeep)
{
    Database& db = state.m_db;
    Transaction transaction(db);
    const std::optional<Cut> cut = FindCut(db, rowsToKeep);
    if (!cut)
        return ArchivedRows{};

    SavedJournalWriter file;
    Status status = CreateInLogFolder(file, cut->fileName, state, data);
    if (status)
        status = WriteRows(db, cut->lastId, file);
    if (!status)
        return Failure{status.Reason()};
    if (db.Execute("delete from MESS_LOG where MESSAGE_ID<=?", {cut->lastId}) != qint64{file.Count()})
        return Failure{"Журнал изменился во время сохранения"};

    // A commit whose answer is lost may have taken effect, and then the file is the only copy.
    file.Keep();
    transaction.Commit();
    return ArchivedRows{file.Count(), file.Path()};
}

} // namespace

Result<ArchivedRows> ArchiveJournal(StationState& state, const ReferenceData& data, quint32 rowsToKeep)
{
    Database* db = state.IsServer() ? state.GetDatabaseForEdit() : nullptr;
    if (!db)
        return Failure{"У оператора или станции нет прав на эту операцию"};

    // Deleting millions of rows may rightly take longer than any ordinary statement.
    const auto restoreTimeout =
        qScopeGuard([db, timeout = db->StatementTimeout()] { db->SetStatementTimeout(timeout); });
    db->SetStatementTimeout(Database::kNoTimeout);
    try {
        return MoveRowsToFile(state, data, rowsToKeep);
    } catch (const DatabaseError& error) {
        return Failure{error.Text()};
    }
}
