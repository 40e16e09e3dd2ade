#include "tests/support/station/test_database.h"

#include "platform/storage/files.h"
#include "station/database/creation.h"

#include <QCryptographicHash>
#include <QDir>
#include <QProcess>

#include <sys/file.h>

#include <stdexcept>

namespace {

constexpr const char* kSchemaLibraries[] = {SCHEMA_LIBRARIES};

void Require(const Status& status)
{
    if (!status)
        throw std::runtime_error("No test database: " + status.Reason().toStdString());
}

/// Changes whenever a library that shapes the database is rebuilt.
QString BuildStamp()
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (const char* library : kSchemaLibraries)
        hash.addData(QByteArray::number(QFileInfo(library).lastModified().toMSecsSinceEpoch()));
    return hash.result().toHex();
}

void CreateModel(const QDir& folder, const QString& path)
{
    for (const QString& outdated : folder.entryList({"*.fdb*"}))
        QFile::remove(folder.filePath(outdated));
    const QString unfinished = folder.filePath("unfinished.fdb");
    Require(CreateStationDatabase(unfinished, "1"));
    // No test needs its commits to survive a power cut.
    QProcess::execute("gfix", {"-user", "SYSDBA", "-write", "async", unfinished});
    Require(platform::RenameOver(unfinished, path));
}

} // namespace

QString CopyTestDatabase(const QString& path)
{
    const QDir folder(QFileInfo(kSchemaLibraries[0]).path() + "/test_database");
    Require(platform::MakeFolders(folder.path()));
    Require(platform::MakeFolders(QFileInfo(path).path()));

    // The system releases it however the process that holds it ends.
    QFile lock(folder.filePath("lock"));
    if (!lock.open(QIODevice::ReadWrite) || TEMP_FAILURE_RETRY(::flock(lock.handle(), LOCK_EX)) != 0)
        Require(Failure{"cannot lock " + lock.fileName()});
    const QString model = folder.filePath(BuildStamp() + ".fdb");
    if (!QFile::exists(model))
        CreateModel(folder, model);
    if (!QFile::copy(model, path))
        Require(Failure{"cannot copy it to " + path});
    return path;
}

void OpenTestDatabase(Database& db)
{
    db.Open(s_DBLocation::LocalFile(CopyTestDatabase()));
}
