#include "station/runtime/supervision/quiet_periods.h"

#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

bool EndExpiredIgnoring(const StationContext& station)
{
    const auto end = [&station](const auto& entry) {
        if (!entry.second.IsExpired())
            return false;
        CObjectCondition* object = station.data.m_Objects.m_a_ConditionsNP_GetRawPtr(entry.first);
        if (object && std::exchange(object->m_bAlarmsIgnored, false))
            object->Set(ObjectLiveFlag::PendingAlarmIgnoringEnded);
        return true;
    };
    return std::erase_if(station.processor.Context().ignoredAlarms, end) > 0;
}

void CountSleep(const StationContext& station, std::chrono::milliseconds slept)
{
    station.data.m_Objects.ForEach([slept](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) {
        if (timers.reglament.IsRunning())
            timers.reglament.Start(timers.reglament.Timer().GetRemaining() - slept, false);
    });
    for (auto& [address, time] : station.processor.Context().ignoredAlarms)
        time.Start(time.GetRemaining() - slept);
    EndExpiredIgnoring(station);
}
