#include "receiver/links/tool/tool_dispatcher.h"

#include "receiver/devices/packets/device_command.h"
#include "receiver/devices/packets/packet28.h"
#include "receiver/devices/session_forms.h"
#include "receiver/links/device_delivery.h"
#include "receiver/transport/shared_state.h"

namespace {

constexpr char kType[] = "_";

s_MessSourceId DeviceNamedIn(const QVariant& sessionMap)
{
    return DeviceSession_FromVariant(sessionMap).m_key;
}

/// Empty unless the text is all pairs of hexadecimal digits: Qt alone would skip the rest and send a device other
/// bytes than were meant.
QByteArray StrictFromHex(const QString& text)
{
    const QByteArray digits = text.toUtf8().toLower();
    const QByteArray bytes = QByteArray::fromHex(digits);
    return bytes.toHex() == digits ? bytes : QByteArray();
}

} // namespace

ToolDispatcher::ToolDispatcher(s_shared_state& shared, const s_device_sessions& sessions)
    : m_shared(shared), m_sessions(sessions)
{
}

std::optional<QVariantMap> ToolDispatcher::FarprogDispatch(SOCK_UID uid, const QVariantMap& message)
{
    const QString type = message[kType].toString();
    if (type == "global_farprog_objectslist_ask")
        return ListDevices(s_MessSourceId::FromVariantMap(message["filter"].toMap()));
    if (type == "global_farprog_setcurrentobject_ask")
        return SelectDevice(uid, DeviceNamedIn(message["target"]));

    if (type == "global_farprog_rawdata_28_fromfendixtodevice" && uid == m_toolUid)
        SendRawData(DeviceNamedIn(message["DeviceKey"]), message["data"].toString());
    else if (type == "global_farprog_MakeOldCallOnce_ask")
        SendCall(DeviceNamedIn(message["target"]));
    return std::nullopt;
}

std::optional<QVariantMap> ToolDispatcher::TakeDeviceData()
{
    if (m_shared.deviceRawData.IsEmpty() || !m_target || !FindWorkingSocket(m_sessions, m_target->m_key))
        return std::nullopt;
    return QVariantMap{{kType, "global_farprog_rawdatafromdevicetofendix"},
                       {"FendixUID", m_toolUid},
                       {"DeviceKey", DeviceSession_ToVariantMap(*m_target)},
                       {"data", QString::fromLatin1(m_shared.deviceRawData.Take(kDataPieceSize).toHex())}};
}

QVariantMap ToolDispatcher::ListDevices(const s_MessSourceId& filter) const
{
    QVariantList devices;
    for (const s_device_session& session : m_sessions.ListToolSessions(kMaxListedDevices, filter))
        devices.append(DeviceSession_ToVariantMap(session));
    return {{kType, "global_farprog_objectslist_answ"}, {"keys_list", devices}};
}

std::optional<QVariantMap> ToolDispatcher::SelectDevice(SOCK_UID uid, const s_MessSourceId& device)
{
    m_toolUid = uid;
    m_target.reset();
    m_shared.programmingTarget.Set(std::nullopt);
    m_shared.deviceRawData.Clear();
    if (device.IsEmpty())
        return std::nullopt;

    if (const auto session = m_sessions.FindSessionByIdent(device)) {
        m_target = ToolSessionOf(*session);
        m_shared.programmingTarget.Set(device);
    }
    return QVariantMap{{kType, "global_farprog_setcurrentobject_answ"},
                       {"target.m_AddInfoAboutDeviceFromIPreceiver",
                        DeviceSession_ToVariantMap(m_target.value_or(s_device_session{.m_key = device}))},
                       {"asked_device_accepted", m_target ? 1 : 0}};
}

void ToolDispatcher::SendRawData(const s_MessSourceId& device, const QString& hex)
{
    const auto socket = SocketIfSelected(device);
    const QByteArray data = StrictFromHex(hex);
    if (!socket || data.isEmpty())
        return;
    QueueForDevice(m_shared, device, *socket,
                   MakeRawData28Packet(socket->m_adminpass, data, m_shared.keys.Get().device));
}

/// Only '&' devices know this command.
void ToolDispatcher::SendCall(const s_MessSourceId& device)
{
    const auto socket = SocketIfSelected(device);
    if (!socket || socket->m_HDR != kProtocol26 || m_target->m_SI.m_HDR != kProtocol26)
        return;
    QueueForDevice(
        m_shared, device, *socket,
        MakeDeviceCommandPacket(socket->m_adminpass, {kCommandCall}, device.address, m_shared.keys.Get().device));
}

std::optional<s_session_info> ToolDispatcher::SocketIfSelected(const s_MessSourceId& device) const
{
    return m_target && m_target->m_key == device ? FindWorkingSocket(m_sessions, device) : std::nullopt;
}
