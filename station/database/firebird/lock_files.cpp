#include "station/database/firebird/lock_files.h"

#include "platform/storage/files.h"

#include <QDir>

#include <filesystem>
#include <limits>
#include <tuple>

namespace {

/// The large files have a little more than they need: what they give back at the stop must do for the next start, even
/// if something else fills the disk at once.
constexpr qint64 kReserve = 1 << 20;
constexpr qint64 kSizeOfSmallFile = 1 << 20;
constexpr qint64 kSpareRoom = 20 << 20;

QDir LockFolder()
{
    return QDir(QFile::decodeName(qgetenv("FIREBIRD_LOCK")));
}

QString SpareFile()
{
    return LockFolder().filePath("spare_room");
}

Failure DiskIsFull()
{
    return {"Диск заполнен. Освободите на нём место: " + LockFolder().path()};
}

qint64 FreeRoom()
{
    return FreeRoomIn(LockFolder().path());
}

/// The files of a station that was killed are used again, but not without the one that the engine maps first.
qint64 RoomOfLockFiles()
{
    if (platform::SizeOnDisk(LockFolder().filePath("fb12_trace")) <= 0)
        return 0;
    qint64 room = kRoomForSmallFiles;
    for (const QFileInfo& file : LockFolder().entryInfoList(QDir::Files))
        room += platform::SizeOnDisk(file.filePath());
    return room;
}

} // namespace

qint64 FreeRoomIn(const QString& folder)
{
    // Not QStorageInfo: it looks for the mount, which is hidden in a chroot, and then knows of no free room at all.
    std::error_code error;
    const auto room = std::filesystem::space(QFile::encodeName(folder).toStdString(), error);
    return error ? std::numeric_limits<qint64>::max() : static_cast<qint64>(room.available);
}

Status MakeRoomForLockFiles(qint64 needed)
{
    if (FreeRoom() >= needed)
        return {};
    QFile::remove(SpareFile());
    return FreeRoom() + RoomOfLockFiles() >= needed ? Status() : DiskIsFull();
}

Status FillLockFiles()
{
    // The engine makes this one at the first login from another computer, when the disk may be full already.
    QFile logins(LockFolder().filePath("fb_user_mapping"));
    if (!logins.exists() && logins.open(QIODevice::Append))
        std::ignore = platform::ReserveBlocks(logins.fileName(), kSizeOfSmallFile);

    const QFileInfoList files = LockFolder().entryInfoList(QDir::Files);
    for (const QFileInfo& file : files) {
        if (!platform::ReserveBlocks(file.filePath(), file.size()))
            return DiskIsFull();
    }
    for (const QFileInfo& file : files) {
        if (file.size() >= kReserve)
            std::ignore = platform::ReserveBlocks(file.filePath(), file.size() + kReserve);
    }
    return {};
}

void KeepSpareRoom()
{
    // A full disk has as much only while the lock files are gone.
    constexpr qint64 kLeastRoom = 16 << 20;
    constexpr qint64 kForFileSystem = 1 << 17;
    const qint64 room = std::min(FreeRoom() - kForFileSystem, kSpareRoom);
    QFile spare(SpareFile());
    if (room >= kLeastRoom && !spare.exists() && spare.open(QIODevice::WriteOnly) &&
        !platform::ReserveBlocks(spare.fileName(), room))
        spare.remove();
}
