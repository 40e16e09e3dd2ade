#pragma once

#include <algorithm>
#include <cstddef>
#include <deque>
#include <functional>
#include <iterator>
#include <limits>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

/// A count that stands for "everything in the queue".
constexpr std::size_t kWholeQueue = std::numeric_limits<std::size_t>::max();

enum class WhenFull { DropOldest, DropNewest, Refuse };

/// The way a queue tells its consumer that something has arrived.
class PushNotifier {
public:
    /// `wake` runs on the producer's thread after every push, and should only post or signal. It may read the queue but
    /// not push to it. Once this call returns the previous function is no longer running: a consumer passes {} before
    /// it dies.
    void SetOnPush(std::function<void()> wake)
    {
        const std::lock_guard lock(m_wakeMutex);
        m_wake = std::move(wake);
    }

protected:
    void NotifyPush()
    {
        const std::lock_guard lock(m_wakeMutex);
        if (m_wake)
            m_wake();
    }

private:
    std::mutex m_wakeMutex;
    std::function<void()> m_wake;
};

/// A bounded first-in, first-out queue between threads.
template <typename T>
class s_LockedQueue : public PushNotifier {
public:
    explicit s_LockedQueue(std::size_t maximum) : m_maximum(maximum) {}

    /// False only when the item was refused.
    bool Push(T item, WhenFull whenFull = WhenFull::DropOldest) { return Append(&item, 1, whenFull); }

    /// Pushes the items with nothing between them. With `Refuse` they go in all together or not at all, with
    /// `DropNewest` as many as fit. False when any was left out.
    bool PushAll(std::vector<T> items, WhenFull whenFull = WhenFull::DropOldest)
    {
        return items.empty() || Append(items.begin(), items.size(), whenFull);
    }

    std::optional<T> TakeOldest()
    {
        const std::lock_guard lock(m_mutex);
        if (m_items.empty())
            return std::nullopt;
        std::optional<T> item = std::move(m_items.front());
        EraseOldest(1);
        return item;
    }

    /// Removes and returns up to `count` items, oldest first.
    std::vector<T> Take(std::size_t count = kWholeQueue)
    {
        const std::lock_guard lock(m_mutex);
        std::vector<T> items(std::make_move_iterator(m_items.begin()), std::make_move_iterator(EndOfOldest(count)));
        EraseOldest(count);
        return items;
    }

    /// Up to `count` items, oldest first, left in the queue.
    std::vector<T> Copy(std::size_t count = kWholeQueue) const
    {
        const std::lock_guard lock(m_mutex);
        return std::vector<T>(m_items.begin(), EndOfOldest(count));
    }

    /// The oldest item, left in place until the (single) consumer has dealt with it and calls `Pop`.
    std::optional<T> Peek()
    {
        const std::lock_guard lock(m_mutex);
        m_peeked = m_items.empty() ? Peeked::Nothing : Peeked::AtFront;
        return m_items.empty() ? std::nullopt : std::optional<T>(m_items.front());
    }

    /// Removes the oldest item. If an overflow has already pushed the peeked one out, its successor is spared.
    void Pop()
    {
        const std::lock_guard lock(m_mutex);
        if (m_peeked != Peeked::Gone)
            EraseOldest(1);
        m_peeked = Peeked::Nothing;
    }

    void Clear()
    {
        const std::lock_guard lock(m_mutex);
        EraseOldest(kWholeQueue);
    }

    std::size_t Size() const
    {
        const std::lock_guard lock(m_mutex);
        return m_items.size();
    }

    bool IsEmpty() const { return Size() == 0; }

    /// A lower maximum pushes out the oldest items beyond it.
    void SetMaximum(std::size_t maximum)
    {
        const std::lock_guard lock(m_mutex);
        const std::size_t excess = m_items.size() - std::min(m_items.size(), maximum);
        m_maximum = maximum;
        m_dropped += excess;
        EraseOldest(excess);
    }

    /// How many items were pushed out or refused since the last call.
    std::size_t TakeDroppedCount()
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_dropped, 0);
    }

private:
    enum class Peeked { Nothing, AtFront, Gone };

    template <typename Iterator>
    bool Append(Iterator first, std::size_t count, WhenFull whenFull)
    {
        std::size_t leftOut = 0;
        {
            const std::lock_guard lock(m_mutex);
            const std::size_t excess = count - std::min(count, m_maximum - m_items.size());
            m_dropped += whenFull == WhenFull::Refuse && excess > 0 ? count : excess;
            if (whenFull == WhenFull::Refuse && excess > 0)
                return false;
            leftOut = whenFull == WhenFull::DropNewest ? excess : 0;
            std::copy_n(std::make_move_iterator(first), count - leftOut, std::back_inserter(m_items));
            EraseOldest(excess - leftOut);
        }
        NotifyPush();
        return leftOut == 0;
    }

    auto EndOfOldest(std::size_t count) { return m_items.begin() + std::ptrdiff_t(std::min(count, m_items.size())); }
    auto EndOfOldest(std::size_t count) const
    {
        return m_items.begin() + std::ptrdiff_t(std::min(count, m_items.size()));
    }

    void EraseOldest(std::size_t count)
    {
        if (count > 0 && m_peeked == Peeked::AtFront)
            m_peeked = Peeked::Gone;
        for (count = std::min(count, m_items.size()); count > 0; --count)
            m_items.pop_front();
    }

    std::size_t m_maximum;
    mutable std::mutex m_mutex;
    std::deque<T> m_items;
    std::size_t m_dropped = 0;
    Peeked m_peeked = Peeked::Nothing;
};

namespace VyxLib {

/// A bounded queue that keeps what it has: when it is full, the newest item is the one refused.
template <typename T>
class CSTLTypesRING : private s_LockedQueue<T> {
    using Queue = s_LockedQueue<T>;

public:
    explicit CSTLTypesRING(std::size_t capacity) : Queue(capacity) {}

    bool Push(T item) { return Queue::Push(std::move(item), WhenFull::Refuse); }
    /// Stores as many of the items as fit; false when any was refused.
    bool PushAll(std::vector<T> items) { return Queue::PushAll(std::move(items), WhenFull::DropNewest); }

    using Queue::Clear;
    using Queue::IsEmpty;
    using Queue::Peek;
    using Queue::Pop;
    using Queue::SetOnPush;
    using Queue::Size;
    using Queue::Take;
    using Queue::TakeDroppedCount;
    using Queue::TakeOldest;
};

} // namespace VyxLib
