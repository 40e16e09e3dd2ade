#include "station/events/message_processor.h"

#include "station/core/rights/permission.h"
#include "station/database/message_hold.h"
#include "station/events/actions/notices/cabinet.h"
#include "station/events/actions/object_matching.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/journal/journal.h"
#include "station/events/processing/forwarding.h"
#include "station/events/processing/imei_recorder.h"
#include "station/events/processing/journal_writer.h"
#include "station/events/processing/message_repeats.h"
#include "station/events/processing/unknown_objects.h"
#include "station/events/response_team.h"
#include "station/objects/object_edit_request.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"

#include <QMetaMethod>
#include <QScopedValueRollback>

#include <algorithm>

namespace {

constexpr auto kStopEventsWait = 3s;

struct JournaledEvents {
    MessKind kind;
    quint16 first;
    quint16 last;
    bool needsObject;
};

constexpr JournaledEvents kJournaledEvents[] = {
    {kMessKindSystem, kSysProtectionLost, kSysNoDisarmSignal, true},
    {kMessKindSystem, kSysControlByProtection, kSysControlByTest, true},
    {kMessKindSystem, kSysJournalAutoSaved, kSysJournalSaveFailed, false},
    {kMessKindSystem, kSysAlarmIgnoringEnded, kSysNoMessages, true},
    {kMessKindSystem, kSysModemError, kSysModemRestored, false},
    {kMessKindSystem, kSysReceiverLost, kSysFireMonitoringRestored, true},
    {kMessKindSystem, kSysWorkstationStarted, kSysWorkstationStopped, false},
    {kMessKindOperator, kOperMainsLost, kOperFireCleared, true},
    {kMessKindOperator, kOperShiftTaken, kOperShiftHandedOver, false},
    {kMessKindOperator, kOperTestRestored, kOperProtectionRestored, true},
    {kMessKindOperator, kOperConfiguratorOpened, kOperSpecialSymbolsShown, false},
    {kMessKindOperator, kOperAlarmIgnoringOn, kOperObjectDeleted, true},
    {kMessKindOperator, kOperMaintenanceOff, kOperMaintenanceOff, true},
    {kMessKindOperator, kOperForcedAcknowledgement, kOperForcedAcknowledgement, false},
    {kMessKindOperator, kOperObjectRenumbered, kOperRadioBatteryIgnoringOff, true},
    {kMessKindOperator, kOperInspectionEnded, kOperTeamCalled, true},
    {kMessKindOperator, kOperZoneSwitchedOn, kOperZoneRestored, true},
};

bool IsJournaledEvent(const s_MessForProcessing& event)
{
    return std::ranges::any_of(kJournaledEvents, [&event](const JournaledEvents& range) {
        return range.kind == event.m_chKind && event.m_wCode >= range.first && event.m_wCode <= range.last &&
               !(range.needsObject && event.m_Addr.IsNull());
    });
}

/// Nothing for what is not worth even a line in the Loader.
std::optional<DecodedMessage> DecodeDeviceMessage(const s_MessForProcessing& message)
{
    if (message.Has(kMessFlagHasAlarm)) {
        DecodedMessage decoded = DecodeAlarmRecord(message.m_Alarm);
        return decoded.decoded ? std::optional(std::move(decoded)) : std::nullopt;
    }

    s_DevPacketDecoder decoder;
    decoder.SetRawBytes(message.m_abyRaw);
    if (message.m_abyRaw.startsWith(char{kPacketRadioShort}) || decoder.CheckAndUnscramble() != PacketCheck::Good)
        return std::nullopt;
    DecodedMessage decoded = decoder.Decode();
    decoded.stamp.utc = platform::UtcNow();
    return decoded;
}

/// Regions number their devices independently; the shift gives each region its own range of objects.
void ApplyRegionNumberShift(const ReferenceData& data, DecodedMessage& message)
{
    if (message.regionGroup == 0 || message.regionGroup > 0xFFFF)
        return;
    const auto shift = data.m_a_NumberShifts.find(static_cast<qint16>(message.regionGroup));
    if (shift == data.m_a_NumberShifts.end())
        return;
    // Out of range it must stand for no object at all, rather than for someone else's.
    const int number = message.address.NOMER + shift->second.NUMBERSHIFT;
    message.address.NOMER = static_cast<quint16>(s_ObjAddr::IsValidObjectNumber(number) ? number : 0);
    message.region = shift->second.REGIONNAME;
}

bool IsTelemetry(const DecodedMessage& message)
{
    return message.gps || message.code == kMessAuxiliary;
}

} // namespace

MessageProcessor::IntakePass::IntakePass(MessageProcessor& processor) : m_processor(processor)
{
    if (m_processor.m_openPasses++ > 0)
        return;
    // Its turn comes after the pass, unless somebody runs an event loop inside.
    const auto complain = [&processor] {
        if (processor.m_openPasses > 0)
            qCritical("the event loop runs while messages are being taken in");
    };
    QMetaObject::invokeMethod(&processor, complain, Qt::QueuedConnection);
}

MessageProcessor::IntakePass::~IntakePass()
{
    if (--m_processor.m_openPasses == 0)
        m_processor.EndOfWork();
}

MessageProcessor::MessageProcessor(StationState& state, ReferenceData& data, Journal& journal,
                                   OperatorInterface& operatorInterface)
    : m_context{state, data, journal, operatorInterface},
      m_writer(std::make_unique<JournalWriter>(m_context, m_linkLosses)),
      m_imeis(std::make_unique<ImeiRecorder>(m_context)), m_repeats(std::make_unique<MessageRepeats>()),
      m_unknownObjects(std::make_unique<UnknownObjects>())
{
    connect(&data.m_Objects, &CZV3ObjectsList::ObjectMoved, this, &MessageProcessor::FollowObject);
    connect(&journal, &Journal::AcknowledgedElsewhere, this, &MessageProcessor::PassOnAcknowledgement);
}

MessageProcessor::~MessageProcessor() = default;

/// A deleted object's messages go on waiting, as the reports of a device that has no card.
void MessageProcessor::FollowObject(s_ObjAddr from, s_ObjAddr to)
{
    m_unknownObjects->Forget(from);
    if (to.IsNull()) {
        std::erase(m_context.blackListedUsers, from);
        return;
    }
    std::ranges::replace(m_context.blackListedUsers, from, to);
    m_linkLosses.Renumber(from, to);
    m_repeats->Renumber(from, to);
}

bool MessageProcessor::AcceptsDeviceMessages() const
{
    return m_context.state.IsServer() && PassesGates(s_MessForProcessing(kMessKindDevice));
}

bool MessageProcessor::ProMes_ProcessAlarmRecord(const s_decoded_six_bytes& alarm)
{
    s_MessForProcessing message(kMessKindDevice);
    message.m_Alarm = alarm;
    message.Set(kMessFlagHasAlarm);
    message.Set(kMessFlagIsNewMes, alarm.IsNewMes);
    return ProMes_ProcessIncomingMessage(message);
}

bool MessageProcessor::ProcessPanelPacket(const QByteArray& packet)
{
    s_MessForProcessing message(kMessKindDevice);
    message.m_abyRaw = packet;
    return ProMes_ProcessIncomingMessage(message);
}

bool MessageProcessor::ProcessNetMessage(const s_NetMess& copy)
{
    s_MessForProcessing message = s_MessForProcessing::FromRecord(copy);
    const StationState& state = m_context.state;
    const char kind = message.m_chKind;
    const bool isExpected =
        kind == kMessKindSystem || kind == kMessKindOperator || (kind == kMessKindDevice && !state.IsServer());
    if (!isExpected || !WsNum_IsServerOrClient(message.m_bySourceWs) || message.m_bySourceWs == state.Workstation())
        return true;
    if (!state.m_bDataLoaded)
        return false;

    // A client only asks for a response team; the server makes the call and journals it.
    if (state.IsServer() && kind == kMessKindOperator && message.m_wCode == kOperTeamCalled) {
        if (!PassesGates(message))
            return false;
        GBR_SendObjectCoords(*this, message.m_wValue8, message.m_Addr, copy.operatorNumber, message.m_bySourceWs);
        return true;
    }

    // The client that runs the exchange speaks for the station, so the other clients must hear the siren, too.
    if (state.IsServer() && kind == kMessKindSystem && message.m_wCode == kSysFireMonitoringLost)
        message.m_bySourceWs = 0;

    // The event is that operator's even when this workstation has not loaded the record yet.
    if (copy.operatorNumber != 0 || kind == kMessKindOperator)
        message.m_Operator = s_OperatorRecord{.number = copy.operatorNumber};
    return ProMes_ProcessIncomingMessage(message);
}

bool MessageProcessor::AcceptsSystemEvents() const
{
    const StationState& state = m_context.state;
    return state.m_bDataLoaded && state.m_phase.KeepsJournal() && !MessageHold::IsHeld(state);
}

void MessageProcessor::ProMes_MakeSystemEvent(SystemEventCode code, s_ObjAddr address, bool repeatMark)
{
    s_MessForProcessing message(kMessKindSystem, code, address);
    message.Set(kMessFlagRepeat, repeatMark);
    ProMes_ProcessIncomingMessage(message);
}

void MessageProcessor::ProMes_MakeSystemEventWithText(SystemEventCode code, s_ObjAddr address, const QString& text)
{
    s_MessForProcessing message(kMessKindSystem, code, address);
    message.m_Text = text;
    ProMes_ProcessIncomingMessage(message);
}

qint64 MessageProcessor::ProMes_MakeOperatorEvent(OperatorEventCode code, s_ObjAddr address,
                                                  const OperatorEventDetails& details)
{
    s_MessForProcessing message(kMessKindOperator, code, address);
    message.m_wValue16 = details.value;
    message.m_wValue8 = details.team;
    message.m_byZone = details.zone;
    message.m_Operator = details.by;
    message.m_Text = details.text;
    ProMes_ProcessIncomingMessage(message);
    return message.m_NewId;
}

bool MessageProcessor::HasUnwrittenAlarms() const
{
    return m_writer->Rows().HoldsAlarms();
}

s_MessForProcessing MessageProcessor::MakeAcknowledgement(const CJournalElement& row) const
{
    s_MessForProcessing message(kMessKindAcknowledgement);
    message.m_Operator = m_context.state.m_curOperator;
    message.m_Quit = {.id = row.id, .address = row.address, .time = platform::LocalNow()};
    return message;
}

bool MessageProcessor::CanAcknowledge(const CJournalElement& row) const
{
    const s_MessForProcessing message = MakeAcknowledgement(row);
    return row.QuitReasonIs4() && m_context.state.m_db.IsOpen() && PassesGates(message) && MayAcknowledge(message) &&
           m_context.journal.PassesGroupFilter(row.address);
}

void MessageProcessor::Acknowledge(const CJournalElement& row)
{
    s_MessForProcessing message = MakeAcknowledgement(row);
    ProMes_ProcessIncomingMessage(message);
}

bool MessageProcessor::ProMes_ProcessIncomingMessage(s_MessForProcessing& message)
{
    if (!message.m_Operator && message.m_chKind == kMessKindOperator)
        message.m_Operator = m_context.state.m_curOperator;
    if (message.OperatorNumber() > kLastOperatorNumber)
        message.m_Operator.reset();
    return Submit(message, message.AroseHere() ? Hold::Allowed : Hold::Over);
}

bool MessageProcessor::Submit(s_MessForProcessing& message, Hold hold)
{
    if (!PassesGates(message))
        return false;
    if (m_processing) {
        m_deferred.push_back({message, hold});
        return true;
    }

    Dispatch(message, hold);
    if (m_openPasses == 0)
        message.m_NewId = EndOfWork();
    else if (m_writer->Rows().HasFullBatch())
        m_writer->Rows().Commit();

    while (!m_deferred.empty()) {
        Deferred next = std::move(m_deferred.front());
        m_deferred.pop_front();
        Submit(next.message, next.hold);
    }
    return true;
}

/// Returns the id of the last row.
qint64 MessageProcessor::EndOfWork()
{
    const qint64 lastId = m_writer->Rows().Commit();
    m_imeis->Commit();
    if (std::exchange(m_lampsChanged, false))
        emit LampsChanged();
    return lastId;
}

bool MessageProcessor::PassesGates(const s_MessForProcessing& message) const
{
    const StationState& state = m_context.state;
    if (state.m_msgKindHold.GetByLetter(message.m_chKind))
        return false;
    if (message.m_chKind != kMessKindDevice)
        return state.m_phase.KeepsJournal();
    // Devices report to the server, and clients hear of it from there.
    return state.m_bDataLoaded && state.m_phase.TakesMessages() && message.AroseHere() == state.IsServer();
}

void MessageProcessor::Dispatch(s_MessForProcessing& message, Hold hold)
{
    const QScopedValueRollback processing(m_processing, true);
    switch (message.m_chKind) {
    case kMessKindDevice:
        ProcessDeviceMessage(message, hold);
        break;
    case kMessKindSystem:
    case kMessKindOperator:
        ProcessEvent(message);
        break;
    case kMessKindAcknowledgement:
        ProcessAcknowledgement(message);
        break;
    default:
        break;
    }
    if (!m_context.state.IsServer())
        m_context.data.m_NewerThanServerLamps.insert(message.m_Addr);
}

void MessageProcessor::ProcessEvent(s_MessForProcessing& message)
{
    if (!m_context.state.m_bDataLoaded)
        return;
    if (message.m_wCode == kOperArmed || message.m_wCode == kOperDisarmed)
        ProcessHeldBack(m_repeats->TakeLastWordsOf(message.m_Addr));
    if (IsJournaledEvent(message) && !message.Has(kMessFlagFilteredOut)) {
        if (message.m_chKind == kMessKindSystem)
            m_writer->WriteSystemEvent(message);
        else if (!m_writer->WriteOperatorEvent(message))
            return;
        m_lampsChanged = true;
    }
    ProMes_CopyToWorkstations(m_context, message);
}

void MessageProcessor::ProcessAcknowledgement(s_MessForProcessing& message)
{
    if (MayAcknowledge(message) && m_writer->WriteAcknowledgement(message))
        ForwardToMessageService(m_context, message);
}

/// To the outsiders, who have heard of device messages only.
void MessageProcessor::PassOnAcknowledgement(const CJournalElement& row)
{
    if (row.kind != kMessKindDevice)
        return;
    s_MessForProcessing message(kMessKindAcknowledgement);
    message.m_Quit = {row.id, row.address, row.quitTime, row.quitReason, row.operatorNumber};
    SendToPrivateCabinet(m_context, *message.m_Quit);
    ForwardToMessageService(m_context, message);
}

bool MessageProcessor::MayAcknowledge(const s_MessForProcessing& message) const
{
    const quint16 number = message.OperatorNumber();
    if (!message.m_Quit || number < 1 || number > kLastOperatorNumber ||
        !CheckOperator(Action::Acknowledge, *message.m_Operator))
        return false;

    const StationState& state = m_context.state;
    if (!state.IsServer())
        return bool(CheckWorkstation(Action::Acknowledge, state.m_settings.m_OwnWsRecord.rights));
    const s_WorkstationRecord* client = state.m_workstations.Find(message.m_bySourceWs);
    return message.AroseHere() || (client && CheckWorkstation(Action::Acknowledge, client->rights));
}

void MessageProcessor::ProcessDeviceMessage(s_MessForProcessing& message, Hold hold)
{
    if (message.Has(kMessFlagHasAlarm) && hold == Hold::Allowed && m_context.outputs.receiverLink)
        m_context.outputs.receiverLink->NoteAlarmRecord();

    std::optional<DecodedMessage> decoded = DecodeDeviceMessage(message);
    if (!decoded)
        return;
    if (m_context.state.IsServer())
        message.ClearProcessingBits();
    const QScopedValueRollback attached(message.m_pDevState, &*decoded);
    if (decoded->decoded)
        ProcessDecoded(message, hold);
    else if (decoded->code == kMessUndecoded)
        NoteArrival(message, message.Arrival());
}

void MessageProcessor::ProcessDecoded(s_MessForProcessing& message, Hold hold)
{
    const DecodedMessage& decoded = *message.m_pDevState;
    const StationState& state = m_context.state;
    const QDateTime arrival = message.Arrival();
    if (!MatchToObject(message, arrival))
        return;

    // A loss whose wait ended since the last tick must not be journaled after its return.
    if (IsLinkBack(decoded))
        ProcessHeldBack(m_linkLosses.TakeDueOf(decoded.address));

    // Clients hear of a lost link when its wait is over, or they would sound for one that never gets a row.
    const bool isLinkLoss = hold == Hold::Allowed && IsLinkLoss(decoded);
    // The server decides for all: a client that judged by its own window would sound for a message without a row.
    if (hold == Hold::Allowed && !message.Has(kMessFlagNoJournal))
        ProcessHeldBack(m_repeats->Check(message, state.m_settings, m_context.data));
    if (!isLinkLoss)
        ProMes_CopyToWorkstations(m_context, message);
    MarkIgnored(message);
    if (!isLinkLoss && (state.m_settings.m_bShowGPSInLoaderLog || !IsTelemetry(decoded)))
        NoteArrival(message, arrival);

    if (LacksCard(message))
        m_unknownObjects->Note(decoded);
    if (IsToBeJournaled(message)) {
        if (state.IsServer())
            m_imeis->Record(decoded.address, decoded.imei);
        // The answer goes to the device that the object has in use.
        if (decoded.code == kMessArmingRequest)
            m_imeis->Commit();
        m_writer->WriteDeviceMessage(message, arrival, hold);
        m_lampsChanged = true;
    }
    ForwardToMessageService(m_context, message);
}

void MessageProcessor::ProcessHeldBack(std::vector<s_MessForProcessing> messages)
{
    for (s_MessForProcessing& message : messages)
        ProcessDeviceMessage(message, Hold::Over);
}

/// False when the message has been shown in the Loader and goes no further.
bool MessageProcessor::MatchToObject(s_MessForProcessing& message, const QDateTime& arrival)
{
    DecodedMessage& decoded = *message.m_pDevState;
    const bool isPanelPacket = !message.Has(kMessFlagHasAlarm);
    if (isPanelPacket)
        ApplyRegionNumberShift(m_context.data, decoded);
    // A message that has waited knows its object, which may have been renumbered meanwhile.
    if (message.m_Addr.IsValid())
        decoded.address = message.m_Addr;
    message.m_Addr = decoded.address;
    message.m_wCode = decoded.code;

    if (!isPanelPacket) {
        CZorvanNView_ProMes_Get_e_bIs_s_decoded_six_bytes(m_context.data.m_Objects, decoded);
    } else if (!CZorvanNView_ProMes_pMesConsDecode(m_context, message)) {
        NoteArrival(message, arrival);
        return false;
    }
    if (m_context.state.IsServer())
        message.m_byValue10 = FilterKindOf(m_context.data.m_Objects, decoded);
    return true;
}

void MessageProcessor::MarkIgnored(s_MessForProcessing& message) const
{
    const DecodedMessage& decoded = *message.m_pDevState;
    const s_ProgramSettings& settings = m_context.state.m_settings;
    const s_ObjTimers* timers = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(decoded.address);
    if (settings.m_bOnceObjectQuiting && timers && timers->AreAlarmsIgnored() &&
        DeviceCodeOf(decoded.code).Has(kIgnorable))
        message.Set(kMessFlagQuitOnce);
}

/// Any message, even a repeat, shows that its object and the way from it are alive.
void MessageProcessor::NoteArrival(s_MessForProcessing& message, const QDateTime& arrival)
{
    const DecodedMessage& decoded = *message.m_pDevState;
    CZV3ObjectsList& objects = m_context.data.m_Objects;
    const s_ObjTimers* timers = objects.m_a_ObjTimers_GetRawPtr(decoded.address);
    message.m_bProtectionWasDue = timers && timers->protection.IsDue();
    CZorvanNView_ResetSomeTimersByNewMessage_N(objects, m_context.state.Workstation(), decoded.address, decoded.code);
    if (m_context.outputs.panelPort)
        m_context.outputs.panelPort->NoteActivity();

    static const QMetaMethod loaderSignal = QMetaMethod::fromSignal(&MessageProcessor::LoaderRow);
    if (!isSignalConnected(loaderSignal))
        return;
    if (const auto row = FormatLoaderRow(m_context.data, decoded, arrival, message.Has(kMessFlagRepeat)))
        emit LoaderRow(*row);
}

/// Only what has come through the receiver counts: the control panel also hears other stations' objects on the air.
bool MessageProcessor::LacksCard(const s_MessForProcessing& message) const
{
    const StationState& state = m_context.state;
    return state.IsServer() && state.m_phase.KeepsJournal() && message.Has(kMessFlagHasAlarm) &&
           !m_context.data.m_Objects.m_a_ConditionsNP_contains(message.m_pDevState->address);
}

bool MessageProcessor::IsToBeJournaled(const s_MessForProcessing& message) const
{
    const DecodedMessage& decoded = *message.m_pDevState;
    const StationState& state = m_context.state;
    if (!state.m_phase.KeepsJournal() || decoded.linkOnly || decoded.auxiliary || message.Has(kMessFlagNoJournal) ||
        message.Has(kMessFlagRepeat) || message.Has(kMessFlagFilteredOut))
        return false;
    const CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(decoded.address);
    return object ? !object->bObjectIsIgnored : state.m_settings.m_bSEND_UNREGISTRED_OBJ_TO_BASE;
}

quint16 MessageProcessor::ApplyObjectEditThroughSluice(const s_ObjEditRequest& request,
                                                       const std::function<quint16()>& save)
{
    StationState& state = m_context.state;
    const quint16 code = [&] {
        const MessageHold hold(state);
        return save();
    }();
    emit LampsChanged();
    if (code == 0)
        return code;

    const OperatorEventDetails details{.by = state.m_configuratorOperator};
    if (code == kOperObjectChanged && request.m_OldAddr != request.m_Addr)
        ProMes_MakeOperatorEvent(kOperObjectRenumbered, request.m_OldAddr, details);
    ProMes_MakeOperatorEvent(static_cast<OperatorEventCode>(code), request.m_Addr, details);
    return code;
}

void MessageProcessor::LogProgramStopEvents()
{
    const StationState& state = m_context.state;
    if (!state.IsJournalOpen())
        return;

    // Processing is held by now, so all of these go past its gates.
    for (s_MessForProcessing& lastWord : m_repeats->TakeAllLastWords())
        Dispatch(lastWord, Hold::Over);
    for (s_MessForProcessing& loss : m_linkLosses.TakeAll())
        Dispatch(loss, Hold::Over);

    s_MessForProcessing shiftEnd(kMessKindOperator, kOperShiftHandedOver);
    if (state.m_curOperator.number <= kLastOperatorNumber)
        shiftEnd.m_Operator = state.m_curOperator;
    s_MessForProcessing stop(kMessKindSystem, kSysWorkstationStopped);
    if (state.IsServer()) {
        m_writer->WriteOperatorEvent(shiftEnd);
        m_writer->WriteSystemEvent(stop);
        m_writer->Rows().Retry();
        m_imeis->Commit();
    } else if (WorkstationCopies* network = m_context.outputs.workstations) {
        network->SendToServer(shiftEnd.ToNetMessage(state.Workstation()));
        network->SendToServer(stop.ToNetMessage(state.Workstation()));
        network->WaitUntilSent(kStopEventsWait);
    }
}

void MessageProcessor::Tick()
{
    m_writer->Rows().Retry();
    m_unknownObjects->TellOperators(m_context);

    const IntakePass pass(*this);
    if (AcceptsDeviceMessages()) {
        for (s_MessForProcessing& loss : m_linkLosses.TakeDue())
            Submit(loss, Hold::Over);
        for (s_MessForProcessing& lastWord : m_repeats->TakeLastWords())
            Submit(lastWord, Hold::Over);
    }
    if (!m_context.state.IsServer()) {
        m_context.blackListedUsers.clear();
    } else if (AcceptsSystemEvents()) {
        for (const s_ObjAddr address : std::exchange(m_context.blackListedUsers, {}))
            ProMes_MakeSystemEvent(kSysBlackListedUser, address);
    }
}
