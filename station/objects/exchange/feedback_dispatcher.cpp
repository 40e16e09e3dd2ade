#include "station/objects/exchange/feedback_dispatcher.h"

#include "common/bytes/aes.h"
#include "common/command_frame.h"
#include "common/link_envelope.h"
#include "station/core/settings/program_settings.h"
#include "station/objects/objects_list.h"

namespace {

/// Where the command record lies in the driver's packet.
constexpr int kCommandRecordOffset = 5;

} // namespace

FeedbackDispatcher::FeedbackDispatcher(const CZV3ObjectsList& objects, const s_ProgramSettings& settings,
                                       FeedbackTransport& transport)
    : m_objects(objects), m_settings(settings), m_transport(transport)
{
}

bool FeedbackDispatcher::CZorvanNView_SendPKPfeedback(const FeedbackCommand& command)
{
    const CObjectCondition* object = command.setClock ? nullptr : m_objects.m_a_ConditionsNP_GetRawPtr(command.address);
    if (!command.setClock && (!object || object->bObjectIsIgnored))
        return false;
    if (WsNum_IsClient(m_settings.GetWorkStation()))
        return m_transport.ForwardToServer(command);

    bool panelPortTookIt = false;
    const auto toPanelPort = [&](const QByteArray& packet) {
        return panelPortTookIt = m_transport.SendToPanelPort(packet);
    };
    FbckCmd_BuildAndSend(toPanelPort, object, m_settings, command);
    const bool receiverTookIt =
        object && object->m_FeedBackProps.throughDriver && SendThroughReceiver(*object, command);
    return panelPortTookIt || receiverTookIt;
}

bool FeedbackDispatcher::SendThroughReceiver(const CObjectCondition& object, const FeedbackCommand& command)
{
    if (m_settings.IsLocked(m_settings.m_deviceKey) || m_settings.IsLocked(m_settings.m_linkKey))
        return false;
    const auto packet = FbckCmd_BuildDriverPacket(object, m_settings, command);
    if (!packet)
        return false;
    const AddressedCommand addressed{.record = packet->mid(kCommandRecordOffset, kCommandRecordSize),
                                     .district = object.m_District,
                                     .objectNumber = command.address.NOMER,
                                     .group = object.m_GroupId,
                                     .adminCode = object.m_AdminCode};
    // No relay target, even for an object with an IP address: the receiver passes on only the direct form.
    const auto frame = m_packets.Make(addressed, CipherKeyFromText(m_settings.m_deviceKey));
    if (!frame)
        return false;

    const s_MessSourceId device{
        .address = {.d = object.m_District, .n = command.address.NOMER, .gr = object.m_GroupId},
        .IMEIorMAC = ObjItemsMap_FindFirstUsed(object.m_CItemsList_IMEI_OF_OBJECT).value_or(s_ObjImeiItem{}).IMEI};
    const s_encode_info_header header{LinkDirection::ToReceiver, LinkPayload::DeviceCommand, object.m_AdminCode,
                                      device};
    const QByteArray envelope = EncodeLinkJson(*frame, header, CipherKeyFromText(m_settings.m_linkKey));
    return !envelope.isEmpty() && m_transport.QueueForReceiver(envelope);
}
