#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

namespace platform {

enum class FileAccess { Usual, OwnerOnly };

/// The whole file. One that is longer than `maxSize` is refused.
Result<QByteArray> ReadFile(const QString& path, qint64 maxSize = qint64{1} << 30);

/// Writes beside the file, flushes to the disk and renames, so that a failure or a crash leaves the old content.
Status ReplaceFile(const QString& path, const QByteArray& content, FileAccess access = FileAccess::Usual);

/// Renames `from` to `to` in one step, replacing a file of that name. Both must lie on one file system.
Status RenameOver(const QString& from, const QString& to);

/// Returns once the content of the file, and its name in the folder, are on the disk.
Status FlushToDisk(const QString& path);

/// Creates a folder with all its parents. One that exists is fine.
Status MakeFolders(const QString& path);

/// False while some process holds a lock on the file, as the database engine does.
bool IsFileUnlocked(const QString& path);

} // namespace platform
