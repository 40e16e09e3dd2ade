#include "receiver/transport/packet_queue.h"

void s_packet_queue::Push(const QByteArray& packet, bool isSignOfLife)
{
    if (packet.isEmpty())
        return;
    {
        const std::lock_guard lock(m_mutex);
        m_packets[++m_lastNumber] = packet;
        m_bytes += static_cast<std::size_t>(packet.size());
        if (isSignOfLife)
            m_signsOfLife.push_back(m_lastNumber);
        while (m_bytes > m_maximumBytes) {
            m_dropped += m_signsOfLife.empty();
            Take(m_signsOfLife.empty() ? m_packets.begin()->first : m_signsOfLife.front());
        }
    }
    NotifyPush();
}

std::optional<QByteArray> s_packet_queue::TakeOldest()
{
    const std::lock_guard lock(m_mutex);
    if (m_packets.empty())
        return std::nullopt;
    return Take(m_packets.begin()->first);
}

std::size_t s_packet_queue::Clear()
{
    const std::lock_guard lock(m_mutex);
    m_bytes = 0;
    m_signsOfLife.clear();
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

QByteArray s_packet_queue::Take(quint64 number)
{
    QByteArray packet = m_packets.extract(number).mapped();
    m_bytes -= static_cast<std::size_t>(packet.size());
    if (!m_signsOfLife.empty() && m_signsOfLife.front() == number)
        m_signsOfLife.pop_front();
    return packet;
}
