#include "station/database/firebird/statement_watchdog.h"

#include "station/database/firebird/status_vector.h"

#include <utility>

StatementWatchdog::StatementWatchdog(isc_db_handle db) : m_db(db), m_thread([this] { Run(); }) {}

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
        if (m_deadline && *m_deadline <= std::chrono::steady_clock::now()) {
            fb_cancel_operation(StatusVector(), &m_db, fb_cancel_raise);
            m_cancelled = true;
            m_deadline.reset();
        }
        m_sleepsUntil = m_deadline.value_or(TimePoint::max());
        if (m_deadline)
            m_changed.wait_until(lock, m_sleepsUntil);
        else
            m_changed.wait(lock);
    }
}

StatementWatchdog::Watch::Watch(StatementWatchdog& watchdog, std::chrono::milliseconds timeout) : m_watchdog(watchdog)
{
    if (timeout.count() == 0)
        return;
    const std::lock_guard lock(watchdog.m_mutex);
    watchdog.m_deadline = std::chrono::steady_clock::now() + timeout;
    // Mostly the thread still sleeps towards an earlier call's deadline, and will find the new one then.
    if (*watchdog.m_deadline < watchdog.m_sleepsUntil)
        watchdog.m_changed.notify_one();
}

StatementWatchdog::Watch::~Watch()
{
    const std::lock_guard lock(m_watchdog.m_mutex);
    m_watchdog.m_deadline.reset();
    if (std::exchange(m_watchdog.m_cancelled, false)) {
        // A request that came just too late would hit the next statement; switching off and on discards it.
        fb_cancel_operation(StatusVector(), &m_watchdog.m_db, fb_cancel_disable);
        fb_cancel_operation(StatusVector(), &m_watchdog.m_db, fb_cancel_enable);
    }
}
