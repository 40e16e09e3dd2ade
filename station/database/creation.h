#pragma once

#include "platform/result.h"

/// Makes a complete station database in the file `path`, which must not exist. The file gets its name only when it is
/// whole, so a crash half-way leaves nothing that the next start would take for a database. Any thread may call it.
Status CreateStationDatabase(const QString& path, const QString& emergencyChiefPassword);
