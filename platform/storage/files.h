#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

#include <chrono>

class QFileDevice;

namespace platform {

enum class FileAccess { Usual, OwnerOnly };

/// True also for a link that leads nowhere: it stands for a file on a disk that is not mounted yet.
bool IsNameTaken(const QString& path);

/// The whole file. One that is longer than `maxSize` is refused.
Result<QByteArray> ReadFile(const QString& path, qint64 maxSize = qint64{1} << 30);

/// Writes beside the file, flushes to the disk and renames, so that a failure or a crash leaves the old content.
Status ReplaceFile(const QString& path, const QByteArray& content, FileAccess access = FileAccess::Usual);

/// Why a write to the file has just failed. Qt calls a full disk an "Unknown error".
QString WriteErrorText(const QFileDevice& file);

/// Renames `from` to `to` in one step, replacing a file of that name. Both must lie on one file system.
Status RenameOver(const QString& from, const QString& to);

/// Where to write a table that is to be shown anew: `path`, or "name (2).xls" and so on while the last one is open.
/// LibreOffice does not read a file again that it has open, it only raises its window.
QString PathBesideOpenFile(const QString& path);

/// Where to keep the text of a damaged file: "<path>.bad", or "<path>.2.bad" and so on where another text has that
/// name.
QString DamagedCopyPath(const QString& path);

/// Returns once the content of the file, and its name in the folder, are on the disk.
Status FlushToDisk(const QString& path);

/// What a file takes of its disk; nothing when there is none. A file with holes takes less than its size.
qint64 SizeOnDisk(const QString& path);

/// Gives the first `size` bytes of a file blocks of their own, whatever is written there later. Its size and content
/// stay. Fails only on a full disk: a file system that knows no such thing leaves the file as it is.
Status ReserveBlocks(const QString& path, qint64 size);

/// Creates a folder with all its parents. One that exists is fine.
Status MakeFolders(const QString& path);

/// How long a worker should wait for an answer: the disk may be asleep.
constexpr std::chrono::seconds kDiskWakeUpTime{30};

/// False when nothing answers for the folder in time, as on a share whose server is off. Whoever touches it then hangs
/// until the server is back.
bool IsAnswering(const QString& folder, std::chrono::seconds patience = std::chrono::seconds(1));

/// False while some process holds a lock on the file, as the database engine does.
bool IsFileUnlocked(const QString& path);

} // namespace platform
