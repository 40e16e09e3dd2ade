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

/// One object's share of the tick.
struct ObjectTick {
    s_ObjAddr key;
    CObjectCondition& object;
    s_ObjTimers& timers;
    SystemEventSink& sink;
    bool repeatsNeedAcknowledgement;

    void Run()
    {
        if (object.m_bIsArmed) {
            RestartInterval(timers.test);
            WatchPeriodic(timers.protection, kSysProtectionLost);
        } else {
            RestartInterval(timers.protection);
            WatchPeriodic(timers.test, kSysTestLost);
        }
        if (sink.AcceptsSystemEvents())
            WatchDisarmDelay();
        if (timers.reglament.Poll(false).due)
            timers.reglament.Stop();
        RaisePendingEvents();
    }

    void WatchPeriodic(s_IntervalXxxx& interval, SystemEventCode lost)
    {
        if (!interval.IsEnabled()) {
            RestartInterval(interval);
            return;
        }
        const auto [due, newlyDue] = interval.Poll(true);
        if (newlyDue)
            sink.ProMes_MakeSystemEvent(lost, key, false);
        else if (due && object.Has(ObjectOption::RepeatPeriodicAlarms))
            sink.ProMes_MakeSystemEvent(lost, key, !repeatsNeedAcknowledgement);
    }

    void WatchDisarmDelay()
    {
        if (!object.m_bIsArmed || !object.Has(ObjectLiveFlag::DisarmDelay)) {
            RestartInterval(timers.access);
        } else if (timers.access.Poll(true).newlyDue) {
            object.Set(ObjectLiveFlag::DisarmDelay, false);
            sink.ProMes_MakeSystemEvent(kSysNoDisarmSignal, key, false);
        }
    }

    void RaisePendingEvents()
    {
        for (const PendingEvent& pending : kPendingEvents) {
            if (!object.Has(pending.flag) || !sink.AcceptsSystemEvents())
                continue;
            object.Set(pending.flag, false);
            if (pending.restartsProtection)
                RestartInterval(timers.protection);
            if (pending.restartsTest)
                RestartInterval(timers.test);
            sink.ProMes_MakeSystemEvent(pending.code, key, false);
        }
    }
};

/// No message restarts a client's intervals, so they would all run out and show losses that the server has not seen.
/// A loss that the server has sent stays, by its latch.
void KeepClientIntervalsRunning(CZV3ObjectsList& objects)
{
    objects.ForEach([](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) {
        timers.test.CheckDue(false, false);
        timers.protection.CheckDue(false, false);
        timers.access.CheckDue(false, false);
    });
}

} // namespace

void CZorvanNView_ticktimers(CZV3ObjectsList& objects, const s_ProgramSettings& settings, SystemEventSink& sink)
{
    if (WsNum_IsClient(settings.GetWorkStation()))
        KeepClientIntervalsRunning(objects);
    if (!WsNum_IsServer(settings.GetWorkStation()))
        return;
    objects.ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers& timers) {
        // Asked again and again: an event may start a hold, and those after it must then wait, not vanish.
        if (!object.bObjectIsIgnored && sink.AcceptsSystemEvents())
            ObjectTick{key, object, timers, sink, settings.m_bQuitPeriodikaRepeatings}.Run();
    });
}

void CZorvanNView_ResetSomeTimersByNewMessage_N(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key,
                                                quint16 messageCode)
{
    s_ObjTimers* timers = objects.m_a_ObjTimers_GetRawPtr(key);
    if (!WsNum_IsServer(workstation) || !timers)
        return;

    // The latches stay: the lamp shows the loss until the tick has reported the return.
    if (messageCode != kMessProtectionLostByPanel) {
        if (timers->IsPeriodicLost())
            objects.m_a_ConditionsNP_GetRawPtr(key)->Set(ObjectLiveFlag::PendingLinkRestored);
        timers->protection.CheckDue(false, false);
    } else if (!timers->protection.IsDue()) {
        timers->protection.CheckDue(false, false);
        timers->protection.ForceDue();
    }
    timers->test.CheckDue(false, false);
}

bool CheckObjectTimeTableState(CObjectCondition& object, s_ObjAddr key, int minute, DayType day,
                               std::set<s_ObjAddr>& newlyViolated)
{
    if (object.bObjectIsIgnored)
        return false;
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
    objects.ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers&) {
        any |= CheckObjectTimeTableState(object, key, minute, day, newlyViolated);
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
