#include "platform/storage/files.h"

#include "platform/leave_behind.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <future>
#include <thread>

namespace platform {
namespace {

Failure FileFailure(const QString& path, const QString& reason)
{
    return {path + ": " + reason};
}

bool IsForWantOfRoom(int error)
{
    return error == ENOSPC || error == EDQUOT;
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

/// In any program, as LibreOffice has a file while it shows it.
bool IsOpenForWriting(const QString& path)
{
    const int descriptor = OpenForReading(path);
    if (descriptor < 0)
        return false;
    // A lease is refused while somebody may write into the file. Who opens it meanwhile sends its holder a signal, by
    // default SIGIO, which would end this program.
    ::fcntl(descriptor, F_SETSIG, SIGURG);
    const bool isOpen = ::fcntl(descriptor, F_SETLEASE, F_RDLCK) != 0 && errno == EAGAIN;
    ::close(descriptor);
    return isOpen;
}

} // namespace

bool IsNameTaken(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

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
        return FileFailure(path, WriteErrorText(file));
    return {};
}

QString WriteErrorText(const QFileDevice& file)
{
    return IsForWantOfRoom(errno) ? "на диске нет места" : file.errorString();
}

Status RenameOver(const QString& from, const QString& to)
{
    if (std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) != 0)
        return FileFailure(to, qt_error_string(errno));
    return {};
}

QString PathBesideOpenFile(const QString& path)
{
    const QFileInfo file(path);
    QString beside = path;
    for (int number = 2; IsOpenForWriting(beside); ++number) {
        const QString name = file.completeBaseName() + " (" + QString::number(number) + ")." + file.suffix();
        beside = file.path() + '/' + name;
    }
    return beside;
}

QString DamagedCopyPath(const QString& path)
{
    const auto text = ReadFile(path);
    QString copy = path + ".bad";
    for (int number = 2; IsNameTaken(copy); ++number) {
        if (const auto kept = ReadFile(copy); kept && text && *kept == *text)
            break;
        copy = QString("%1.%2.bad").arg(path).arg(number);
    }
    return copy;
}

Status FlushToDisk(const QString& path)
{
    if (auto synced = Sync(path); !synced)
        return synced;
    return Sync(QFileInfo(path).absolutePath());
}

qint64 SizeOnDisk(const QString& path)
{
    constexpr qint64 kBlockSize = 512;
    struct stat file {};
    return ::stat(QFile::encodeName(path).constData(), &file) == 0 ? file.st_blocks * kBlockSize : 0;
}

Status ReserveBlocks(const QString& path, qint64 size)
{
    const int descriptor = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC);
    // Not posix_fallocate: where the file system cannot, that writes into the file, over what others write there.
    const bool failed = descriptor < 0 || (size > 0 && ::fallocate(descriptor, FALLOC_FL_KEEP_SIZE, 0, size) != 0);
    const int error = failed ? errno : 0;
    if (descriptor >= 0)
        ::close(descriptor);
    if (IsForWantOfRoom(error))
        return FileFailure(path, qt_error_string(error));
    return {};
}

Status MakeFolders(const QString& path)
{
    if (path.isEmpty() || !QDir().mkpath(path))
        return FileFailure(path, "не удалось создать папку");
    return {};
}

bool IsAnswering(const QString& folder, std::chrono::seconds patience)
{
    std::packaged_task<void()> look([name = QFile::encodeName(folder)] {
        // Unlike a file's properties, this is never answered from a cache.
        struct statfs unused {};
        ::statfs(name.constData(), &unused);
    });
    const std::future<void> answer = look.get_future();
    std::thread(std::move(look)).detach();
    if (answer.wait_for(patience) == std::future_status::ready)
        return true;
    LeaveLibrariesUpAtExit();
    return false;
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
