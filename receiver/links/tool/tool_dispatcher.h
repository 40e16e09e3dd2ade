#pragma once

#include "receiver/devices/device_sessions.h"
#include "receiver/transport/sockets/receive_streams.h"

class s_shared_state;

/// What the programming tool's messages mean. The connection that last asked to select a device is "the tool":
/// raw data passes between it and that device only. For the server's own thread.
class ToolDispatcher {
public:
    static constexpr std::size_t kMaxListedDevices = 10;
    static constexpr std::size_t kDataPieceSize = 2048;

    ToolDispatcher(s_shared_state& shared, const s_device_sessions& sessions);

    /// Acts on a message from connection `uid`. Returns the answer, if it has one.
    std::optional<QVariantMap> FarprogDispatch(SOCK_UID uid, const QVariantMap& message);

    /// 0 until the first selection.
    SOCK_UID ToolUid() const { return m_toolUid; }
    /// The message with the next piece of the selected device's raw data. The data waits while the device is away.
    std::optional<QVariantMap> TakeDeviceData();

private:
    QVariantMap ListDevices(const s_MessSourceId& filter) const;
    std::optional<QVariantMap> SelectDevice(SOCK_UID uid, const s_MessSourceId& device);
    void SendRawData(const s_MessSourceId& device, const QString& hex);
    void SendCall(const s_MessSourceId& device);
    /// The working socket of `device`, if that is the selected one.
    std::optional<s_session_info> SocketIfSelected(const s_MessSourceId& device) const;

    s_shared_state& m_shared;
    const s_device_sessions& m_sessions;
    SOCK_UID m_toolUid = 0;
    std::optional<s_device_session> m_target; ///< As it was at the moment of selection.
};
