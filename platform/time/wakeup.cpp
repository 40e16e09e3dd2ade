#include "platform/time/wakeup.h"

#include <utility>

namespace platform {

Wakeup::Wakeup()
    : m_jumpListener([this] {
          const std::scoped_lock lock(m_mutex);
          m_changed.notify_all();
      })
{
}

void Wakeup::Wake()
{
    const std::scoped_lock lock(m_mutex);
    m_woken = true;
    m_changed.notify_all();
}

void Wakeup::Wait()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_woken; });
    m_woken = false;
}

bool Wakeup::WaitFor(std::chrono::milliseconds timeout)
{
    const auto deadline = MonotonicNow() + timeout;
    std::unique_lock lock(m_mutex);
    for (auto left = timeout; !m_woken && left > 0ms; left = deadline - MonotonicNow())
        m_changed.wait_for(lock, std::min(left, deadline - MonotonicNow()));
    return std::exchange(m_woken, false);
}

} // namespace platform
