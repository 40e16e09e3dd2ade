#include "station/events/actions/device_actions.h"

#include "platform/time/sleep.h"
#include "station/core/is_among.h"
#include "station/database/station_state.h"
#include "station/events/actions/action_target.h"
#include "station/events/actions/arming_actions.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/actions/table_actions.h"
#include "station/events/actions/zone_actions.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/event_context.h"
#include "station/events/processing_record.h"

namespace {

/// A battery that keeps falling below its limit and recovering alarms no more often than this.
constexpr auto kBatteryAlarmPause = 5min;

// The values of a bus device's message that the station treats specially.
constexpr quint16 kBusValueHidden = 246;
constexpr quint16 kBusValueAlarm = 247;

constexpr quint16 kPacketsWithStrayMaskBits[] = {
    kPacketRadio, kPacketTimed, kPacketBus, kPacketBusWithSender, kPacketBusWithGroup, kPacketLetterE, kPacketLetterF};

quint16 CorrectedZoneOrUser(quint16 value, const DecodedMessage& message, const CObjectCondition& object)
{
    const DeviceCode& code = DeviceCodeOf(message.code);
    if (code.Has(kZoneMask) && IsAmong(message.packetKind, kPacketsWithStrayMaskBits))
        return value & (object.M_PARTSISUSED ? PartitionsMask(object) : object.ZONE_BEING_MASK);
    const bool countsFromZero = message.packetKind == kPacketLetterE && code.Has(kFromZeroInLetterE);
    return (value & 0xFF00) | ((value + (countsFromZero ? 1 : message.NumberCorrection())) & 0xFF);
}

void ApplyBusDeviceMessage(ActionTarget& target, quint16 code)
{
    s_MessOutcome& outcome = target.outcome;
    const auto found = target.object.OBX.find(static_cast<quint8>(outcome.ZoneOrUser));
    if (found == target.object.OBX.end())
        return;
    outcome.needsQuit = code != kMessBusRestored && found->second.needQuit;
    if (code != kMessBusRestored)
        outcome.colorIndex = found->second.colorIndex;
}

void ApplyBusValue(s_MessOutcome& outcome)
{
    if (outcome.ZoneOrUser == kBusValueHidden)
        outcome.bNotJournaled = true;
    else if (outcome.ZoneOrUser == kBusValueAlarm)
        outcome.Alarm();
}

void LoseProtection(ActionTarget& target, bool wasLostAlready)
{
    if (target.settings.m_bDontSiren_MinLost)
        target.outcome.bAlarmSound = false;
    if (wasLostAlready)
        target.outcome.Calm();
    target.timers.protection.ForceDue();
}

void DischargeBatteryUnlessRecently(ActionTarget& target)
{
    target.DischargeBattery();
    const auto now = platform::MonotonicNowWithSleep();
    const auto last = std::exchange(target.object.m_dwLastBatteryLowTick, now);
    if (last && now - *last < kBatteryAlarmPause)
        target.outcome.Calm();
}

void ApplyOtherMessage(ActionTarget& target, const s_MessForProcessing& record)
{
    const DecodedMessage& message = *record.m_pDevState;
    CObjectCondition& object = target.object;
    switch (message.code) {
    case kMessCode4p2:
        return Apply4p2Message(target, message);
    case kMessContactId:
        return ApplyContactIdMessage(target, message);
    case kMessFireButton:
        target.MarkForFireService(kFireMarkFire);
        return ReportAlarmKind(target, message);
    case kMessUserAlarm:
    case kMessHiddenAlarm:
    case kMessKeypadAlarm:
    case kMessKeyFobPanic:
        return ReportAlarmKind(target, message);
    case kMessBusTamper:
    case kMessBusDeviceLost:
    case kMessBusLogicError:
    case kMessBusRestored:
        return ApplyBusDeviceMessage(target, message.code);
    case kMessBusMessage:
        return ApplyBusValue(target.outcome);
    case kMessProtectionLostByPanel:
        return LoseProtection(target, record.m_bProtectionWasDue);
    case kMessMainsLost:
        return target.LoseMains();
    case kMessMainsRestored:
        return object.Set(LampFlag::MainsDown, false);
    case kMessBatteryLow:
        return DischargeBatteryUnlessRecently(target);
    case kMessBatteryCharged:
        return object.Set(LampFlag::BatteryDown, false);
    case kMessProcessorReset:
        object.Set(LampFlag::MainsDown, false);
        object.Set(LampFlag::BatteryDown, false);
        return ResumeControl(target, message);
    default:
        break;
    }
    constexpr quint16 kTemperatureLimitsCrossed[] = {70, 71};
    const bool isTemperature = (message.code >= kMessFirstTemperature && message.code <= kMessLastTemperature) ||
                               IsAmong(message.code, kTemperatureLimitsCrossed);
    if (isTemperature && target.settings.m_bDoQuitingForTemperatureSensor)
        target.outcome.Alarm();
}

bool IsCalmedOnRequest(const s_MessForProcessing& record, const CObjectCondition& object)
{
    const DeviceCode& code = DeviceCodeOf(record.m_pDevState->code);
    return record.Has(kMessFlagQuitOnce) || (object.Has(ObjectOption::CalmRadioBatteries) && code.Has(kRadioBattery)) ||
           (object.Has(ObjectOption::CalmTampers) && code.Has(kTamper));
}

bool IsHiddenPeriodic(const s_ProgramSettings& settings, quint16 code)
{
    return (code == kMessProtectionPeriodic && !settings.m_bShowMinInWatcherAndBaseLog) ||
           (code == kMessTestPeriodic && !settings.m_bShowTestInWatcherAndBaseLog);
}

} // namespace

void CZorvanNView_ActionByNCommandCode_h(EventContext& context, const s_MessForProcessing& record,
                                         s_MessOutcome& outcome)
{
    const DecodedMessage& message = *record.m_pDevState;
    auto target = ActionTarget::Find(context, message.address, outcome);
    if (!target) {
        outcome.bNotJournaled = IsHiddenPeriodic(context.state.m_settings, message.code);
        return;
    }
    const CObjectCondition& object = target->object;
    if (context.state.IsServer() && message.hasUser && ObjCond_IsUserInSet31(object, message.user))
        context.blackListedUsers.push_back(message.address);

    outcome.ZoneOrUser = CorrectedZoneOrUser(outcome.ZoneOrUser, message, object);
    ApplyArmingMessage(*target, message);
    ApplyZoneMessage(*target, message);
    ApplyOtherMessage(*target, record);

    if (DeviceCodeOf(message.code).Has(kZoneMask))
        JoinTwinZones(*target);
    if (IsCalmedOnRequest(record, object))
        outcome.Calm();
    // The news of a fire outranks the news that the object is back under control.
    const bool controlResumed =
        object.Has(ObjectLiveFlag::PendingControlByProtection) || object.Has(ObjectLiveFlag::PendingControlByTest);
    if (controlResumed && !outcome.fireMark.bIsFor)
        target->MarkForFireService(kFireMarkLinkRestored);
}
