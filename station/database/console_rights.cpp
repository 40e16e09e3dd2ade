#include "station/database/console_rights.h"

#include "station/database/station_state.h"

Permission CheckRights(const StationState& state, Action action)
{
    const WorkstationRights own = state.IsServer() ? WorkstationRights::All() : state.m_settings.m_OwnWsRecord.rights;
    if (const Permission here = CheckWorkstation(action, own); !here)
        return here;
    return CheckOperator(action, IsConfiguratorAction(action) ? state.m_configuratorOperator : state.m_curOperator);
}

Permission CheckEdit(StationState& state, Action action)
{
    return state.GetDatabaseForEdit() ? CheckRights(state, action) : Refusal::BaseNotEditable;
}
