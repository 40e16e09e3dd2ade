#include "station/database/backup/database_files.h"

#include "platform/storage/files.h"
#include "station/core/operator_interface.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/firebird/tools.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

namespace {

constexpr qint64 kCopyChunk = 1 << 20;
/// Keeps the name of a draft's folder within what a file system takes.
constexpr int kNameLengthInPrefix = 60;

/// An absolute path cannot be taken for one of a tool's options.
QString Absolute(const QString& path)
{
    return QFileInfo(path).absoluteFilePath();
}

/// How the folders begin in which `target` is made. Those that a killed program left, each of the database's size, are
/// removed.
QString ClearedDraftPrefix(const QFileInfo& target)
{
    const QString prefix = ".unfinished-" + target.fileName().left(kNameLengthInPrefix) + '#';
    for (const QFileInfo& entry : target.dir().entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoSymLinks)) {
        if (entry.fileName().startsWith(prefix))
            QDir(entry.filePath()).removeRecursively();
    }
    return target.dir().filePath(prefix);
}

/// Has `write` make a file out of `source` in a private folder beside the file `name`, and only then puts it in its
/// place.
Status ProduceFile(const QString& source, const QString& name, const std::function<Status(const QString&)>& write)
{
    // A database that is kept on another disk behind a link must stay on that disk.
    const QString target = WithoutLinks(name);
    if (!QFile::exists(source))
        return Failure{"Нет файла " + source};
    if (QFileInfo(source) == QFileInfo(target))
        return Failure{"Файл нельзя записать поверх самого себя: " + target};
    const QTemporaryDir folder(ClearedDraftPrefix(QFileInfo(target)) + "XXXXXX");
    if (!folder.isValid())
        return Failure{"Не удалось создать файл " + target + ": " + folder.errorString()};

    const QString draft = folder.filePath("draft");
    if (Status written = write(draft); !written)
        return written;
    QFile::setPermissions(draft, QFile::ReadOwner | QFile::WriteOwner);
    if (Status flushed = platform::FlushToDisk(draft); !flushed)
        return flushed;
    if (!platform::IsFileUnlocked(target))
        return Failure{"База данных занята: " + target};
    return platform::RenameOver(draft, target);
}

Status CopyBytes(const QString& from, const QString& to, const std::stop_token& stop)
{
    QFile source(from);
    QFile target(to);
    if (!source.open(QIODevice::ReadOnly))
        return Failure{from + ": " + source.errorString()};
    if (!target.open(QIODevice::WriteOnly))
        return Failure{to + ": " + target.errorString()};
    while (!source.atEnd()) {
        if (stop.stop_requested())
            return Failure{"Копирование прервано"};
        const QByteArray chunk = source.read(kCopyChunk);
        if (chunk.isEmpty())
            return Failure{from + ": " + source.errorString()};
        if (target.write(chunk) != chunk.size() || !target.flush())
            return Failure{to + ": " + platform::WriteErrorText(target)};
    }
    return {};
}

} // namespace

Status DB_GbakBackup(const QString& databaseFile, const QString& backupFile)
{
    if (Status same = CheckFirebirdIsOneVersion(); !same)
        return same;
    return ProduceFile(databaseFile, backupFile, [&](const QString& draft) {
        return RunProgramAndWait({.program = "gbak",
                                  .arguments = {"-b", "-v", "-nodbtriggers", Absolute(databaseFile), draft},
                                  .changes = {QFileInfo(draft).path(), databaseFile}});
    });
}

Status DB_GbakRestore(const QString& backupFile, const QString& databaseFile)
{
    return ProduceFile(backupFile, databaseFile, [&](const QString& draft) {
        ToolRun run{.program = "gbak",
                    // With -n no column is mandatory any more. Early databases have some that this version leaves
                    // empty, which would keep out every new row. gbak itself would leave out old rows without a value,
                    // and call that a success.
                    .arguments = {"-c", "-o", "-n", "-v", "-p", QString::number(kDatabasePageSize),
                                  Absolute(backupFile), draft},
                    .changes = {QFileInfo(draft).path()}};
        const Status restored = RunProgramAndWait(run);
        if (restored || !restored.Reason().contains("-FIX_FSS_METADATA"))
            return restored;
        // Firebird 1.5 kept the texts of its metadata in Windows-1251. The option would garble those of a sound backup.
        QFile::remove(draft);
        run.arguments << "-fix_fss_metadata"
                      << "WIN1251";
        return RunProgramAndWait(run);
    });
}

Status CopyDatabaseFile(const QString& from, const QString& to, const std::stop_token& stop)
{
    return ProduceFile(from, to, [&](const QString& draft) { return CopyBytes(from, draft, stop); });
}

bool AskToStopClients(OperatorInterface& ui)
{
    const Question busy{
        "  База данных в данный момент занята (возможно, она открыта клиентом\r\nили другой программой).\r\n"
        "  Остановите все клиенты и нажмите ОК , чтобы повторить попытку\r\n"
        "  (или нажмите ОТМЕНА для выхода)",
        "База занята", Choices::OkCancel, Answer::Ok, Severity::Error};
    return ui.Ask(busy) == Answer::Ok;
}

FileWait WaitDatabaseFileFree(const QString& path, OperatorInterface& ui)
{
    while (!platform::IsFileUnlocked(path)) {
        if (!AskToStopClients(ui))
            return FileWait::GivenUp;
    }
    return FileWait::Free;
}
