#include "receiver/links/device_delivery.h"

#include "receiver/transport/shared_state.h"

std::optional<s_session_info> FindWorkingSocket(const s_device_sessions& sessions, const s_MessSourceId& device)
{
    const auto session = sessions.FindSessionByIdent(device);
    return session ? SessionInfo_FromSession(*session) : std::nullopt;
}

void QueueForDevice(s_shared_state& shared, const s_MessSourceId& device, const s_session_info& socket,
                    const QByteArray& packet)
{
    if (!packet.isEmpty() && socket.protocol == e_transport::Tcp)
        shared.PushToTcpServerQueue({device, static_cast<int>(socket.m_thread_ident_number), packet, socket.protocol});
}
