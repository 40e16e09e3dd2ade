#include "station/events/processing/journal_writer.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/actions/device_actions.h"
#include "station/events/actions/journal_rows.h"
#include "station/events/actions/notices/cabinet.h"
#include "station/events/actions/operator_actions.h"
#include "station/events/event_context.h"
#include "station/events/journal/journal.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

namespace {

s_MessOutcome PresetForEvent(const ReferenceData& data, const s_MessForProcessing& message)
{
    const s_MessTypeItem type = data.MessType(message.m_wCode);
    return {.ObjAddr = message.m_Addr,
            .colorIndex = type.COLOR,
            .needsQuit = type.IS_QUIT,
            .bAlarmSound = type.IS_QUIT && message.m_chKind == kMessKindSystem};
}

} // namespace

JournalWriter::JournalWriter(EventContext& context, PendingLinkLosses& linkLosses)
    : m_context(context), m_linkLosses(linkLosses), m_rows(context)
{
}

void JournalWriter::WriteDeviceMessage(s_MessForProcessing& message, const QDateTime& arrival, Hold hold)
{
    const bool isRegistered = m_context.data.m_Objects.m_a_ConditionsNP_contains(message.m_Addr);
    if (isRegistered && m_context.state.IsServer() && m_context.outputs.receiverLink)
        m_context.outputs.receiverLink->UpdateObject(*message.m_pDevState);

    s_MessOutcome outcome = PresetForDevice(message);
    CZorvanNView_ActionByNCommandCode_h(m_context, message, outcome);
    if (hold == Hold::Allowed && m_linkLosses.Absorbs(message))
        return;
    JournalInsert row =
        CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_N_toBase(m_context, message, arrival, outcome);
    Finish(message, arrival, outcome, std::move(row));
}

/// The messages of an object that is unknown, under maintenance or being ignored start out calm.
s_MessOutcome JournalWriter::PresetForDevice(const s_MessForProcessing& message) const
{
    const s_MessTypeItem type = m_context.data.MessType(message.m_wCode);
    s_MessOutcome outcome{
        .ObjAddr = message.m_Addr, .ZoneOrUser = message.m_pDevState->DataValue(), .colorIndex = type.COLOR};
    const s_ObjTimers* timers = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(message.m_Addr);
    if (!timers || message.Has(kMessFlagQuitOnce) || IsUnderMaintenance(*timers, m_context.state.Workstation()))
        return outcome;

    outcome.needsQuit = type.IS_QUIT;
    outcome.bAlarmSound =
        type.soundMode == MessSoundMode::Own || (type.soundMode == MessSoundMode::Default && type.IS_QUIT);
    return outcome;
}

void JournalWriter::WriteSystemEvent(s_MessForProcessing& message)
{
    s_MessOutcome outcome = PresetForEvent(m_context.data, message);
    JournalInsert row = CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_A_toBase(m_context, message, outcome);
    Finish(message, message.Arrival(), outcome, std::move(row));
}

bool JournalWriter::WriteOperatorEvent(s_MessForProcessing& message)
{
    s_MessOutcome outcome = PresetForEvent(m_context.data, message);
    if (!CarryOutCommand(message, outcome))
        return false;
    Finish(message, message.Arrival(), outcome, RowOfOperatorEvent(m_context, message, outcome));
    return true;
}

bool JournalWriter::CarryOutCommand(s_MessForProcessing& message, s_MessOutcome& outcome)
{
    if (!message.m_Addr.IsNull())
        return CZorvanNView_ProMes_SendMesToBaseLog_NAU__WithObject(m_context, message, outcome);
    if (message.m_wCode == kOperSpecialSymbolsHidden)
        return CZorvanNView_ProMes_SendMesToBaseLog_NAU__cUT_HIDE_SPEC_SYMB(m_context, message.m_wValue16);
    if (message.m_wCode == kOperSpecialSymbolsShown)
        return CZorvanNView_ActionByULamp_SHOW_SymbolCommandCode_h(m_context, message.m_wValue16);
    return true;
}

bool JournalWriter::WriteAcknowledgement(const s_MessForProcessing& message)
{
    Acknowledgement acknowledgement = *message.m_Quit;
    acknowledgement.operatorNumber = static_cast<quint8>(message.OperatorNumber());
    const Result<bool> changed = m_context.journal.Acknowledge(acknowledgement);
    if (!changed) {
        m_context.operatorInterface.Notify(
            {.text = "Ошибка при квитировании\r\n" + changed.Reason(), .severity = Severity::Error});
        return false;
    }

    if (*changed)
        SendToPrivateCabinet(m_context, acknowledgement);
    return *changed;
}

void JournalWriter::Finish(s_MessForProcessing& message, const QDateTime& time, s_MessOutcome& outcome,
                           JournalInsert row)
{
    CZorvanNView_ProMes_SendMesToBaseLog_NAU__PutToBottomTable(m_context, message, time, outcome);
    message.m_bNeedsQuit = row.hasRow && outcome.needsQuit;
    if (message.m_bNeedsQuit)
        m_context.journal.AwaitRow(row);
    if (row.hasRow && m_context.state.IsServer()) {
        row.comment = message.m_Text;
        row.fromReceiver = message.Has(kMessFlagHasAlarm);
        row.colorRgb = ColorOfIndex(m_context.data, outcome.colorIndex);
        m_rows.Add(std::move(row));
    }

    const EventOutputs& outputs = m_context.outputs;
    if (message.m_bNeedsQuit && outcome.bAlarmSound)
        PlaySound(message.m_wCode, outcome);
    // Every workstation sees the message, but the panel and the emergency service must hear of it once.
    if (!m_context.state.IsServer())
        return;
    if (outcome.FollowUpCommand && outputs.feedback)
        outputs.feedback->CZorvanNView_SendPKPfeedback(
            {.address = outcome.ObjAddr, .command = *outcome.FollowUpCommand}, {});
    if (outcome.alarmKindText && outputs.notifications)
        outputs.notifications->m_a_SendWays_SendNotification(*outcome.alarmKindText);
}

void JournalWriter::PlaySound(quint16 code, const s_MessOutcome& outcome) const
{
    const s_ProgramSettings& settings = m_context.state.m_settings;
    AlarmSounds* sounds = m_context.outputs.sounds;
    const s_MessTypeItem type = m_context.data.MessType(code);
    if (!sounds || settings.m_bSoundOff || (settings.m_bAlienWSsoundOff && outcome.bNotShownHere) ||
        type.soundMode == MessSoundMode::Off)
        return;

    const bool hasOwnSound = type.soundMode == MessSoundMode::Own;
    if (hasOwnSound && !settings.m_bSoundOff_MAttach)
        sounds->PlayOwnSound(type);
    else if (!settings.m_bSoundOff_Siren && !(hasOwnSound && settings.m_bSoundOff_SirenIfHasOwnSound))
        sounds->PlaySiren();
}
