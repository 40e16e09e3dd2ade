#pragma once

#include "common/threads/locked_queue.h"

#include <QByteArray>

#include <map>

/// Packets on their way from one thread to another, bounded by their total size. An overflow pushes out whole
/// packets, first signs of life and then the oldest. So what is taken always begins at a packet's first byte.
class s_packet_queue : public PushNotifier {
public:
    explicit s_packet_queue(std::size_t maximumBytes) : m_maximumBytes(maximumBytes) {}

    void Push(const QByteArray& packet, bool isSignOfLife = false);
    std::optional<QByteArray> TakeOldest();
    /// Returns how many packets it held.
    std::size_t Clear();

    std::size_t Size() const;
    bool IsEmpty() const { return Size() == 0; }
    /// How many packets besides signs of life were pushed out since the last call.
    std::size_t TakeDroppedCount();

private:
    QByteArray Take(quint64 number);

    const std::size_t m_maximumBytes;
    mutable std::mutex m_mutex;
    quint64 m_lastNumber = 0;
    std::map<quint64, QByteArray> m_packets;
    std::deque<quint64> m_signsOfLife; ///< Their numbers among the packets.
    std::size_t m_bytes = 0;
    std::size_t m_dropped = 0;
};
