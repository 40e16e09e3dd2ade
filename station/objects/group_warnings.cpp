#include "station/objects/group_warnings.h"

#include "station/database/station_state.h"
#include "station/objects/reference_data.h"

#include <QStringList>

QString WarnOfGroups(const ReferenceData& data, const StationState& state, const std::optional<std::set<int>>& groups)
{
    std::map<int, int> objects;
    data.m_Objects.ForEach([&](s_ObjAddr, const CObjectCondition& object, const s_ObjTimers&) {
        if (!groups || groups->contains(object.WORKSTATION))
            ++objects[object.WORKSTATION];
    });

    const bool hasClients = state.IsClient() || state.m_workstations.AnyEnabled();
    QStringList warnings;
    for (const auto& [group, count] : objects) {
        if (data.m_a_ObjGroups.ObjGroups_IsSilenced(group))
            warnings += QString("Группа %1 отключена: тревоги её объектов (%2) нигде не видны.").arg(group).arg(count);
        else if (hasClients && !data.m_a_ObjGroups.ObjGroups_HasWorkstations(group))
            warnings += QString("Группа %1 не назначена ни одной рабочей станции: её объекты (%2) показывает сервер.")
                            .arg(group)
                            .arg(count);
    }
    return warnings.join("\n");
}
