#include "station/events/archive/journal_archiving.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/station_state.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/journal/journal_columns.h"
#include "station/objects/reload/change_list.h"

#include <QDebug>

namespace {

/// The fire-monitoring service gets its events from the journal. One that it has refused is older than the last that it
/// has taken.
constexpr auto kAwaitsFireMonitoring =
    "FIREMON_IS_FOR = 1 and FIREMON_IS_SENT <> 1 "
    "and MESSAGE_ID > coalesce((select max(MESSAGE_ID) from MESS_LOG where FIREMON_IS_SENT = 1), 0) "
    "and exists (select 1 from INTER_WS_SETTS where M_FIREMONITORING_ISON <> 0)";

/// The rows up to `lastId` are to go, except those that `kept` names.
struct Cut {
    qint64 lastId = 0;
    std::vector<qint64> kept = {}; ///< In ascending order.
    quint32 unsentFires = 0;       ///< Of those that go.
    QString fileName = {};
};

/// Keeps the newest of those that wait for something, but for acknowledgement first of all.
void KeepWaitingRows(Database& db, std::size_t room, Cut& cut)
{
    std::set<qint64> kept;
    const auto keep = [&](const QString& waits) {
        quint32 going = 0;
        db.ForEach("select MESSAGE_ID from MESS_LOG where MESSAGE_ID <= ? and " + waits + " order by MESSAGE_ID desc",
                   {cut.lastId}, [&](const Row& row) {
                       if (kept.size() < room)
                           kept.insert(row.Int64(0));
                       else if (!kept.contains(row.Int64(0)))
                           ++going;
                   });
        return going;
    };
    keep(QString("QUIT_REASON = %1").arg(kQuitAwaited));
    cut.unsentFires = keep(kAwaitsFireMonitoring);
    cut.kept = {kept.begin(), kept.end()};
}

std::optional<Cut> FindCut(Database& db, const ArchiveOrder& order)
{
    // Counted and not reckoned from the largest id: there are gaps between the rows that an earlier save has left.
    const auto newest =
        db.QueryRow(QString("select first 1 skip %1 MESSAGE_ID, DMESSAGE from MESS_LOG order by MESSAGE_ID desc")
                        .arg(order.rowsToKeep));
    const auto oldest = db.QueryRow("select min(DMESSAGE) from MESS_LOG");
    if (!newest || !oldest)
        return std::nullopt;

    Cut cut{.lastId = newest->Int64(0),
            .fileName = SavedJournalName({.time = newest->DateTime(1)}, {.time = oldest->DateTime(0)})};
    KeepWaitingRows(db, order.waitingRowsToKeep, cut);
    return cut;
}

/// What goes, as ranges of ids. An acknowledgement of a row that stays may come meanwhile and changes nothing here.
std::vector<MessageIdRange> RangesToMove(const Cut& cut)
{
    std::vector<MessageIdRange> ranges;
    qint64 first = std::numeric_limits<qint64>::min();
    for (const qint64 kept : cut.kept) {
        if (first < kept)
            ranges.push_back({first, kept - 1});
        first = kept + 1;
    }
    if (first <= cut.lastId)
        ranges.push_back({first, cut.lastId});
    return ranges;
}

/// True when the file had to go into the default folder.
Result<bool> CreateInLogFolder(SavedJournalWriter& file, const QString& name, const ArchiveOrder& order)
{
    if (!order.folder.isEmpty() && platform::IsAnswering(order.folder, platform::kDiskWakeUpTime) &&
        file.Create(order.folder, name, order.workstation))
        return false;
    Status made = platform::MakeFolders(order.defaultFolder);
    if (made)
        made = file.Create(order.defaultFolder, name, order.workstation);
    if (!made)
        return Failure{made.Reason()};
    return true;
}

/// An acknowledgement that came after its row was written to the file would vanish with the row; now it is refused.
/// Returns the number of such rows.
quint32 LockWaitingRows(Database& db, const MessageIdRange& range)
{
    quint32 count = 0;
    db.ForEach("select MESSAGE_ID from MESS_LOG where MESSAGE_ID between ? and ? and QUIT_REASON=? with lock",
               {range.first, range.last, kQuitAwaited}, [&](const Row&) { ++count; });
    return count;
}

Status WriteRows(Database& db, const MessageIdRange& range, SavedJournalWriter& file, const std::stop_token& stop)
{
    static const QString sql =
        "select " + JournalColumnList() + " from MESS_LOG where MESSAGE_ID between ? and ? order by MESSAGE_ID";
    Status written;
    db.ForEachWhile(sql, {range.first, range.last}, [&](const Row& row) {
        written = stop.stop_requested() ? Failure{"Сохранение прервано"}
                                        : file.Add(JournalElementToRecord(ReadJournalElement(row)));
        return bool(written);
    });
    return written;
}

quint32 DeleteRows(Database& db, const std::vector<MessageIdRange>& ranges)
{
    quint32 count = 0;
    for (const MessageIdRange& range : ranges)
        count += db.Execute("delete from MESS_LOG where MESSAGE_ID between ? and ?", {range.first, range.last});
    return count;
}

Result<ArchivedRows> MoveRowsToFile(Database& db, const ArchiveOrder& order, const std::stop_token& stop)
{
    Transaction transaction(db);
    const std::optional<Cut> cut = FindCut(db, order);
    if (!cut)
        return ArchivedRows{};

    SavedJournalWriter file;
    const Result<bool> inDefaultFolder = CreateInLogFolder(file, cut->fileName, order);
    if (!inDefaultFolder)
        return Failure{inDefaultFolder.Reason()};
    const std::vector<MessageIdRange> ranges = RangesToMove(*cut);
    // Of the rows that wait for acknowledgement only the oldest go, so they are all before the first that stays.
    const quint32 waiting = ranges.empty() ? 0 : LockWaitingRows(db, ranges.front());
    for (const MessageIdRange& range : ranges) {
        if (const Status written = WriteRows(db, range, file, stop); !written)
            return Failure{written.Reason()};
    }
    if (file.Count() == 0)
        return ArchivedRows{};
    if (const Status completed = file.Complete(); !completed)
        return Failure{completed.Reason()};
    if (DeleteRows(db, ranges) != file.Count())
        return Failure{"Журнал изменился во время сохранения"};

    // A commit whose answer is lost may have taken effect, and then the file is the only copy.
    file.Keep();
    transaction.Commit();
    return ArchivedRows{file.Count(), waiting, cut->unsentFires, cut->lastId, cut->kept, file.Path(), *inDefaultFolder};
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
      defaultFolder(platform::MapStoredPath(s_ProgramSettings::GetDefaultLogFolder())), rowsToKeep(rowsToKeep),
      waitingRowsToKeep(std::max<qint64>(0, qint64{state.m_settings.m_dwdLogAutoSaveValue} - rowsToKeep) / 2)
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
