#pragma once

#include <QString>

namespace platform {

/// A full log is renamed to "<name>.old", which replaces the one before it.
constexpr qint64 kMaxProgramLogSize = 8 << 20;

/// From now on what the program reports through Qt's logging also goes, with the local time and in UTF-8, to that file
/// in the installation's LOG folder: a program started from the desktop has no terminal. Call it once, before any
/// thread starts.
void KeepProgramLog(const QString& fileName);

/// From now on the calling thread's reports are kept only the first time that each is made: for a thread that drives
/// a library which repeats its complaint at every call.
void LogNoRepeatsOfThisThread();

} // namespace platform
