#include "tests/support/test_clock.h"

#include "platform/time/timer.h"
#include "tests/support/idle_threads.h"

#include <QCoreApplication>

namespace {

/// Far from midnight and from the full hour, and later than everything that was stamped by the system's clock.
QDateTime NextQuietTime()
{
    return {QDate::currentDate().addDays(1), QTime(12, 10)};
}

/// So that a timer started on the beat gets its whole first period in every run.
std::chrono::milliseconds NextBeat()
{
    const auto now = platform::SystemClock().Monotonic();
    return now - now % platform::Timer::kBeat + platform::Timer::kBeat;
}

} // namespace

TestClock::TestClock(Mode mode) : m_mode(mode), m_start(NextBeat())
{
    SetWallTime(NextQuietTime());
    platform::ReplaceClock(this);
}

TestClock::~TestClock()
{
    platform::ReplaceClock(nullptr);
}

void TestClock::Advance(std::chrono::milliseconds span)
{
    // A worker in the middle of a pass would count its next deadline from after the jump.
    AwaitIdleThreads();
    Skip(span);
    // The timers learn of the jump, then fire, then what they posted is delivered.
    for (int pass = 0; pass < 3; ++pass)
        QCoreApplication::processEvents();
}

void TestClock::Skip(std::chrono::milliseconds span)
{
    m_skippedMs += span.count();
    platform::AnnounceClockJump();
}

void TestClock::AdvanceInSteps(std::chrono::milliseconds span, std::chrono::milliseconds step)
{
    for (; span > 0ms; span -= step)
        Advance(std::min(span, step));
}

void TestClock::SetWallTime(const QDateTime& time)
{
    m_wallOffsetMs = time.toMSecsSinceEpoch() - Monotonic().count();
}

std::chrono::milliseconds TestClock::Monotonic() const
{
    const auto base = m_mode == Mode::Running ? platform::SystemClock().Monotonic() : m_start;
    return base + std::chrono::milliseconds(m_skippedMs.load());
}

QDateTime TestClock::Utc() const
{
    return QDateTime::fromMSecsSinceEpoch(Monotonic().count() + m_wallOffsetMs, Qt::UTC);
}
