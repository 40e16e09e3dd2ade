#include "station/events/processing/forwarding.h"

#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/events/journal/journal.h"
#include "station/events/processing_record.h"
#include "station/objects/reference_data.h"

namespace {

bool PassesClientFilter(const s_MessFilter& filter, const s_MessForProcessing& message)
{
    if (message.m_chKind != kMessKindDevice)
        return MessFilter_IsOffOrFlag1(filter);
    return MessFilter_TestClass(filter, message.m_wCode, message.m_byValue10, message.m_pDevState->contactId, true);
}

void CopyToClients(const EventContext& context, const s_MessForProcessing& message)
{
    WorkstationCopies& network = *context.outputs.workstations;
    for (const quint8 number : network.AuthorisedClients()) {
        const s_WorkstationRecord* client = context.state.m_workstations.Find(number);
        if (!client || (client->withoutNewMessages && message.m_chKind == kMessKindDevice))
            continue;
        s_MessForProcessing copy = message;
        copy.Set(kMessFlagFilteredOut, !PassesClientFilter(client->filter, message));
        network.SendToClient(number, copy.ToNetMessage(kServerWorkstation));
    }
}

bool IsWantedByService(const EventContext& context, s_ObjAddr address, bool isRepeat)
{
    const quint32 options = context.outputs.messageService->Options();
    const auto asks = [options](MessageService::Option option) { return (options & option) != 0; };
    if (address.IsNull() || (isRepeat && !asks(MessageService::kWithRepeats)))
        return false;
    if (!context.data.m_Objects.m_a_ConditionsNP_contains(address))
        return !asks(MessageService::kRegisteredOnly) && !asks(MessageService::kOwnGroupsOnly);
    return !asks(MessageService::kOwnGroupsOnly) || context.journal.PassesGroupFilter(address);
}

} // namespace

void ProMes_CopyToWorkstations(const EventContext& context, const s_MessForProcessing& message)
{
    if (!context.outputs.workstations || !message.AroseHere() || message.m_abyRaw.size() > s_MessBody::kMaxRawSize)
        return;
    if (context.state.IsServer())
        CopyToClients(context, message);
    else
        context.outputs.workstations->SendToServer(message.ToNetMessage(context.state.Workstation()));
}

void ForwardToMessageService(const EventContext& context, const s_MessForProcessing& message)
{
    MessageService* service = context.outputs.messageService;
    const s_ObjAddr address = message.m_Quit ? message.m_Quit->address : message.m_Addr;
    if (!service || message.Has(kMessFlagNoJournal) ||
        !IsWantedByService(context, address, message.Has(kMessFlagRepeat)))
        return;

    const quint32 mode = service->ForwardingMode();
    if (mode == MessageService::kObjectStates && message.m_pDevState)
        service->SendObjectState(*message.m_pDevState);
    else if (mode == MessageService::kAlarms && message.m_Quit)
        service->SendAlarm(address, MessageService::kAcknowledgedCode);
    else if (mode == MessageService::kAlarms && message.m_bNeedsQuit)
        service->SendAlarm(address, message.m_wCode);
}
