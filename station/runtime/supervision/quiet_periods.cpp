#include "station/runtime/supervision/quiet_periods.h"

#include "station/objects/reference_data.h"

void CountSleep(const StationContext& station, std::chrono::milliseconds slept)
{
    station.data.m_Objects.ForEach([slept](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) {
        if (timers.reglament.IsRunning())
            timers.reglament.Start(timers.reglament.Timer().GetRemaining() - slept, false);
        if (timers.ignoring)
            timers.ignoring->Start(timers.ignoring->GetRemaining() - slept);
    });
}
