#include "common/bytes/byte_queue.h"

std::size_t s_bounded_bytes::Append(const QByteArray& bytes)
{
    m_bytes += bytes;
    const std::size_t excess = Size() - std::min(Size(), m_maximum);
    Drop(excess);
    return excess;
}

QByteArray s_bounded_bytes::Peek(std::size_t count) const
{
    return m_bytes.mid(m_start, int(std::min(count, Size())));
}

QByteArray s_bounded_bytes::Take(std::size_t count)
{
    QByteArray bytes = Peek(count);
    Drop(count);
    return bytes;
}

void s_bounded_bytes::Drop(std::size_t count)
{
    m_start += int(std::min(count, Size()));
    if (IsEmpty()) {
        // It may be a socket's read buffer of 8 KB, and there are thousands of connections.
        m_bytes.clear();
        m_start = 0;
        return;
    }
    // Moving the rest only once half is dead keeps draining a large buffer in small pieces linear.
    if (m_start > m_bytes.size() / 2)
        m_bytes.remove(0, std::exchange(m_start, 0));
}

void s_lockedbytequeue::Push(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return;
    {
        const std::lock_guard lock(m_mutex);
        m_dropped += m_bytes.Append(bytes);
    }
    NotifyPush();
}

QByteArray s_lockedbytequeue::Peek(std::size_t count) const
{
    const std::lock_guard lock(m_mutex);
    return m_bytes.Peek(count);
}

QByteArray s_lockedbytequeue::Take(std::size_t count)
{
    const std::lock_guard lock(m_mutex);
    return m_bytes.Take(count);
}

void s_lockedbytequeue::Drop(std::size_t count)
{
    const std::lock_guard lock(m_mutex);
    m_bytes.Drop(count);
}

std::size_t s_lockedbytequeue::Size() const
{
    const std::lock_guard lock(m_mutex);
    return m_bytes.Size();
}

std::size_t s_lockedbytequeue::TakeDroppedCount()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_dropped, 0);
}
