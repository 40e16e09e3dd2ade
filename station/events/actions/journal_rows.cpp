#include "station/events/actions/journal_rows.h"

#include "station/database/station_state.h"
#include "station/events/actions/action_target.h"
#include "station/events/actions/notices/cabinet.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/actions/notices/notifications.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/event_context.h"
#include "station/events/journal/journal.h"
#include "station/events/processing_record.h"
#include "station/objects/event_codes.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

namespace {

QuitReason ReasonOf(const s_MessOutcome& outcome)
{
    return outcome.needsQuit ? kQuitAwaited : kQuitAutomatic;
}

JournalInsert RowOfOutcome(const s_MessForProcessing& record, const s_MessOutcome& outcome, CJournalElement element,
                           const CObjectCondition* object)
{
    JournalInsert row{std::move(element)};
    row.hasRow = true;
    row.timeUtc = GetUtcNowTimeKey();
    row.kind = record.m_chKind;
    row.address = outcome.ObjAddr;
    row.quitReason = ReasonOf(outcome);
    row.colorIndex = outcome.colorIndex;
    row.wasArmed = object && object->m_bIsArmed;
    row.fireMark = outcome.fireMark;
    row.filterKind = record.m_byValue10;
    return row;
}

/// Of an event that no device has sent.
JournalInsert RowOfEvent(const s_MessForProcessing& record, const s_MessOutcome& outcome,
                         const CObjectCondition* object)
{
    JournalInsert row = RowOfOutcome(record, outcome, {.code = record.m_wCode, .deviceTimeWasNull = true}, object);
    row.operatorNumber = static_cast<quint8>(record.OperatorNumber());
    row.newCoding = object && object->m_bLastMessShser;
    return row;
}

/// Someone is at the object, so its alarms matter again; and they must not be there while it is to be armed.
void NoteUserAtObject(ActionTarget& target)
{
    CObjectCondition& object = target.object;
    StopIgnoringAlarms(object, target.timers);
    if (!object.m_bIsArmed && object.m_bTimeTableAlarm)
        target.outcome.Alarm();
}

void SettleObjectAfterDeviceMessage(ActionTarget& target, const DecodedMessage& message)
{
    CObjectCondition& object = target.object;
    if (IsUnderMaintenance(target.timers, target.context.state.Workstation()))
        target.outcome.Calm();
    object.m_bLastMessShser = message.routed;
    if (message.user != 0)
        NoteUserAtObject(target);
    // A red lamp without a row could never be acknowledged.
    if (target.outcome.needsQuit && !target.outcome.bNotJournaled)
        object.Set(LampFlag::NotAcknowledged);

    target.ReleaseZones(object.ZONE_SHUTDOWN_MASK);
    object.m_BurningZones &= ~(decltype(object.m_BurningZones)(object.ZONE_SHUTDOWN_MASK) << 1);
    for (quint32* partitions : {&object.pm_g, &object.pm_a, &object.pm_b})
        *partitions &= PartitionsMask(object);
}

void ApplySystemEvent(EventContext& context, const s_MessForProcessing& record, s_MessOutcome& outcome)
{
    const s_ProgramSettings& settings = context.state.m_settings;
    s_ObjTimers* timers = context.data.m_Objects.m_a_ObjTimers_GetRawPtr(outcome.ObjAddr);
    switch (record.m_wCode) {
    case kSysProtectionLost:
        outcome.bAlarmSound &= !settings.m_bDontSiren_MinLost;
        [[fallthrough]];
    case kSysTestLost:
        if (timers && record.Has(kMessFlagRepeat))
            outcome.Calm();
        outcome.fireMark = FireMon_MarkRowForService(context, outcome.ObjAddr, kFireMarkLinkLost);
        break;
    case kSysTechnician:
        outcome.bAlarmSound &= !settings.m_bDontSiren_Technic;
        break;
    case kSysNoDisarmSignal:
        if (timers)
            timers->access.ForceDue();
        break;
    case kSysScheduleViolated:
        outcome.bZoneEvent = true;
        outcome.bAlarmSound = false;
        break;
    case kSysPanelNotConnected:
        if (settings.m_bDontShow_PULT_NE_PODKLU4EN)
            outcome.Calm();
        break;
    default:
        break;
    }
}

quint16 DataWordOfSystemEvent(const StationState& state, const s_MessForProcessing& record)
{
    switch (record.m_wCode) {
    case kSysOutputCommand:
        return record.m_wValue16;
    case kSysWorkstationStarted:
    case kSysWorkstationStopped:
        return record.AroseHere() ? state.Workstation() : record.m_bySourceWs;
    default:
        break;
    }
    return 0;
}

bool ShowsSignalLevel(quint16 code)
{
    return code == kSysLinkRestored || code == kSysControlByProtection || code == kSysControlByTest;
}

void NotifyOfSystemEvent(EventContext& context, const s_MessForProcessing& record, const CObjectCondition& object)
{
    DecodedMessage message;
    message.code = record.m_wCode;
    message.address = record.m_Addr;
    message.link = object.m_LastLink;
    CZorvanNView_SendObjectMessagesByATorSMTPServiceIfNeed(context, record.m_byValue10, record.Arrival(), object,
                                                           message, true);
}

/// Recipients must read of the same zone or bus device as the operator does.
DecodedMessage AsJournaled(DecodedMessage message, const s_MessOutcome& outcome)
{
    message.data = outcome.ZoneOrUser;
    message.hasData = true;
    return message;
}

void AddToBottomTable(ActionTarget& target, CJournalElement element, const QDateTime& time)
{
    element.time = time;
    element.address = target.address;
    element.colorIndex = target.outcome.colorIndex;
    element.quitReason = ReasonOf(target.outcome);
    element.dataWord = target.outcome.ZoneOrUser;
    target.context.journal.AddJournalItemLocked(element);
    target.object.Set(ObjectLiveFlag::InBottomTable);
}

void LeaveBottomTable(ActionTarget& target)
{
    EventContext& context = target.context;
    CZV3ObjectsList& objects = context.data.m_Objects;
    if (const auto parent = objects.m_a_ConditionsNP_SayToParentObjectThatThereWasSnatieFromChild(target.address))
        context.journal.SetObjectQuitedMark(*parent, false);
    if (target.object.Has(ObjectLiveFlag::InBottomTable))
        context.journal.SetObjectQuitedMark(target.address, false);
}

} // namespace

JournalInsert CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_N_toBase(EventContext& context,
                                                                          const s_MessForProcessing& record,
                                                                          const QDateTime& time, s_MessOutcome& outcome)
{
    const DecodedMessage& message = *record.m_pDevState;
    outcome.ObjAddr = message.address;
    auto target = ActionTarget::Find(context, message.address, outcome);
    if (target)
        SettleObjectAfterDeviceMessage(*target, message);
    if (outcome.bNotJournaled)
        return {};

    JournalInsert row =
        RowOfOutcome(record, outcome, MakeJournalElementFromMessage(message), target ? &target->object : nullptr);
    row.dataWord = outcome.ZoneOrUser;
    row.panelLevel = message.link.panelLevel;
    row.repeaterLevel = message.link.repeaterLevel;
    row.cpuReset = message.cpuReset;
    if (target) {
        row.status = InsertObjectStatusForJsonUsing(context.data.m_Objects, message.address);
        row.deviceType = target->object.DEVICE_TYPE;
        CZorvanNView_SendObjectMessagesByATorSMTPServiceIfNeed(context, record.m_byValue10, time, target->object,
                                                               AsJournaled(message, outcome), outcome.needsQuit);
    }
    return row;
}

JournalInsert CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_A_toBase(EventContext& context,
                                                                          const s_MessForProcessing& record,
                                                                          s_MessOutcome& outcome)
{
    CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(record.m_Addr);
    outcome.ObjAddr = object ? record.m_Addr : s_ObjAddr{};
    ApplySystemEvent(context, record, outcome);

    JournalInsert row = RowOfEvent(record, outcome, object);
    row.dataWord = DataWordOfSystemEvent(context.state, record);
    if (!object)
        return row;

    row.channelPri = object->m_LastLink.channelPri;
    row.channelPer = object->m_LastLink.channelPer;
    row.gsmLevel = object->m_LastLink.gsmLevel;
    if (ShowsSignalLevel(record.m_wCode))
        row.SetLevel(RouteCodeText(object->m_LastLink));
    if (outcome.needsQuit)
        object->Set(LampFlag::NotAcknowledged);
    if (record.m_wCode == kSysScheduleViolated)
        NotifyOfSystemEvent(context, record, *object);
    return row;
}

JournalInsert RowOfOperatorEvent(const EventContext& context, const s_MessForProcessing& record,
                                 const s_MessOutcome& outcome)
{
    const CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(record.m_Addr);
    JournalInsert row = RowOfEvent(record, outcome, object);
    const bool namesZone = record.m_wCode >= kOperZoneSwitchedOn;
    row.dataWord = namesZone ? record.m_byZone : record.m_wValue16;
    row.teamNumber = record.m_wValue8;
    return row;
}

void CZorvanNView_ProMes_SendMesToBaseLog_NAU__PutToBottomTable(EventContext& context,
                                                                const s_MessForProcessing& record,
                                                                const QDateTime& time, s_MessOutcome& outcome)
{
    auto target = ActionTarget::Find(context, outcome.ObjAddr, outcome);
    if (!target)
        return;
    outcome.bNotShownHere = !context.data.IsObjectOfWorkstation(outcome.ObjAddr, context.state.Workstation());
    const DecodedMessage* message = record.m_chKind == kMessKindDevice ? record.m_pDevState : nullptr;
    if (outcome.bNotJournaled || (message && message->stamp.tooOld))
        return;

    if (record.m_chKind == kMessKindSystem && outcome.bZoneEvent)
        AddToBottomTable(*target, {.code = record.m_wCode, .kind = record.m_chKind}, time);
    if (!message)
        return;
    if (outcome.bZoneEvent && !outcome.bNotShownHere)
        AddToBottomTable(*target, MakeJournalElementFromMessage(*message), time);
    // Wherever the object is shown by now: its alarms may have come here before another workstation took it over.
    if (outcome.bArmingEvent)
        LeaveBottomTable(*target);
}
