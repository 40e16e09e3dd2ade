#include "station/database/creation.h"

#include "platform/storage/files.h"
#include "station/database/connection.h"
#include "station/database/schema/structure_update.h"

#include <QFileInfo>
#include <QScopeGuard>

Status CreateStationDatabase(const QString& path, const QString& emergencyChiefPassword)
{
    if (QFile::exists(path))
        return Failure{"Файл уже существует: " + path};
    if (Status made = platform::MakeFolders(QFileInfo(path).path()); !made)
        return made;

    const QString unfinished = path + ".new";
    QFile::remove(unfinished);
    const auto cleanUp = qScopeGuard([&] { QFile::remove(unfinished); });
    Status filled = TryDatabase([&] {
        Database db;
        db.SetStatementTimeout(Database::kNoTimeout);
        db.Create(unfinished);
        DB_CreateStructure(db, {.emergencyChiefPassword = emergencyChiefPassword});
    });
    // The engine writes the first pages without waiting for the disk.
    if (filled)
        filled = platform::FlushToDisk(unfinished);
    return filled ? platform::RenameOver(unfinished, path) : filled;
}
