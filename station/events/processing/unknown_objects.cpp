#include "station/events/processing/unknown_objects.h"

#include "station/core/operator_interface.h"
#include "station/core/records/event_code_dict.h"
#include "station/database/station_state.h"
#include "station/events/actions/table_actions.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/event_context.h"
#include "station/objects/event_codes.h"

namespace {

bool MayBeAlarm(const DecodedMessage& message)
{
    // Many a device whose contract has ended goes on sending its tests.
    if (message.code == kMessContactId)
        return IsNewAlarm(s_CidCode::FromValue(message.contactId));
    // Only its card would tell what a "4+2" code means.
    return DeviceCodeOf(message.code).Has(kNeedsQuit) || message.code == kMessCode4p2;
}

} // namespace

void UnknownObjects::Note(const DecodedMessage& message)
{
    if (!MayBeAlarm(message))
        return;
    m_objects.Note(message.address.IsValid() ? ObjAddrFormat(message.address, false, ObjAddrStyle::Usual())
                                             : QString::number(message.realNumber));
}

void UnknownObjects::Forget(s_ObjAddr address)
{
    m_objects.Forget(ObjAddrFormat(address, false, ObjAddrStyle::Usual()));
}

void UnknownObjects::TellOperators(const EventContext& context)
{
    const quint16 listener = context.state.m_curOperator.number;
    if (std::exchange(m_listener, listener) != listener || m_shift.RestartIfExpired())
        m_objects.Forget();
    const QString objects = m_objects.TakeNew();
    if (objects.isEmpty())
        return;
    const QString text = "Приходят тревоги от объектов, которых нет в базе станции:\n" + objects +
                         "\n\nИх никто не услышит, пока нет карточки с таким номером и разделом.";
    context.operatorInterface.Notify({.text = text, .severity = Severity::Error});
    if (WorkstationCopies* network = context.outputs.workstations)
        network->TellClients(text);
}
