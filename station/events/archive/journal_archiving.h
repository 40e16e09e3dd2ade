#pragma once

#include "platform/result.h"
#include "station/database/location.h"

#include <stop_token>
#include <vector>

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
    /// Beside those. Half of what is missing to the next automatic save, or that would follow at once.
    quint32 waitingRowsToKeep;
};

struct ArchivedRows {
    quint32 count = 0;             ///< 0 when the journal was short enough; then there is no file.
    quint32 waiting = 0;           ///< Of them, those that were not acknowledged.
    quint32 unsentFires = 0;       ///< Of them, those that the fire-monitoring service has not had.
    qint64 lastId = 0;             ///< Up to this one all went but `kept`.
    std::vector<qint64> kept = {}; ///< In ascending order.
    QString path = {};
    bool inDefaultFolder = false; ///< The settings' folder could not be used.
};

/// On the server: moves all but the newest rows of MESS_LOG into a new file. Older ones that wait for acknowledgement,
/// or for the fire-monitoring service, stay too, unless there are too many of them; then the oldest go.
/// No row is deleted before its file is on the disk, and no file is ever replaced.
///
/// It works on a connection of its own, so the station may go on journaling meanwhile. A `stop` that comes while the
/// file is being written makes it fail, with nothing changed.
Result<ArchivedRows> ArchiveJournal(const ArchiveOrder& order, const std::stop_token& stop = {});
