#include "station/network/receiverlink/receiver_presence.h"

#include "station/core/json.h"

namespace {

bool IsStatusObject(const Json::Value& json)
{
    if (!json.isObject())
        return false;
    const Json::Value& devices = json["devicesCount"];
    return devices.isObject() && devices.isMember("count");
}

} // namespace

void ReceiverPresence::HandleStatus(const QByteArray& json)
{
    if (const auto status = ReadJson(json); status && IsStatusObject(*status))
        NoteAlive();
}

void ReceiverPresence::NoteAlive()
{
    const std::lock_guard lock(m_mutex);
    m_aliveTimer.Restart();
    m_linkState.SetPresent();
}

void ReceiverPresence::Supervise()
{
    const std::lock_guard lock(m_mutex);
    if (m_linkState.Get() == s_MutexedTriState::State::Present && m_aliveTimer.IsExpired())
        m_linkState.SetLost();
}
