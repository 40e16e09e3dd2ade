#pragma once

#include <QDateTime>

#include <chrono>
#include <functional>

using namespace std::chrono_literals;

namespace platform {

/// A source of time. The programs run on the system's; tests put their own in its place.
class Clock {
public:
    virtual ~Clock() = default;
    virtual std::chrono::milliseconds Monotonic() const = 0;
    virtual QDateTime Utc() const = 0;
};

/// Time since an arbitrary start. It never wraps and ignores changes of the wall clock.
std::chrono::milliseconds MonotonicNow();
QDateTime UtcNow();
QDateTime LocalNow();

const Clock& SystemClock();

/// Puts `clock` in the place of the system's; null brings the system's back.
void ReplaceClock(const Clock* clock);

/// Tells every timer and every waiting thread to look at the clock again.
void AnnounceClockJump();

/// Calls a function, on the announcing thread, at each AnnounceClockJump during its life.
class ClockJumpListener {
public:
    explicit ClockJumpListener(std::function<void()> onJump);
    ~ClockJumpListener();
    Q_DISABLE_COPY_MOVE(ClockJumpListener)

private:
    friend void AnnounceClockJump();
    std::function<void()> m_onJump;
};

} // namespace platform
