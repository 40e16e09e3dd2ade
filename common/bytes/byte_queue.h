#pragma once

#include "common/threads/locked_queue.h"

#include <QByteArray>

#include <string_view>

/// A byte stream that keeps only its newest `maximum` bytes. For one thread.
class s_bounded_bytes {
public:
    explicit s_bounded_bytes(std::size_t maximum) : m_maximum(maximum) {}

    /// Returns how many of the oldest bytes had to go.
    std::size_t Append(const QByteArray& bytes);
    QByteArray Peek(std::size_t count = kWholeQueue) const;
    /// Good until the next change.
    std::string_view View() const { return {m_bytes.constData() + m_start, Size()}; }
    QByteArray Take(std::size_t count = kWholeQueue);
    void Drop(std::size_t count);
    std::size_t Size() const { return std::size_t(m_bytes.size() - m_start); }
    bool IsEmpty() const { return Size() == 0; }

private:
    std::size_t m_maximum;
    QByteArray m_bytes;
    int m_start = 0; ///< Bytes before it are already dropped; they are erased in bulk.
};

/// A byte stream between threads that keeps only its newest `maximum` bytes.
class s_lockedbytequeue : public PushNotifier {
public:
    explicit s_lockedbytequeue(std::size_t maximum) : m_bytes(maximum) {}

    void Push(const QByteArray& bytes);
    QByteArray Peek(std::size_t count = kWholeQueue) const;
    QByteArray Take(std::size_t count = kWholeQueue);
    void Drop(std::size_t count);
    void Clear() { Drop(kWholeQueue); }
    std::size_t Size() const;
    bool IsEmpty() const { return Size() == 0; }

    /// How many bytes were pushed out since the last call.
    std::size_t TakeDroppedCount();

private:
    mutable std::mutex m_mutex;
    s_bounded_bytes m_bytes;
    std::size_t m_dropped = 0;
};
