#include "common/threads/tick_timer.h"

#include "common/text/format_text.h"

#include <QTime>

#include <algorithm>

using namespace std::chrono_literals;

s_TickTimer::s_TickTimer(Duration period)
{
    Start(period);
}

s_TickTimer s_TickTimer::Expired(Duration period)
{
    s_TickTimer timer(period);
    timer.RestartWithElapsed(period);
    timer.ForceExpired();
    return timer;
}

void s_TickTimer::Start(Duration period)
{
    m_period = std::max(period, 0ms);
    Restart();
}

void s_TickTimer::RestartWithElapsed(Duration elapsed)
{
    Restart(platform::MonotonicNow() - elapsed);
}

bool s_TickTimer::RestartIfExpired()
{
    if (!IsExpired())
        return false;
    Restart();
    return true;
}

s_TickTimer::Duration s_TickTimer::GetElapsed() const
{
    return std::clamp<Duration>(platform::MonotonicNow() - m_start, 0ms, m_period);
}

s_TickTimer::Duration s_TickTimer::TimeToExpiry() const
{
    return IsExpired() ? 0ms : std::min(GetRemaining(), Duration::max() - 1ms) + 1ms;
}

float s_TickTimer::GetProgress() const
{
    return m_period == 0ms ? 0.0F : float(GetElapsed().count()) / float(m_period.count());
}

QTime s_TickTimer::ElapsedAsTime() const
{
    const Duration elapsed = GetElapsed();
    return elapsed < 24h ? QTime::fromMSecsSinceStartOfDay(int(elapsed.count())) : QTime();
}

QString s_TickTimer::FormatState(const QString& name) const
{
    return FormatText("%s<%u%%/%u/%u>", name, int(GetProgress() * 100), IsExpired(), m_period.count());
}

s_MutexedTickTimer::s_MutexedTickTimer(s_TickTimer::Duration period) : m_timer(s_TickTimer::Expired(period)) {}

void s_MutexedTickTimer::Restart()
{
    m_timer.Update([](s_TickTimer& timer) { timer.Restart(); });
}
