#pragma once

#include "station/database/station_state.h"
#include "station/objects/reference_data.h"

class Progress;

/// What the steps of one reload share. They throw DatabaseError.
struct ReloadPass {
    ReferenceData& data;
    StationState& state;
    Progress* progress = nullptr;
    /// A working copy: the counters count only once every step has succeeded.
    ChangeList changes;

    bool anyObjectRead = false;
    bool anyObjectDeleted = false;
    std::set<s_ObjAddr> renumberedObjects = {}; ///< By their new addresses.

    bool IsFull() const { return changes.fullReload; }
    bool IsDue(WatchedTable table) const { return IsFull() || changes[table].changed; }
    void SetPercent(int percent) const;

    using RowHandler = std::function<void(const Row& row, bool deleted)>;
    /// Hands over the rows that are newer than the table's counter, advances it and clears its mark. `tail` continues
    /// the query's condition or orders its rows.
    void ForEachChangedRow(WatchedTable table, const char* columns, const QString& tail, const RowHandler& apply);
};

/// The key column of a row; nothing when it is NULL or outside `low`..`high`.
std::optional<int> KeyInRange(const Row& row, const char* column, int low, int high);

// The steps. Each first empties its holder on a full reload, except that of the objects.

void Reload_ObjectGroups(ReloadPass& pass);
void Reload_WorkstationRights(ReloadPass& pass);
void Reload_ResponseTeams(ReloadPass& pass);
void Reload_ActionTexts(ReloadPass& pass);
void Reload_SendWays(ReloadPass& pass);
void Reload_Holidays(ReloadPass& pass);
void Reload_NumberShifts(ReloadPass& pass);
void Reload_EventTags(ReloadPass& pass);
void Reload_Operators(ReloadPass& pass);
void Reload_Colors(ReloadPass& pass);
void Reload_DeviceTypes(ReloadPass& pass);
void Reload_UserDeviceTypes(ReloadPass& pass);
void Reload_ObjectTypes(ReloadPass& pass);
void Reload_MessageTypes(ReloadPass& pass);
void Reload_SharedSettings(ReloadPass& pass);
void Reload_KeyFobs(ReloadPass& pass);

void Reload_Objects(ReloadPass& pass);
void Reload_LampPositions(ReloadPass& pass);
