#pragma once

#include "common/device_identity.h"
#include "receiver/settings/common_settings.h"

#include <QDateTime>
#include <QHash>
#include <QHostAddress>

#include <limits>
#include <map>
#include <shared_mutex>
#include <vector>

/// One connection of a device. Members bear the names of their keys in the programming tool's messages.
struct s_session_info {
    quint64 m_sock_uid = 0;
    QHostAddress m_far_host;
    quint16 m_far_port = 0;
    quint64 m_thread_ident_number = std::numeric_limits<quint64>::max(); ///< The TCP server, 1..6, that holds it.
    e_transport protocol = e_transport::None;
    quint8 m_HDR = 0; ///< The protocol byte of its last message.
    quint32 m_adminpass = 0;
    QDateTime m_datetime_utc; ///< Of its last message.

    bool operator==(const s_session_info&) const = default;
};

/// A device with its connections, newest first.
struct s_session_entry {
    s_MessSourceId m_ident;
    std::map<quint64, s_session_info, std::greater<>> m_sockets;
};

/// The working socket: the newest connection, on which commands leave. Every entry from the table has one.
std::optional<s_session_info> SessionInfo_FromSession(const s_session_entry& entry);

/// A device as the programming tool sees it.
struct s_device_session {
    s_MessSourceId m_key;
    s_session_info m_SI;
    quint8 m_programming_way = 0;

    bool operator==(const s_device_session&) const = default;
};

/// The entry's working socket. The tool is told the administrator code of '&' devices only.
s_device_session ToolSessionOf(const s_session_entry& entry);

/// Which device is behind which TCP connection. Any thread may use it; it hands out copies.
class s_device_sessions {
public:
    static constexpr std::size_t kMaxSocketsPerDevice = 10;

    /// Notes that the device has just spoken on this connection, which thereby leaves any other device.
    /// A device without an id or an object number gets no session.
    void UpdateSessionFromMessage(const s_MessSourceId& identity, s_session_info info);
    /// A device goes with its last connection.
    void DeviceSessions_RemoveSocket(quint64 uid);

    std::optional<s_session_entry> FindSessionByIdent(const s_MessSourceId& identity) const;
    std::optional<s_session_entry> FindSessionBySockUid(quint64 uid) const;
    /// In the order of the identities.
    std::vector<s_session_entry> DeviceSessions_Snapshot() const;
    int Count() const;

    /// The device that is exactly `filter`, or else up to `maximum` that agree with every field of it that is not 0.
    std::vector<s_device_session> ListToolSessions(std::size_t maximum, const s_MessSourceId& filter) const;

private:
    void Detach(quint64 uid);

    mutable std::shared_mutex m_lock;
    std::map<s_MessSourceId, s_session_entry> m_by_ident;
    QHash<quint64, s_MessSourceId> m_by_sock_uid;
};
