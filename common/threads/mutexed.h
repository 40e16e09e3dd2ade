#pragma once

#include <QString>

#include <cstdint>
#include <mutex>
#include <utility>

/// One value that several threads share. It is only ever handed out as a copy taken under the lock.
template <typename T>
class s_MutexedValue {
public:
    s_MutexedValue() = default;
    explicit s_MutexedValue(T value) : m_value(std::move(value)) {}
    s_MutexedValue(const s_MutexedValue& other) : m_value(other.Get()) {}

    /// Never holds both locks, so two holders assigned from each other cannot deadlock.
    s_MutexedValue& operator=(const s_MutexedValue& other)
    {
        Set(other.Get());
        return *this;
    }

    T Get() const
    {
        const std::lock_guard lock(m_mutex);
        return m_value;
    }

    void Set(T value) { Exchange(std::move(value)); }

    /// Stores the value and returns the one it replaces: reads and clears a latch in one step.
    T Exchange(T value)
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_value, std::move(value));
    }

    /// Runs `change(T&)` under the lock and returns a copy of its result. It must not block or use this holder.
    template <typename Change>
    auto Update(Change&& change)
    {
        const std::lock_guard lock(m_mutex);
        return std::forward<Change>(change)(m_value);
    }

    /// Runs `look(const T&)` under the lock, for a value too large to copy whole.
    template <typename Look>
    auto Read(Look&& look) const
    {
        const std::lock_guard lock(m_mutex);
        return std::forward<Look>(look)(m_value);
    }

private:
    mutable std::mutex m_mutex;
    T m_value{};
};

using s_MutexedBool = s_MutexedValue<bool>;
using s_MutexedCString = s_MutexedValue<QString>;
