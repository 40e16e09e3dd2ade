#pragma once

#include "tests/support/test_clock.h"

#include <QTimer>

/// While it lives, the clock skips `step` every 10 ms of the event loop: for code that waits in a loop of its own.
class HurriedClock {
public:
    HurriedClock(TestClock& clock, std::chrono::milliseconds step)
    {
        // Not advanced from inside the timer's handler: a timer that Advance fires may run the event loop for long.
        m_timer.callOnTimeout(
            &m_timer, [&clock, step] { clock.Advance(step); }, Qt::QueuedConnection);
        m_timer.setSingleShot(true);
        m_timer.start(10ms);
    }

private:
    QTimer m_timer;
    /// Counted from the jump: an Advance that had to wait for other threads must not find the next one due already.
    platform::ClockJumpListener m_nextStep{[this] { m_timer.start(); }};
};
