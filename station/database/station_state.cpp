#include "station/database/station_state.h"

#include "station/core/rights/permission.h"

#include <algorithm>

s_WorkstationRecord* WorkstationTable::Find(quint8 number)
{
    const auto found = m_records.find(number);
    return found == m_records.end() ? nullptr : &found->second;
}

const s_WorkstationRecord* WorkstationTable::Find(quint8 number) const
{
    const auto found = m_records.find(number);
    return found == m_records.end() ? nullptr : &found->second;
}

s_WorkstationRecord* WorkstationTable::GetOrInsert(quint8 number)
{
    return WsNum_IsClient(number) ? &m_records[number] : nullptr;
}

bool WorkstationTable::AnyEnabled() const
{
    return std::ranges::any_of(m_records, [](const auto& entry) { return entry.second.enabledToConnect; });
}

Database* StationState::GetDatabaseForEdit()
{
    const bool clientMayEdit =
        IsClient() && m_bConfiguratorVisible && CheckOperator(Action::EnterConfigurator, m_configuratorOperator);
    return m_db.IsOpen() && (IsServer() || clientMayEdit) ? &m_db : nullptr;
}
