#pragma once

#include "common/threads/locked_queue.h"

#include <QByteArray>

/// Packets on their way from one thread to another, bounded by their total size. An overflow pushes out whole
/// packets, oldest first, so what is taken always begins at a packet's first byte.
class s_packet_queue : public PushNotifier {
public:
    explicit s_packet_queue(std::size_t maximumBytes) : m_maximumBytes(maximumBytes) {}

    void Push(const QByteArray& packet);
    std::optional<QByteArray> TakeOldest();
    /// Returns how many packets it held.
    std::size_t Clear();

    std::size_t Size() const;
    bool IsEmpty() const { return Size() == 0; }
    /// How many packets were pushed out since the last call.
    std::size_t TakeDroppedCount();

private:
    QByteArray PopFront();

    const std::size_t m_maximumBytes;
    mutable std::mutex m_mutex;
    std::deque<QByteArray> m_packets;
    std::size_t m_bytes = 0;
    std::size_t m_dropped = 0;
};
