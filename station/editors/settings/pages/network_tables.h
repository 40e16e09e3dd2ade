#pragma once

// The two tables that the server keeps for the whole station network. Both edit a copy.

#include "station/database/station_state.h"
#include "station/objects/reference/object_groups.h"
#include "station/widgets/grids/grid_edit.h"

/// Which workstations show each group of objects. A click switches a group, or a workstation of a group, on or off.
class GroupLinksGrid : public CGridEditVyx {
public:
    explicit GroupLinksGrid(std::function<void()> onChange);

    void SetGroups(const s_ObjGroupsTable& groups);
    const s_ObjGroupsTable& Groups() const { return m_groups; }

private:
    void ShowGroup(int group);
    void ToggleCurrentCell();

    const std::function<void()> m_onChange;
    s_ObjGroupsTable m_groups;
};

/// The clients' accounts and rights. A double click edits a cell; the right button opens a client's menu.
class WorkstationRightsGrid : public CGridEditVyx {
public:
    explicit WorkstationRightsGrid(std::function<void()> onChange);

    void SetWorkstations(const WorkstationTable& workstations);
    /// Has a record for every client.
    const WorkstationTable& Workstations() const { return m_workstations; }

private:
    void ShowServer();
    void ShowClient(quint8 number);
    quint8 CurrentNumber() const { return quint8(GetCurRow() + 1); }
    void NoteChange();

    void EditCurrentCell();
    /// False when nothing was changed.
    bool EditCell(s_WorkstationRecord& client);
    std::optional<QString> AskText(const QString& text);
    std::optional<QString> AskPassword(bool hasPassword);
    void RunClientMenu();

    const std::function<void()> m_onChange;
    WorkstationTable m_workstations;
};
