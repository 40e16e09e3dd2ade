#include "station/database/backup/reserve_copy.h"

#include "platform/leave_behind.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/clock.h"
#include "station/database/backup/database_files.h"
#include "station/database/firebird/lock_files.h"
#include "station/database/firebird/tools.h"
#include "station/database/station_state.h"

#include <QDir>
#include <QScopeGuard>

namespace {

constexpr char kCopyPrefix[] = "Zorvan2.fdb#";
constexpr int kSecondsPerHour = 3600;
constexpr auto kExitPatience = 10s;

/// Without room for the side file the database would take nothing more, and could not even end the copy.
Status CheckRoom(const QString& databaseFile, const QString& copyFolder)
{
    constexpr qint64 kRoomForSideFile = 64 << 20;
    if (FreeRoomIn(databaseFile) < kRoomForSideFile)
        return Failure{databaseFile + ": на диске почти нет места"};
    if (FreeRoomIn(copyFolder) < QFileInfo(databaseFile).size() + kRoomForSideFile)
        return Failure{copyFolder + ": на диске нет места для резервной копии"};
    return {};
}

/// Copies the file while the engine diverts all writes to its side file.
Status CopyFrozenFile(const QString& databaseFile, const QString& target, const std::stop_token& stop)
{
    Status copied;
    const Status diverted = TryDatabase([&] {
        Database db;
        db.SetStatementTimeout(Database::kNoTimeout);
        db.Open(s_DBLocation::LocalFile(databaseFile));
        EndInterruptedReserveCopy(db);
        db.Execute("alter database begin backup");
        copied = CopyDatabaseFile(databaseFile, target, stop);
        db.Execute("alter database end backup");
    });
    return diverted ? copied : diverted;
}

void RemoveOldestCopies(QDir folder, const QString& newest, int copiesToKeep)
{
    QStringList older = folder.entryList({QString(kCopyPrefix) + '*'}, QDir::Files, QDir::Name);
    older.removeOne(newest);
    // A copy with a later name was made before the clock was set back, so it is older than those made since.
    std::ranges::stable_partition(older, [&](const QString& name) { return name > newest; });
    while (!older.isEmpty() && older.size() >= copiesToKeep)
        folder.remove(older.takeFirst());
}

} // namespace

Status DB_CopyDatabaseFileToDatedFolder(const ReserveCopyJob& job, const std::stop_token& stop)
{
    if (job.folder.isEmpty())
        return Failure{"Не задана папка для резервных копий, или указан путь Windows. Выберите папку кнопкой \"...\""};
    if (!platform::IsAnswering(job.folder, platform::kDiskWakeUpTime))
        return Failure{job.folder + ": диск или сервер не отвечает"};
    const QDir folder(job.folder);
    const QString draft = folder.absoluteFilePath("Zorvan2.unfinished");
    const auto cleanUp = qScopeGuard([&] { QFile::remove(draft); });

    if (Status room = CheckRoom(job.databaseFile, job.folder); !room)
        return room;
    if (Status copied = CopyFrozenFile(job.databaseFile, draft, stop); !copied)
        return copied;
    // As it is, the copy would look for a side file of its own and refuse to open.
    if (Status fixed = RunProgramAndWait({"nbackup", {"-F", draft}}); !fixed)
        return fixed;
    if (Status flushed = platform::FlushToDisk(draft); !flushed)
        return flushed;
    const QString name = kCopyPrefix + job.localTime.toString("yyyy'y_'MM'm_'dd'd_'hh'h_'mm'm_'ss's'");
    if (Status named = platform::RenameOver(draft, folder.filePath(name)); !named)
        return named;
    RemoveOldestCopies(folder, name, job.copiesToKeep);
    return {};
}

void EndInterruptedReserveCopy(Database& db)
{
    if (db.QueryInt("select MON$BACKUP_STATE from MON$DATABASE") != 0)
        db.Execute("alter database end backup");
}

ReserveCopier::ReserveCopier(StationState& state) : m_state(state) {}

ReserveCopier::~ReserveCopier()
{
    m_stop.request_stop();
    // It hangs when the folder's server is gone. The next start ends what it leaves undone.
    if (IsBusy() && !m_worker->wait(QDeadlineTimer(kExitPatience)))
        platform::LeaveBehind(std::move(m_worker));
}

void ReserveCopier::Schedule()
{
    const QDateTime now = platform::LocalNow();
    const QTime time = now.time();
    m_state.m_settings.m_nextReserveCopy = now.addMSecs(-QTime(time.hour(), 0).msecsTo(time)).addSecs(kSecondsPerHour);
}

void ReserveCopier::CopyIfDue()
{
    const QDateTime& due = m_state.m_settings.m_nextReserveCopy;
    const QDateTime now = platform::LocalNow();
    // A clock that was set back must not put the copies off for as long as it had been ahead.
    if (!due.isValid() || now.secsTo(due) > kSecondsPerHour)
        Schedule();
    else if (now >= due)
        CopyNow();
}

void ReserveCopier::CopyNow()
{
    const s_ProgramSettings& settings = m_state.m_settings;
    if (!settings.m_rescopy_bOn || !m_state.IsServer())
        return;
    // The one under way may have begun shortly before the full hour, or at the first of two clicks.
    if (IsBusy() && settings.m_nextReserveCopy.secsTo(platform::LocalNow()) < kSecondsPerHour)
        return;
    Schedule();
    if (IsBusy()) {
        emit Failed("Предыдущая копия ещё не закончена. Проверьте диск или сервер, на котором папка для копий");
        return;
    }
    const ReserveCopyJob job{s_DBLocation::Default().path,
                             platform::MapStoredPath(settings.m_rescopy_csPathTo__.trimmed()), platform::LocalNow(),
                             settings.m_rescopy_byMaxNumOfFiles};
    m_worker.reset(QThread::create([job, stop = m_stop.get_token(), outcome = m_outcome] {
        *outcome = DB_CopyDatabaseFileToDatedFolder(job, stop);
    }));
    connect(m_worker.get(), &QThread::finished, this, &ReserveCopier::Finish);
    m_worker->start();
}

void ReserveCopier::Finish()
{
    m_worker->wait();
    m_worker.reset();
    if (!*m_outcome)
        emit Failed(m_outcome->Reason());
}
