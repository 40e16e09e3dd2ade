#include "platform/storage/files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

namespace platform {
namespace {

Failure FileFailure(const QString& path, const QString& reason)
{
    return {path + ": " + reason};
}

int OpenForReading(const QString& path)
{
    return ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
}

Status Sync(const QString& path)
{
    const int descriptor = OpenForReading(path);
    if (descriptor < 0)
        return FileFailure(path, qt_error_string(errno));
    const int error = ::fsync(descriptor) == 0 ? 0 : errno;
    ::close(descriptor);
    if (error != 0)
        return FileFailure(path, qt_error_string(error));
    return {};
}

} // namespace

Result<QByteArray> ReadFile(const QString& path, qint64 maxSize)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return FileFailure(path, file.errorString());
    if (file.size() > maxSize)
        return FileFailure(path, "файл слишком велик");
    QByteArray content = file.readAll();
    if (file.error() != QFile::NoError)
        return FileFailure(path, file.errorString());
    return content;
}

Status ReplaceFile(const QString& path, const QByteArray& content, FileAccess access)
{
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return FileFailure(path, file.errorString());
    if (access == FileAccess::OwnerOnly && !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner))
        return FileFailure(path, file.errorString());
    // On a full disk commit() overlooks that its own flush failed, and puts a cut file in the place of the good one.
    if (file.write(content) != content.size() || !file.flush() || !file.commit())
        return FileFailure(path, file.errorString());
    return {};
}

Status RenameOver(const QString& from, const QString& to)
{
    if (std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) != 0)
        return FileFailure(to, qt_error_string(errno));
    return {};
}

Status FlushToDisk(const QString& path)
{
    if (auto synced = Sync(path); !synced)
        return synced;
    return Sync(QFileInfo(path).absolutePath());
}

Status MakeFolders(const QString& path)
{
    if (path.isEmpty() || !QDir().mkpath(path))
        return FileFailure(path, "не удалось создать папку");
    return {};
}

bool IsFileUnlocked(const QString& path)
{
    const int descriptor = OpenForReading(path);
    if (descriptor < 0)
        return errno == ENOENT;
    const bool unlocked = ::flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    ::close(descriptor);
    return unlocked;
}

} // namespace platform
