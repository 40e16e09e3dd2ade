#include "receiver/transport/packet_queue.h"

void s_packet_queue::Push(const QByteArray& packet)
{
    if (packet.isEmpty())
        return;
    {
        const std::lock_guard lock(m_mutex);
        m_packets.push_back(packet);
        m_bytes += static_cast<std::size_t>(packet.size());
        for (; m_bytes > m_maximumBytes; ++m_dropped)
            PopFront();
    }
    NotifyPush();
}

std::optional<QByteArray> s_packet_queue::TakeOldest()
{
    const std::lock_guard lock(m_mutex);
    if (m_packets.empty())
        return std::nullopt;
    return PopFront();
}

std::size_t s_packet_queue::Clear()
{
    const std::lock_guard lock(m_mutex);
    m_bytes = 0;
    return std::exchange(m_packets, {}).size();
}

std::size_t s_packet_queue::Size() const
{
    const std::lock_guard lock(m_mutex);
    return m_packets.size();
}

std::size_t s_packet_queue::TakeDroppedCount()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_dropped, 0);
}

QByteArray s_packet_queue::PopFront()
{
    QByteArray packet = std::move(m_packets.front());
    m_packets.pop_front();
    m_bytes -= static_cast<std::size_t>(packet.size());
    return packet;
}
