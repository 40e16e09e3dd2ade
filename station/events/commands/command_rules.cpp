#include "station/events/commands/command_rules.h"

#include "station/database/console_rights.h"
#include "station/database/message_hold.h"
#include "station/events/event_context.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

std::optional<Action> ActionOfEvent(quint16 code)
{
    switch (code) {
    case kOperShiftTaken:
    case kOperShiftHandedOver:
    case kOperConfiguratorOpened:
    case kOperObjectChanged:
    case kOperObjectAdded:
    case kOperObjectDeleted:
    case kOperObjectRenumbered:
    case kOperForcedAcknowledgement:
        return std::nullopt;
    case kOperMainsLost:
    case kOperMainsRestored:
        return Action::MarkMains;
    case kOperBatteryLow:
    case kOperBatteryRestored:
        return Action::MarkBattery;
    case kOperPatrol:
    case kOperInspectionEnded:
        return Action::Patrol;
    case kOperArmed:
    case kOperDisarmed:
        return Action::MarkArmed;
    case kOperFireSet:
    case kOperFireCleared:
        return Action::MarkFire;
    case kOperTestRestored:
    case kOperProtectionRestored:
        return Action::RestorePeriodics;
    case kOperZoneSwitchedOn:
    case kOperZoneSwitchedOff:
        return Action::SwitchZones;
    case kOperZoneRestored:
        return Action::RestoreZones;
    case kOperSpecialSymbolsHidden:
    case kOperSpecialSymbolsShown:
        return Action::ChangeLampSymbols;
    default:
        return Action::ControlObject;
    }
}

Permission CheckConsole(const EventContext& context, Action action)
{
    const StationState& state = context.state;
    if (!state.IsDataReady())
        return Refusal::NotWorking;
    if (const Permission rights = CheckRights(state, action); !rights)
        return rights;
    // An acknowledgement goes straight into the database; every other command is carried out by the server.
    const WorkstationCopies* network = context.outputs.workstations;
    if (action != Action::Acknowledge && state.IsClient() && network && !network->ReachesServer())
        return Refusal::ServerLost;
    return {};
}

Permission CheckProcessing(const EventContext& context, Action action)
{
    if (const Permission console = CheckConsole(context, action); !console)
        return console;
    return MessageHold::IsHeld(context.state) ? Refusal::ProcessingHeld : Permission();
}

Permission CheckObjectEvent(const EventContext& context, OperatorEventCode code, s_ObjAddr address)
{
    if (const Permission now = CheckProcessing(context, ActionOfEvent(code).value_or(Action::ControlObject)); !now)
        return now;
    const CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object || object->bObjectIsIgnored)
        return Refusal::NoSuchObject;
    if (code == kOperMaintenanceOn)
        return CheckMaintenance(context.data, address);
    const bool hasAlarms = (object->ma_AZM | object->ma_BZM) != 0;
    if (code == kOperAlarmIgnoringOn && !(context.state.m_settings.m_bOnceObjectQuiting && hasAlarms))
        return Refusal::NoAlarmsToIgnore;
    return {};
}

Permission CheckMaintenance(const ReferenceData& data, s_ObjAddr address)
{
    const CZV3ObjectsList& objects = data.m_Objects;
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object || object->bObjectIsIgnored)
        return Refusal::NoSuchObject;
    if (objects.m_a_ObjTimers_GetIsReglamentNow(address))
        return Refusal::MaintenanceRunning;
    if (object->m_bIsArmed)
        return Refusal::MaintenanceWhileArmed;
    if (!CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(objects, address, data.m_a_Holidays))
        return Refusal::MaintenanceOffSchedule;
    return {};
}

Permission CheckTeamCall(const ReferenceData& data, quint16 team, s_ObjAddr address, quint16 operatorNumber)
{
    if (!data.m_Objects.m_a_ConditionsNP_contains(address))
        return Refusal::NoSuchObject;
    if (!data.m_a_Gbrs.contains(team) || !data.m_a_Operators.contains(operatorNumber))
        return Refusal::NoSuchTeam;
    return {};
}
