#include "station/events/processing/unknown_objects.h"

#include "station/core/operator_interface.h"
#include "station/core/records/event_code_dict.h"
#include "station/events/actions/table_actions.h"
#include "station/events/decoder/decoded_message.h"
#include "station/objects/event_codes.h"

namespace {

constexpr int kMostKnown = 10000;
constexpr int kMostNamed = 10;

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
    if (!MayBeAlarm(message) || m_known.size() >= kMostKnown)
        return;
    const QString name = message.address.IsValid() ? ObjAddrFormat(message.address, false, ObjAddrStyle::Usual())
                                                   : QString::number(message.realNumber);
    if (m_known.contains(name))
        return;
    m_known.insert(name);
    m_waiting << name;
}

void UnknownObjects::TellOperator(OperatorInterface& ui)
{
    if (m_waiting.isEmpty() || !m_notices.RestartIfExpired())
        return;
    QString names = m_waiting.mid(0, kMostNamed).join(", ");
    if (const int others = m_waiting.size() - kMostNamed; others > 0)
        names += QString(" и ещё %1").arg(others);
    m_waiting.clear();
    if (m_known.size() >= kMostKnown)
        m_known.clear();
    ui.Notify({.text = "Приходят тревоги от объектов, которых нет в базе станции:\n" + names +
                       "\n\nИх никто не услышит, пока нет карточки с таким номером и разделом.",
               .severity = Severity::Error});
}
