#include "station/events/actions/action_target.h"

#include "station/database/station_state.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/event_context.h"
#include "station/events/journal/journal.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

std::optional<ActionTarget> ActionTarget::Find(EventContext& context, s_ObjAddr address, s_MessOutcome& outcome)
{
    CZV3ObjectsList& objects = context.data.m_Objects;
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return std::nullopt;
    s_ObjTimers& timers = *objects.m_a_ObjTimers_GetRawPtr(address);
    return ActionTarget{context, context.state.m_settings, address, *object, timers, outcome};
}

void ActionTarget::SetArmed(bool armed)
{
    if (std::exchange(object.m_bIsArmed, armed) != armed)
        context.data.m_Objects.m_ArmingIsUnsaved = true;
    EndEntryDelay();
}

void ActionTarget::StartEntryDelay()
{
    if (object.Has(ObjectLiveFlag::DisarmDelay))
        return;
    RestartInterval(timers.access);
    object.Set(ObjectLiveFlag::DisarmDelay);
}

void ActionTarget::EndEntryDelay()
{
    RestartInterval(timers.access);
    object.Set(ObjectLiveFlag::DisarmDelay, false);
}

bool ActionTarget::IsOnTheWayIn(quint32 zones) const
{
    const quint32 passage = object.Has(ObjectLiveFlag::DisarmDelay) ? object.ZONE_PASSAGE_MASK : 0;
    return (zones & (object.ZONE_ENTER_MASK | passage)) != 0;
}

void ActionTarget::CheckScheduleAfresh(const s_DevTimeStamp& disarmed)
{
    ReferenceData& data = context.data;
    object.m_bTimeTableAlarm = false;
    // The device had no link when somebody came in time. If he is still there, the check of all objects will tell.
    const bool wasInTime = disarmed.tooOld && disarmed.utc.isValid() &&
                           !object.m_TimeTable.IsInWindow(disarmed.utc.toLocalTime(), data.m_a_Holidays);
    if (!wasInTime)
        CheckTimeTableForAnObject(data.m_Objects, address, data.m_a_Holidays, data.m_NewlyViolatedSchedules);
}

void ActionTarget::EndMaintenanceUnlessAllowed()
{
    const ReferenceData& data = context.data;
    if (!CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(data.m_Objects, address, data.m_a_Holidays))
        timers.reglament.Stop();
}

void ActionTarget::RestoreZones(quint32 zones)
{
    ReleaseZones(zones);
    object.ma_GZM |= zones;
}

void ActionTarget::ProtectOnlyZones(quint32 zones)
{
    ReleaseZones(zones);
    object.ma_GZM = zones;
}

void ActionTarget::ReleaseZones(quint32 zones)
{
    object.ma_AZM &= ~zones;
    object.ma_BZM &= ~zones;
    object.ma_GZM &= ~zones;
}

void ActionTarget::LeaveBottomTableIfQuiet()
{
    const bool quiet = object.ma_AZM == 0 && object.ma_BZM == 0;
    if (quiet && object.Has(ObjectLiveFlag::InBottomTable) && settings.m_AutoRemoveFromBottomWhenNoAlarms)
        context.journal.SetObjectQuitedMark(address, false);
}

void ActionTarget::LoseMains()
{
    object.Set(LampFlag::MainsDown);
    outcome.bAlarmSound = false;
}

void ActionTarget::DischargeBattery()
{
    if (object.Has(LampFlag::BatteryDown))
        outcome.Calm();
    object.Set(LampFlag::BatteryDown);
}

void ActionTarget::MarkForFireService(s_FireMonMark mark)
{
    outcome.fireMark = FireMon_MarkRowForService(context, address, mark);
}

bool ActionTarget::ShowsProtectionPeriodics() const
{
    return settings.m_bShowMinInWatcherAndBaseLog || object.Has(ObjectOption::HardMin);
}

bool ActionTarget::ShowsTests() const
{
    return settings.m_bShowTestInWatcherAndBaseLog || object.Has(ObjectOption::HardTest);
}

quint16 PartitionsMask(const s_ObjSimplVars& object)
{
    return static_cast<quint16>((1u << std::min<int>(object.M_PARTSCOUNT, s_ObjAddr::kMaxPartition)) - 1);
}
