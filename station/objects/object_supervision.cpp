#include "station/objects/object_supervision.h"

#include "station/core/settings/program_settings.h"
#include "station/objects/event_sink.h"
#include "station/objects/objects_list.h"

namespace {

struct PendingEvent {
    ObjectLiveFlag flag;
    SystemEventCode code;
    bool restartsProtection = false;
    bool restartsTest = false;
};

/// In the order in which they reach the journal.
constexpr PendingEvent kPendingEvents[] = {
    {ObjectLiveFlag::PendingNoDisarmSignal, kSysNoDisarmSignal},
    {ObjectLiveFlag::PendingControlByProtection, kSysControlByProtection, true, false},
    {ObjectLiveFlag::PendingControlByTest, kSysControlByTest, false, true},
    {ObjectLiveFlag::PendingLinkRestored, kSysLinkRestored, true, true},
    {ObjectLiveFlag::PendingNoArmSignal, kSysNoArmSignal},
    {ObjectLiveFlag::PendingTechnician, kSysTechnician},
    {ObjectLiveFlag::PendingAlarmIgnoringEnded, kSysAlarmIgnoringEnded},
};

/// A loss stays one, by its latch.
void StartNewPeriod(s_IntervalXxxx& interval, std::chrono::milliseconds now = platform::MonotonicNow())
{
    interval.CheckDue(false, false, now);
}

/// One object's share of the tick.
struct ObjectTick {
    s_ObjAddr key;
    CObjectCondition& object;
    s_ObjTimers& timers;
    SystemEventSink& sink;
    bool repeatsNeedAcknowledgement;
    std::chrono::milliseconds& now; ///< Shared by the whole tick: the clock costs more than a quiet object.

    void Run()
    {
        if (object.m_bIsArmed) {
            RestartInterval(timers.test, now);
            WatchPeriodic(timers.protection, kSysProtectionLost);
        } else {
            RestartInterval(timers.protection, now);
            WatchPeriodic(timers.test, kSysTestLost);
        }
        if (sink.AcceptsSystemEvents())
            WatchDisarmDelay();
        if (timers.reglament.Poll(false, now).due)
            timers.reglament.Stop();
        if (timers.ignoring && timers.ignoring->IsExpired(now))
            StopIgnoringAlarms(object, timers);
        RaisePendingEvents();
    }

    void Raise(SystemEventCode code, bool repeatMark = false)
    {
        sink.ProMes_MakeSystemEvent(code, key, repeatMark);
        now = platform::MonotonicNow();
    }

    void WatchPeriodic(s_IntervalXxxx& interval, SystemEventCode lost)
    {
        if (!interval.IsEnabled()) {
            RestartInterval(interval, now);
            return;
        }
        const auto [due, newlyDue] = interval.Poll(true, now);
        if (newlyDue || (due && object.Has(ObjectLiveFlag::LossIsOld))) {
            object.Set(ObjectLiveFlag::LossIsOld, false);
            Raise(lost);
        } else if (due && object.Has(ObjectOption::RepeatPeriodicAlarms)) {
            Raise(lost, !repeatsNeedAcknowledgement);
        }
    }

    void WatchDisarmDelay()
    {
        if (!object.m_bIsArmed || !object.Has(ObjectLiveFlag::DisarmDelay)) {
            RestartInterval(timers.access, now);
        } else if (timers.access.Poll(true, now).newlyDue) {
            object.Set(ObjectLiveFlag::DisarmDelay, false);
            Raise(kSysNoDisarmSignal);
        }
    }

    void RaisePendingEvents()
    {
        for (const PendingEvent& pending : kPendingEvents) {
            if (!object.Has(pending.flag) || !sink.AcceptsSystemEvents())
                continue;
            object.Set(pending.flag, false);
            if (pending.restartsProtection)
                RestartInterval(timers.protection, now);
            if (pending.restartsTest)
                RestartInterval(timers.test, now);
            Raise(pending.code);
        }
    }
};

/// An ignored object may be silent, and gets a whole period to report once it is connected again. Then a loss from
/// before is reported anew; whoever was told of it, such as the fire service, still waits for its end.
void SuspendSupervision(CObjectCondition& object, s_ObjTimers& timers, std::chrono::milliseconds now)
{
    StartNewPeriod(timers.test, now);
    StartNewPeriod(timers.protection, now);
    const bool wasLost = timers.test.IsDueLatched() || timers.protection.IsDueLatched();
    object.Set(ObjectLiveFlag::LossIsOld, wasLost && !object.Has(ObjectLiveFlag::PendingLinkRestored));
    object.Set(ObjectLiveFlag::DisarmDelay, false);
}

/// No message restarts a client's intervals, so they would all run out and show losses that the server has not seen.
/// A loss that the server has sent stays, by its latch. Only the entry delay runs here as it does on the server, or
/// passage zones would stay quiet after it.
void KeepClientIntervalsRunning(CZV3ObjectsList& objects)
{
    objects.ForEach([now = platform::MonotonicNow()](s_ObjAddr, CObjectCondition& object, s_ObjTimers& timers) {
        StartNewPeriod(timers.test, now);
        StartNewPeriod(timers.protection, now);
        if (!object.m_bIsArmed || !object.Has(ObjectLiveFlag::DisarmDelay))
            StartNewPeriod(timers.access, now);
        else if (timers.access.IsDue())
            object.Set(ObjectLiveFlag::DisarmDelay, false);
    });
}

/// Not within the hours: the next periodic message of a panel that is always armed would end the maintenance that the
/// operator has just given it.
void EndMaintenanceWhenArmedHoursBegin(CObjectCondition& object, s_ObjTimers& timers, int minute, DayType day)
{
    const bool wasInHours = std::exchange(object.m_bInArmedHours, object.m_TimeTable.IsInWindow(minute, day));
    if (object.m_bIsArmed && object.m_bInArmedHours && !wasInHours)
        timers.reglament.Stop();
}

} // namespace

void CZorvanNView_ticktimers(CZV3ObjectsList& objects, const s_ProgramSettings& settings, SystemEventSink& sink)
{
    if (WsNum_IsClient(settings.GetWorkStation()))
        KeepClientIntervalsRunning(objects);
    if (!WsNum_IsServer(settings.GetWorkStation()))
        return;
    auto now = platform::MonotonicNow();
    objects.ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers& timers) {
        if (object.bObjectIsIgnored)
            return SuspendSupervision(object, timers, now);
        // Asked again and again: an event may start a hold, and those after it must then wait, not vanish.
        if (sink.AcceptsSystemEvents())
            ObjectTick{key, object, timers, sink, settings.m_bQuitPeriodikaRepeatings, now}.Run();
    });
}

void BeginObjectIntervals(CZV3ObjectsList& objects)
{
    objects.ForEach([now = platform::MonotonicNow()](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) {
        StartNewPeriod(timers.test, now);
        StartNewPeriod(timers.protection, now);
        StartNewPeriod(timers.access, now);
    });
}

void CountSleep(CZV3ObjectsList& objects, std::chrono::milliseconds slept)
{
    objects.ForEach([slept](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) {
        if (timers.reglament.IsRunning())
            timers.reglament.Start(timers.reglament.Timer().GetRemaining() - slept, false);
        if (timers.ignoring)
            timers.ignoring->Start(timers.ignoring->GetRemaining() - slept);
    });
}

void StopIgnoringAlarms(CObjectCondition& object, s_ObjTimers& timers)
{
    if (timers.ignoring)
        object.Set(ObjectLiveFlag::PendingAlarmIgnoringEnded);
    timers.ignoring.reset();
}

bool IsUnderMaintenance(const s_ObjTimers& timers, quint8 workstation)
{
    return WsNum_IsServer(workstation) ? timers.reglament.IsRunning() : timers.reglament.IsEnabled();
}

void CZorvanNView_ResetSomeTimersByNewMessage_N(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key,
                                                quint16 messageCode)
{
    s_ObjTimers* timers = objects.m_a_ObjTimers_GetRawPtr(key);
    if (!WsNum_IsServer(workstation) || !timers)
        return;

    CObjectCondition& object = *objects.m_a_ConditionsNP_GetRawPtr(key);
    // The latches stay: the lamp shows the loss until the tick has reported the return.
    if (messageCode != kMessProtectionLostByPanel) {
        object.Set(ObjectLiveFlag::LossIsOld, false);
        if (timers->IsPeriodicLost())
            object.Set(ObjectLiveFlag::PendingLinkRestored);
        StartNewPeriod(timers->protection);
    } else if (!timers->protection.IsDue()) {
        StartNewPeriod(timers->protection);
        timers->protection.ForceDue();
    }
    StartNewPeriod(timers->test);
}

bool CheckObjectTimeTableState(CObjectCondition& object, s_ObjAddr key, int minute, DayType day,
                               std::set<s_ObjAddr>& newlyViolated)
{
    if (object.bObjectIsIgnored)
        return object.m_bTimeTableAlarm = false;
    const bool violated = !object.m_bIsArmed && object.m_TimeTable.IsInWindow(minute, day);
    if (violated && !object.m_bTimeTableAlarm)
        newlyViolated.insert(key);
    object.m_bTimeTableAlarm = violated;
    return violated;
}

bool CheckTimeTableForAnObject(CZV3ObjectsList& objects, s_ObjAddr key, const HolidaySet& holidays,
                               std::set<s_ObjAddr>& newlyViolated)
{
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    return object &&
           CheckObjectTimeTableState(*object, key, GetMinuteOfDayNow(), GetDayTypeToday(holidays), newlyViolated);
}

bool CZorvanNView_CheckTimeTableForAllObjects_retIfAnyAlarmed(CZV3ObjectsList& objects, const HolidaySet& holidays,
                                                              std::set<s_ObjAddr>& newlyViolated)
{
    const int minute = GetMinuteOfDayNow();
    const DayType day = GetDayTypeToday(holidays);
    bool any = false;
    objects.ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers& timers) {
        any |= CheckObjectTimeTableState(object, key, minute, day, newlyViolated);
        EndMaintenanceWhenArmedHoursBegin(object, timers, minute, day);
    });
    return any;
}

bool CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(const CZV3ObjectsList& objects, s_ObjAddr key,
                                                                 const HolidaySet& holidays)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    if (!object)
        return key.IsNull();
    return object->bObjectIsIgnored ||
           object->m_TimeTable.CanUseReglament(GetMinuteOfDayNow(), GetDayTypeToday(holidays), object->m_bIsArmed);
}
