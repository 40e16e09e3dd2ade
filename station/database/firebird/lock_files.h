#pragma once

#include "platform/result.h"

// Firebird maps its lock files into the memory of every process that has a database open. They are sparse, and a write
// to a page for which a full disk has no block ends the process at once. So they get real blocks, and a spare file
// keeps the room for them from one start to the next.

/// What the client library maps for itself, with something over.
inline constexpr qint64 kRoomForLibrary = 1 << 19;
inline constexpr qint64 kRoomForSmallFiles = 1 << 17;
/// The lock table of `LockMemSize`, two more files of 1 MiB, and the small ones.
inline constexpr qint64 kRoomForDatabase = (18 << 20) + kRoomForSmallFiles;

/// What an ordinary user may still write there. Where the system cannot tell, there is no limit.
qint64 FreeRoomIn(const QString& folder);

/// Before the library's first use, and before a local database is opened: gives up the spare file if the disk is full,
/// and fails when even that is not enough.
Status MakeRoomForLockFiles(qint64 needed);

/// Once a local database is open.
Status FillLockFiles();

/// Whenever there may be room for it again.
void KeepSpareRoom();
