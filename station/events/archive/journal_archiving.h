#pragma once

#include "platform/result.h"
#include "station/database/location.h"

#include <stop_token>

class StationState;

/// Everything that one archiving needs, so that it can run on any thread.
struct ArchiveOrder {
    /// For the open database and the settings' log folder.
    ArchiveOrder(const StationState& state, quint32 rowsToKeep);

    s_DBLocation database;
    DatabaseAccount account;
    quint8 workstation;
    QString folder;
    QString defaultFolder; ///< Takes the place of `folder` when no file can be made there.
    quint32 rowsToKeep;
};

struct ArchivedRows {
    quint32 count = 0; ///< 0 when the journal was short enough; then there is no file.
    qint64 lastId = 0;
    QString path = {};
    bool inDefaultFolder = false; ///< The settings' folder could not be used.
};

/// On the server: moves all but the newest rows of MESS_LOG, acknowledged or not, into a new file.
/// No row is deleted before its file is on the disk, and no file is ever replaced.
///
/// It works on a connection of its own, so the station may go on journaling meanwhile. A `stop` that comes while the
/// file is being written makes it fail, with nothing changed.
Result<ArchivedRows> ArchiveJournal(const ArchiveOrder& order, const std::stop_token& stop = {});
