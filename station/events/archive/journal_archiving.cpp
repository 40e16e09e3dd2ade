#include "station/events/archive/journal_archiving.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/station_state.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/journal/journal_element.h"

#include <QDebug>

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

/// True when the file had to go into the default folder.
Result<bool> CreateInLogFolder(SavedJournalWriter& file, const QString& name, const ArchiveOrder& order)
{
    if (!order.folder.isEmpty() && file.Create(order.folder, name, order.workstation))
        return false;
    Status made = platform::MakeFolders(order.defaultFolder);
    if (made)
        made = file.Create(order.defaultFolder, name, order.workstation);
    if (!made)
        return Failure{made.Reason()};
    return true;
}

/// An acknowledgement that came after its row was written to the file would vanish with the row; now it is refused.
void LockWaitingRows(Database& db, qint64 lastId)
{
    db.ForEach("select MESSAGE_ID from MESS_LOG where MESSAGE_ID<=? and QUIT_REASON=? with lock",
               {lastId, kQuitAwaited}, [](const Row&) {});
}

Status WriteRows(Database& db, qint64 lastId, SavedJournalWriter& file, const std::stop_token& stop)
{
    Status written;
    db.ForEachWhile("select " + JournalColumnList() + " from MESS_LOG where MESSAGE_ID<=? order by MESSAGE_ID",
                    {lastId}, [&](const Row& row) {
                        written = stop.stop_requested() ? Failure{"Сохранение прервано"}
                                                        : file.Add(JournalElementToRecord(ReadJournalElement(row)));
                        return bool(written);
                    });
    return written ? file.Complete() : written;
}

Result<ArchivedRows> MoveRowsToFile(Database& db, const ArchiveOrder& order, const std::stop_token& stop)
{
    Transaction transaction(db);
    const std::optional<Cut> cut = FindCut(db, order.rowsToKeep);
    if (!cut)
        return ArchivedRows{};

    SavedJournalWriter file;
    const Result<bool> inDefaultFolder = CreateInLogFolder(file, cut->fileName, order);
    if (!inDefaultFolder)
        return Failure{inDefaultFolder.Reason()};
    LockWaitingRows(db, cut->lastId);
    if (const Status written = WriteRows(db, cut->lastId, file, stop); !written)
        return Failure{written.Reason()};
    if (db.Execute("delete from MESS_LOG where MESSAGE_ID<=?", {cut->lastId}) != qint64{file.Count()})
        return Failure{"Журнал изменился во время сохранения"};

    // A commit whose answer is lost may have taken effect, and then the file is the only copy.
    file.Keep();
    transaction.Commit();
    return ArchivedRows{file.Count(), cut->lastId, file.Path(), *inDefaultFolder};
}

/// Firebird leaves the clearing of deleted rows to whoever passes them next, which must not be the GUI thread.
void ClearDeletedRows(Database& db, qint64 lastId)
{
    if (const Status cleared =
            TryDatabase([&] { db.QueryInt("select count(*) from MESS_LOG where MESSAGE_ID<=?", {lastId}); });
        !cleared)
        qWarning().noquote() << "The archived rows were not cleared away:" << cleared.Reason();
}

} // namespace

ArchiveOrder::ArchiveOrder(const StationState& state, quint32 rowsToKeep)
    : database(state.m_db.Location()), account(state.Account()), workstation(state.Workstation()),
      folder(platform::MapStoredPath(state.m_settings.m_csLogSavePath__)),
      defaultFolder(platform::MapStoredPath(s_ProgramSettings::GetDefaultLogFolder())), rowsToKeep(rowsToKeep)
{
}

Result<ArchivedRows> ArchiveJournal(const ArchiveOrder& order, const std::stop_token& stop)
{
    if (!WsNum_IsServer(order.workstation))
        return Failure{"У оператора или станции нет прав на эту операцию"};
    try {
        Database db;
        // Deleting millions of rows may rightly take longer than any ordinary statement.
        db.SetStatementTimeout(Database::kNoTimeout);
        db.Open(order.database, order.account);
        Result<ArchivedRows> archived = MoveRowsToFile(db, order, stop);
        if (archived && archived->count > 0 && !stop.stop_requested())
            ClearDeletedRows(db, archived->lastId);
        return archived;
    } catch (const DatabaseError& error) {
        return Failure{error.Text()};
    }
}
