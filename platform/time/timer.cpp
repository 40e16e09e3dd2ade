#include "platform/time/timer.h"

#include <QPointer>

#include <algorithm>

namespace platform {
namespace {

// Qt counts a delay in 32 bits; a longer one is waited for in several goes.
constexpr std::chrono::milliseconds kLongestWait = 24h;

} // namespace

Timer::Timer(QObject* parent)
    : QObject(parent), m_jumpListener([this] {
          const auto rearm = [this] {
              if (IsActive() && !m_firing)
                  Arm();
          };
          QMetaObject::invokeMethod(this, rearm, Qt::QueuedConnection);
      })
{
}

Timer::Timer(std::function<void()> onTimeout, QObject* parent) : Timer(parent)
{
    connect(this, &Timer::Timeout, this, std::move(onTimeout));
}

void Timer::Start(std::chrono::milliseconds period)
{
    Repeat(period, false);
}

void Timer::StartOnBeat(std::chrono::milliseconds period)
{
    Repeat(period, true);
}

void Timer::Repeat(std::chrono::milliseconds period, bool onBeat)
{
    m_period = period;
    m_repeats = true;
    m_onBeat = onBeat;
    m_deadline = PeriodAfter(MonotonicNow());
    Arm();
}

std::chrono::milliseconds Timer::PeriodAfter(std::chrono::milliseconds now) const
{
    return now + m_period - (m_onBeat ? now % kBeat : 0ms);
}

void Timer::StartOnce(std::chrono::milliseconds delay)
{
    m_repeats = false;
    m_deadline = MonotonicNow() + delay;
    Arm();
}

void Timer::Stop()
{
    m_timer.stop();
}

void Timer::Arm()
{
    const auto left = std::clamp(m_deadline - MonotonicNow(), 0ms, kLongestWait);
    m_timer.start(static_cast<int>(left.count()), Qt::PreciseTimer, this);
}

void Timer::timerEvent(QTimerEvent*)
{
    if (m_firing) {
        // The handler runs an event loop of its own. Stay active but quiet until it returns.
        m_timer.start(static_cast<int>(kLongestWait.count()), this);
        return;
    }
    const auto now = MonotonicNow();
    if (now < m_deadline) {
        Arm();
        return;
    }
    if (m_repeats)
        m_deadline = m_deadline + m_period > now ? m_deadline + m_period : PeriodAfter(now);
    else
        m_timer.stop();

    const QPointer<Timer> alive(this);
    m_firing = true;
    emit Timeout();
    if (!alive)
        return;
    m_firing = false;
    if (IsActive())
        Arm();
}

} // namespace platform
