#pragma once

#include "platform/result.h"

class ReferenceData;
class StationState;

struct ArchivedRows {
    quint32 count = 0; ///< 0 when the journal was short enough; then there is no file.
    QString path = {};
};

/// On the server: moves all but the newest `rowsToKeep` rows of MESS_LOG, acknowledged or not, into a new file in the
/// settings' log folder. When that folder cannot be used, the default one takes its place, in the settings too.
/// No row is deleted before its file is on the disk, and no file is ever replaced.
/// The caller holds message processing meanwhile and reloads the journal afterwards.
Result<ArchivedRows> ArchiveJournal(StationState& state, const ReferenceData& data, quint32 rowsToKeep);
