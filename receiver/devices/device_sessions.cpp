#include "receiver/devices/device_sessions.h"

#include "platform/time/clock.h"
#include "receiver/devices/packets/device_packet.h"

#include <mutex>

namespace {

bool Matches(const s_MessSourceId& identity, const s_MessSourceId& filter)
{
    const auto agrees = [](quint64 value, quint64 wanted) { return wanted == 0 || value == wanted; };
    return agrees(identity.IMEIorMAC, filter.IMEIorMAC) && agrees(identity.address.n, filter.address.n) &&
           agrees(identity.address.gr, filter.address.gr) && agrees(identity.address.p, filter.address.p) &&
           agrees(identity.address.d, filter.address.d);
}

} // namespace

std::optional<s_session_info> SessionInfo_FromSession(const s_session_entry& entry)
{
    if (entry.m_sockets.empty())
        return std::nullopt;
    return entry.m_sockets.begin()->second;
}

s_device_session ToolSessionOf(const s_session_entry& entry)
{
    s_device_session session{entry.m_ident, SessionInfo_FromSession(entry).value_or(s_session_info{})};
    if (session.m_SI.m_HDR != kProtocol26)
        session.m_SI.m_adminpass = 0;
    return session;
}

void s_device_sessions::UpdateSessionFromMessage(const s_MessSourceId& identity, s_session_info info)
{
    const quint64 uid = info.m_sock_uid;
    if (uid == 0 || identity.IMEIorMAC == 0 || identity.address.n == 0)
        return;
    info.m_datetime_utc = platform::UtcNow();

    const std::unique_lock lock(m_lock);
    if (m_by_sock_uid.value(uid, identity) != identity)
        Detach(uid);
    m_by_sock_uid[uid] = identity;
    auto& entry = m_by_ident[identity];
    entry.m_ident = identity;
    entry.m_sockets[uid] = std::move(info);
    if (entry.m_sockets.size() > kMaxSocketsPerDevice)
        Detach(entry.m_sockets.rbegin()->first);
}

void s_device_sessions::DeviceSessions_RemoveSocket(quint64 uid)
{
    const std::unique_lock lock(m_lock);
    if (m_by_sock_uid.contains(uid))
        Detach(uid);
}

void s_device_sessions::Detach(quint64 uid)
{
    const auto entry = m_by_ident.find(m_by_sock_uid.take(uid));
    entry->second.m_sockets.erase(uid);
    if (entry->second.m_sockets.empty())
        m_by_ident.erase(entry);
}

std::optional<s_session_entry> s_device_sessions::FindSessionByIdent(const s_MessSourceId& identity) const
{
    const std::shared_lock lock(m_lock);
    const auto found = m_by_ident.find(identity);
    if (found == m_by_ident.end())
        return std::nullopt;
    return found->second;
}

std::optional<s_session_entry> s_device_sessions::FindSessionBySockUid(quint64 uid) const
{
    const std::shared_lock lock(m_lock);
    const auto owner = m_by_sock_uid.find(uid);
    if (owner == m_by_sock_uid.end())
        return std::nullopt;
    return m_by_ident.at(*owner);
}

std::vector<s_session_entry> s_device_sessions::DeviceSessions_Snapshot() const
{
    const std::shared_lock lock(m_lock);
    std::vector<s_session_entry> entries;
    entries.reserve(m_by_ident.size());
    for (const auto& [identity, entry] : m_by_ident)
        entries.push_back(entry);
    return entries;
}

int s_device_sessions::Count() const
{
    const std::shared_lock lock(m_lock);
    return static_cast<int>(m_by_ident.size());
}

std::vector<s_device_session> s_device_sessions::ListToolSessions(std::size_t maximum,
                                                                  const s_MessSourceId& filter) const
{
    const std::shared_lock lock(m_lock);
    if (const auto exact = m_by_ident.find(filter); exact != m_by_ident.end())
        return {ToolSessionOf(exact->second)};
    std::vector<s_device_session> sessions;
    for (const auto& [identity, entry] : m_by_ident) {
        if (sessions.size() < maximum && Matches(identity, filter))
            sessions.push_back(ToolSessionOf(entry));
    }
    return sessions;
}
