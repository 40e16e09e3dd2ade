#pragma once

#include <QString>

#include <array>
#include <bitset>

/// One bit for each workstation: n is bit n.
using WorkstationSet = std::bitset<64>;

/// For each group of objects, the workstations that serve it. A group number outside 1..50 names a group without
/// workstations that cannot be changed.
class s_ObjGroupsTable {
public:
    static constexpr int kGroupCount = 50;

    /// Whether the workstation shows the group's alarms. Those that none of its workstations can show, because it has
    /// none or all are `away`, are shown at the server.
    bool ObjGroups_IsShownAt(int workstation, int group, const WorkstationSet& away = {}) const;
    /// Switched off by hand, so that nobody sees its alarms. A group that was never given a workstation is not.
    bool ObjGroups_IsSilenced(int group) const;
    bool ObjGroups_HasWorkstations(int group) const;

    bool ObjGroups_IsWsInGroup(int workstation, int group) const;
    bool ObjGroups_IsEnabled(int group) const;
    void ObjGroups_ToggleEnabled(int group);
    /// False for a number that is no workstation or no group.
    bool ObjGroups_ToggleWs(int workstation, int group);

    /// The column DEST_WS: "3|5|", or "-3|5|" for a disabled group.
    QString ObjGroups_GroupText(int group) const;
    /// An empty text gives an enabled group without members.
    bool ObjGroups_ParseGroup(int group, const QString& text);
    void ObjGroups_ClearAll() { m_groups = {}; }

    bool operator==(const s_ObjGroupsTable&) const = default;

private:
    struct Group {
        WorkstationSet members;
        bool enabled = false;

        bool operator==(const Group&) const = default;
    };

    static bool IsGroup(int group) { return group >= 1 && group <= kGroupCount; }

    std::array<Group, kGroupCount> m_groups;
};
