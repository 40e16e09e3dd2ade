#include "station/core/interval.h"

#include "common/text/format_text.h"

void s_IntervalXxxx::Start(Duration period, bool keepElapsed)
{
    const Duration elapsed = m_timer.GetElapsed();
    m_timer.Start(period);
    if (keepElapsed)
        m_timer.RestartWithElapsed(elapsed);
}

void s_IntervalXxxx::ForceDue()
{
    m_timer.ForceExpired();
    m_due = true;
}

s_IntervalXxxx::PollResult s_IntervalXxxx::Poll(bool restart, Duration now)
{
    if (!IsEnabled() || !m_timer.IsExpired(now))
        return {};
    if (restart)
        m_timer.Restart(now);
    return {.due = true, .newlyDue = !std::exchange(m_due, true)};
}

bool s_IntervalXxxx::IsDue() const
{
    return IsEnabled() && (m_due || m_timer.IsExpired());
}

void s_IntervalXxxx::CheckDue(bool onlyWhenDue, bool clearLatch, Duration now)
{
    if (onlyWhenDue && !IsDue())
        return;
    m_timer.Restart(now);
    if (clearLatch)
        m_due = false;
}

void s_IntervalXxxx::CheckDueOrForce(bool force, bool onlyWhenDue)
{
    if (force)
        ForceDue();
    else
        CheckDue(onlyWhenDue, true);
}

QString FormatReglamentRemaining(const s_IntervalXxxx& interval)
{
    if (!interval.IsEnabled())
        return "Регламент";
    const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(interval.Timer().GetRemaining()).count();
    if (minutes < 60)
        return FormatText("Регламент   (ещё %d мин. )", minutes);
    return FormatText("Регламент   (ещё %d ч.  %d мин. )", minutes / 60, minutes % 60);
}
