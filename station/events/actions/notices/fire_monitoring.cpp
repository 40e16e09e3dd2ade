#include "station/events/actions/notices/fire_monitoring.h"

#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/reference_data.h"

s_FireMonMark FireMon_MarkRowForService(const EventContext& context, s_ObjAddr address, s_FireMonMark mark)
{
    const CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    const bool monitored = object && !object->bObjectIsIgnored && !object->m_bFireMonAbsent && object->FIREMON_ISON;
    return monitored && context.state.IsServer() ? mark : s_FireMonMark{};
}
