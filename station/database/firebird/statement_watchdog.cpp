#include "station/database/firebird/statement_watchdog.h"

#include "station/database/firebird/status_vector.h"

#include <utility>

namespace {

constexpr auto kCancelPatience = std::chrono::seconds(3);

} // namespace

StatementWatchdog::StatementWatchdog(isc_db_handle db, bool remote)
    : m_db(db), m_remote(remote), m_thread([this] { Run(); })
{
}

StatementWatchdog::~StatementWatchdog()
{
    {
        const std::lock_guard lock(m_mutex);
        m_quit = true;
    }
    m_changed.notify_one();
    m_thread.join();
}

void StatementWatchdog::Run()
{
    std::unique_lock lock(m_mutex);
    while (!m_quit) {
        if (m_deadline && *m_deadline <= std::chrono::steady_clock::now())
            Interrupt();
        m_sleepsUntil = m_deadline.value_or(TimePoint::max());
        if (m_deadline)
            m_changed.wait_until(lock, m_sleepsUntil);
        else
            m_changed.wait(lock);
    }
}

void StatementWatchdog::Interrupt()
{
    const bool askedBefore = std::exchange(m_cancelled, true);
    fb_cancel_operation(StatusVector(), &m_db, askedBefore ? fb_cancel_abort : fb_cancel_raise);
    m_deadline.reset();
    if (m_remote && !askedBefore)
        m_deadline = std::chrono::steady_clock::now() + kCancelPatience;
}

StatementWatchdog::Watch::Watch(StatementWatchdog& watchdog, std::chrono::milliseconds timeout)
    : m_watchdog(watchdog), m_timeout(timeout)
{
    Restart();
}

StatementWatchdog::Watch::~Watch()
{
    Pause();
}

void StatementWatchdog::Watch::Restart()
{
    if (m_timeout.count() == 0)
        return;
    const std::lock_guard lock(m_watchdog.m_mutex);
    m_watchdog.m_deadline = std::chrono::steady_clock::now() + m_timeout;
    // Mostly the thread still sleeps towards an earlier call's deadline, and will find the new one then.
    if (*m_watchdog.m_deadline < m_watchdog.m_sleepsUntil)
        m_watchdog.m_changed.notify_one();
}

void StatementWatchdog::Watch::Pause()
{
    const std::lock_guard lock(m_watchdog.m_mutex);
    m_watchdog.m_deadline.reset();
    if (std::exchange(m_watchdog.m_cancelled, false)) {
        // A request that came just too late would hit the next statement; switching off and on discards it.
        fb_cancel_operation(StatusVector(), &m_watchdog.m_db, fb_cancel_disable);
        fb_cancel_operation(StatusVector(), &m_watchdog.m_db, fb_cancel_enable);
    }
}
