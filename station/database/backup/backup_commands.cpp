#include "station/database/backup/backup_commands.h"

#include "common/threads/event_wait.h"
#include "platform/time/clock.h"
#include "station/core/operator_interface.h"
#include "station/database/backup/database_files.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/station_state.h"

#include <QFileInfo>

namespace {

using enum FileRequest::Purpose;

constexpr auto kRestoreTitle = "Восстановление базы данных";

FileRequest DatabaseFile(FileRequest::Purpose purpose, const QString& title, const QString& proposedName = {})
{
    return {purpose, title, "файл базы данных *.FDB (Zorvan2)", "fdb", proposedName};
}

FileRequest BackupFile(FileRequest::Purpose purpose, const QString& title, const QString& proposedName = {})
{
    return {purpose, title, "архивный файл *.FBK (Zorvan2)", "fbk", proposedName};
}

bool IsOwnDatabase(const QString& path)
{
    return QFileInfo::exists(path) && QFileInfo(path) == QFileInfo(s_DBLocation::Default().path);
}

/// The file to restore into, with the operator's consent when it is the station's own; empty to give up.
QString AskRestoreTarget(OperatorInterface& ui, const AskFileName& askFileName)
{
    const Question closeBase{
        "Восстановление производится в текущую открытую\nбазу данных (*.FDB), поэтому для продолжения\n"
        "подтвердите закрытие базы\n\n"
        "Из журнала пропадёт всё, что пришло после создания архива,\n"
        "в том числе тревоги, которые ещё ждут квитирования.\n"
        "Пароли операторов станут такими, какими были тогда.\n\nЗакрыть базу?\n",
        {},
        Choices::YesNoCancel,
        Answer::No};
    for (;;) {
        const QString target = askFileName(DatabaseFile(Save, "Задайте имя базы FDB, в которую поместить данные"));
        if (!IsOwnDatabase(target))
            return target;
        if (const Answer answer = ui.Ask(closeBase); answer != Answer::Cancel)
            return answer == Answer::Yes ? target : QString();
    }
}

/// The program may be about to close, so a failure waits to be read.
bool Passed(const Status& status, OperatorInterface& ui, const QString& title)
{
    if (!status)
        ui.Ask({"Операция не выполнена.\n\n" + status.Reason(), title, Choices::Ok, Answer::Ok, Severity::Error});
    return static_cast<bool>(status);
}

bool RunUnderBanner(OperatorInterface& ui, const QString& title, const std::function<Status()>& work)
{
    Status status;
    {
        const auto banner = ui.ShowBanner(title);
        RunBesideEventLoop([&] { status = work(); });
    }
    return Passed(status, ui, title);
}

} // namespace

bool DB_ArchiveWithDialogs(OperatorInterface& ui, const AskFileName& askFileName)
{
    const QString database =
        askFileName(DatabaseFile(Open, "Задайте имя архивируемой базы", s_DBLocation::Default().path));
    if (database.isEmpty())
        return false;
    const QString proposed = "base_" + platform::LocalNow().toString("yyyy_MM_dd_hhmmss");
    const QString backup = askFileName(BackupFile(Save, "Задайте имя создаваемого файла архива", proposed));
    return !backup.isEmpty() &&
           RunUnderBanner(ui, "Архивирование базы данных", [&] { return DB_GbakBackup(database, backup); });
}

bool DB_RestoreWithDialogs(StationState& state, OperatorInterface& ui, const AskFileName& askFileName,
                           const std::function<void()>& stopWork)
{
    if (!state.IsServer() || !Passed(CheckFirebirdIsOneVersion(), ui, kRestoreTitle))
        return false;
    const QString backup = askFileName(BackupFile(Open, "Задайте имя файла архива для извлечения данных,"));
    if (backup.isEmpty())
        return false;
    const QString target = AskRestoreTarget(ui, askFileName);
    if (target.isEmpty())
        return false;

    if (IsOwnDatabase(target)) {
        stopWork();
        if (state.m_phase != Phase::Off || state.m_db.IsOpen())
            return false;
    }
    return WaitDatabaseFileFree(target, ui) == FileWait::Free &&
           RunUnderBanner(ui, kRestoreTitle, [&] { return DB_GbakRestore(backup, target); });
}
