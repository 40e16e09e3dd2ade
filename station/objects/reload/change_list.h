#pragma once

#include "station/core/time_key.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

class Database;

/// How far one table has been loaded, and whether the database holds something newer.
struct ChangeCounter {
    qint64 value = 0; ///< The largest change time, or message id, loaded so far. Only the loader advances it.
    bool changed = false;

    void Raise(qint64 mark) { value = std::max(value, mark); }
    /// The change time for a row written now. It is never behind what is loaded, or no workstation would read the row.
    TimeKey NextChangeTime() const
    {
        return std::max(GetUtcNowTimeKey(), ShiftTimeKey(value, std::chrono::milliseconds(1)));
    }
};

/// A save takes its change time when it begins, and an import ends minutes later. By then newer rows may have been
/// loaded, so the largest time alone does not tell what is missing.
struct TableCounter : ChangeCounter {
    /// The newest of the table's different change times, in falling order: at the last poll, and at the one before the
    /// last reload.
    std::vector<TimeKey> present, loaded;

    /// Goes back to before the first of `present` that has not been loaded.
    void FindLateChanges();
};

/// The reference tables in the order of `kChangeTrackedTables`.
enum class WatchedTable {
    Objects,
    EventCodes,
    ObjectGroups,
    WorkstationRights,
    ResponseTeams,
    ActionTexts,
    Holidays,
    NumberShifts,
    Operators,
    Colors,
    Devices,
    UserDevices,
    ObjectTypes,
    MessageTypes,
    LampPositions,
    SharedSettings,
    SendWays,
    KeyFobs,
};
constexpr int kWatchedTableCount = 18;

/// The change time for an edit: newer than every row of the table, even when this computer's clock is slow and it has
/// not yet loaded what others wrote. Throws DatabaseError.
TimeKey NextChangeTimeInBase(Database& db, WatchedTable table);

/// The poll sets the marks; the reload clears those of the tables, and the journal's loader its own two.
struct ChangeList {
    bool fullReload = false;        ///< Set by the start around its first reload.
    ChangeCounter newMessages;      ///< By MESSAGE_ID.
    ChangeCounter acknowledgements; ///< By MESS_LOG_EDITING_UTC.
    std::array<TableCounter, kWatchedTableCount> m_TABLES_counters;

    TableCounter& operator[](WatchedTable table) { return m_TABLES_counters.at(static_cast<int>(table)); }
    const TableCounter& operator[](WatchedTable table) const { return m_TABLES_counters.at(static_cast<int>(table)); }

    bool AnyTableChanged() const { return std::ranges::any_of(m_TABLES_counters, &ChangeCounter::changed); }
    /// Forgets all that was loaded; `fullReload` stays.
    void ResetCounters();
};

/// The first and the last of the journal's messages that wait for acknowledgement.
struct MessageIdRange {
    qint64 first = 0;
    qint64 last = 0;
};

/// What one poll asks about.
struct PollRequest {
    bool newMessages = false;
    bool tables = false;
    std::optional<MessageIdRange> acknowledgements = {}; ///< Among these messages.
};

/// Marks every counter for which the database holds something newer. A database error is not reported.
void ChangeList_PollNewUids(ChangeList& changes, Database& db, const PollRequest& request);
