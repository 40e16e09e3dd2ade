#include "common/tri_state.h"

#include "common/threads/tick_timer.h"

void s_MutexedTriState::SetLost(bool quiet)
{
    const std::lock_guard lock(m_mutex);
    if (m_state != State::Lost)
        m_pending = Report::Lost;
    if (quiet)
        m_pending = Report::Nothing;
    m_state = State::Lost;
}

void s_MutexedTriState::SetPresent(bool quiet)
{
    const std::lock_guard lock(m_mutex);
    if (m_state == State::Lost)
        m_pending = Report::Restored;
    if (quiet)
        m_pending = Report::Nothing;
    m_state = State::Present;
}

s_MutexedTriState::State s_MutexedTriState::Get() const
{
    const std::lock_guard lock(m_mutex);
    return m_state;
}

s_MutexedTriState::Report s_MutexedTriState::Poll(s_TickTimer& repeat)
{
    const std::lock_guard lock(m_mutex);
    if (m_pending != Report::Nothing) {
        repeat.Restart();
        return std::exchange(m_pending, Report::Nothing);
    }
    if (!repeat.RestartIfExpired() || m_state == State::Present)
        return Report::Nothing;
    m_state = State::Lost;
    return Report::Lost;
}
