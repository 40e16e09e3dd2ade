#include "station/objects/reference/object_groups.h"

#include "station/core/rights/workstation_number.h"
#include "station/core/text/text_helpers.h"

#include <QStringList>

namespace {

bool IsWorkstation(qint64 number)
{
    return number >= kServerWorkstation && number <= kLastWorkstation;
}

} // namespace

bool s_ObjGroupsTable::ObjGroups_IsShownAt(int workstation, int group, const WorkstationSet& away) const
{
    if (ObjGroups_IsSilenced(group))
        return false;
    if (ObjGroups_IsWsInGroup(workstation, group))
        return true;
    return workstation == kServerWorkstation && (!IsGroup(group) || (m_groups[group - 1].members & ~away).none());
}

bool s_ObjGroupsTable::ObjGroups_IsSilenced(int group) const
{
    return ObjGroups_HasWorkstations(group) && !ObjGroups_IsEnabled(group);
}

bool s_ObjGroupsTable::ObjGroups_HasWorkstations(int group) const
{
    return IsGroup(group) && m_groups[group - 1].members.any();
}

bool s_ObjGroupsTable::ObjGroups_IsWsInGroup(int workstation, int group) const
{
    return IsGroup(group) && IsWorkstation(workstation) && m_groups[group - 1].members[workstation];
}

bool s_ObjGroupsTable::ObjGroups_IsEnabled(int group) const
{
    return IsGroup(group) && m_groups[group - 1].enabled;
}

void s_ObjGroupsTable::ObjGroups_ToggleEnabled(int group)
{
    if (IsGroup(group))
        m_groups[group - 1].enabled = !m_groups[group - 1].enabled;
}

bool s_ObjGroupsTable::ObjGroups_ToggleWs(int workstation, int group)
{
    if (!IsGroup(group) || !IsWorkstation(workstation))
        return false;
    m_groups[group - 1].members.flip(workstation);
    return true;
}

QString s_ObjGroupsTable::ObjGroups_GroupText(int group) const
{
    if (!IsGroup(group))
        return {};
    QString text = ObjGroups_IsEnabled(group) ? "" : "-";
    for (int workstation = kServerWorkstation; workstation <= kLastWorkstation; ++workstation) {
        if (m_groups[group - 1].members[workstation])
            text += QString::number(workstation) + '|';
    }
    return text;
}

bool s_ObjGroupsTable::ObjGroups_ParseGroup(int group, const QString& text)
{
    if (!IsGroup(group))
        return false;
    Group parsed;
    parsed.enabled = !text.startsWith('-');
    const bool hasSign = !parsed.enabled || text.startsWith('+');
    for (const QString& field : text.mid(hasSign ? 1 : 0).split('|')) {
        const qint64 workstation = TextToInt64(field);
        if (!IsWorkstation(workstation))
            break;
        parsed.members.set(workstation);
    }
    m_groups[group - 1] = parsed;
    return true;
}
