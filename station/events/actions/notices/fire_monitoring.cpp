#include "station/events/actions/notices/fire_monitoring.h"

#include "station/core/records/event_code_dict.h"
#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/reference_data.h"

namespace {

bool IsMonitored(const CObjectCondition* object)
{
    return object && !object->bObjectIsIgnored && !object->m_bFireMonAbsent && object->FIREMON_ISON;
}

bool Burns(const CObjectCondition& object)
{
    // A Contact ID fire burns in no zone: only its lamp tells, until the operator ends it.
    const bool shown = IsContactIdDeviceType(object.DEVICE_TYPE) ? object.Has(LampFlag::Fire)
                                                                 : (object.ma_AZM & object.ZONE_FIRE_MASK) != 0;
    return shown || object.m_BurningZones.any();
}

/// The service knows the number alone, so it must not turn back from one partition because another's fire is out.
bool AnotherPartitionBurns(const CZV3ObjectsList& objects, s_ObjAddr address)
{
    for (quint8 partition = 1; partition <= s_ObjAddr::kMaxPartition; ++partition) {
        const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr({address.NOMER, partition});
        if (partition != address.RAZDEL && IsMonitored(object) && Burns(*object))
            return true;
    }
    return false;
}

} // namespace

s_FireMonMark FireMon_MarkRowForService(const EventContext& context, s_ObjAddr address, s_FireMonMark mark)
{
    const CZV3ObjectsList& objects = context.data.m_Objects;
    const bool monitored = context.state.IsServer() && IsMonitored(objects.m_a_ConditionsNP_GetRawPtr(address));
    const bool endsTooEarly = mark == kFireMarkRestored && AnotherPartitionBurns(objects, address);
    return monitored && !endsTooEarly ? mark : s_FireMonMark{};
}
