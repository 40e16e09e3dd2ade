#include "receiver/transport/shared_state.h"

#include "platform/storage/installation.h"
#include "receiver/settings/settings.h"

void s_shared_state::Publish(const s_settings& settings)
{
    keys.Set(settings.keys);
    // The rules go first, so that a port never names a new rule that is not there yet.
    securityRules.Set(settings.security);
    commonSettings.Set(settings.common);
    m_incomingLimit = settings.common.in_tcp_udp_messages_max_count;
}

bool s_shared_state::StoreReceived(std::vector<s_received_message_item> messages)
{
    // One lock over numbering and storing keeps the list in order and the numbers without gaps.
    const std::lock_guard lock(m_numberingMutex);
    quint64 number = m_lastMessageNumber;
    for (auto& message : messages)
        message.m_messageNumber = ++number;

    // A lowered limit must not push out what has been acknowledged. And an empty list takes any packet, or the device
    // would send one that is longer than the limit for ever.
    const std::size_t waiting = incoming.Size();
    incoming.SetMaximum(std::max<std::size_t>(m_incomingLimit, waiting > 0 ? waiting : messages.size()));
    if (!incoming.PushAll(std::move(messages), WhenFull::Refuse))
        return false;
    m_lastMessageNumber = number;
    return true;
}

bool s_shared_state::PushToTcpServerQueue(s_raw_data_item item)
{
    const int serverNumber = item.m_serverNumber;
    return serverNumber >= 1 && serverNumber <= kTcpServerCount && TcpServerQueue(serverNumber).Push(std::move(item));
}

s_LockedQueue<s_raw_data_item>& s_shared_state::TcpServerQueue(int serverNumber)
{
    return m_outQueues.at(static_cast<std::size_t>(serverNumber - 1));
}

QString s_shared_state::ReceiverInstanceId()
{
    return QUuid::fromRfc4122(platform::InstallationIdentity()).toString(QUuid::WithoutBraces);
}
