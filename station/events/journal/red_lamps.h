#pragma once

#include "common/threads/tick_timer.h"
#include "platform/result.h"
#include "station/events/journal/journal_element.h"

#include <map>

class CWatcherGridArray;
class ReferenceData;
class StationState;

/// The red lamps of the objects whose alarms wait for acknowledgement. An alarm lights its object's lamp at once; after
/// that the lamp follows the journal's rows.
class RedLamps {
public:
    RedLamps(StationState& state, ReferenceData& data, CWatcherGridArray& rows);

    /// An alarm has lit its object's lamp, and its row may yet have to be written. Until it has come, no other row puts
    /// the lamp out.
    void AwaitRow(const CJournalElement& alarm);

    /// After a row of the object has been acknowledged.
    void FollowRowsOf(s_ObjAddr address);
    /// After the newest `count` rows have been loaded. `areFirst` when the journal held none before.
    void FollowNewRows(int count, bool areFirst);

    /// Sets every lamp from the database, which also has the rows that are not in memory.
    Status Reload();
    /// The same now and then, for a workstation that holds no rows. True when the lamps have been set.
    bool ReloadIfDue();

    /// The journal shows other objects now, or could not load its new rows.
    void MarkForCorrection() { m_isCorrectionDue = true; }
    /// Whether the lamps have been marked, or waiting rows have left the memory, since the last call.
    bool TakeCorrectionMark();
    /// Sets every lamp from the rows in memory. The newest alarms lose their lamps unless their rows are there.
    void Correct();

private:
    struct AwaitedRow {
        CJournalElement alarm;
        s_TickTimer patience;
    };

    StationState& m_state;
    ReferenceData& m_data;
    CWatcherGridArray& m_rows;
    std::map<s_ObjAddr, AwaitedRow> m_awaitedRows; ///< The last of each object.
    QString m_firstWaitingId;                      ///< From which the database is searched.
    s_TickTimer m_reloadDue;
    bool m_isCorrectionDue = false;
};
