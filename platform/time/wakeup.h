#pragma once

#include "platform/time/clock.h"

#include <condition_variable>
#include <mutex>

namespace platform {

/// What a worker without an event loop sleeps on. A wake-up given before the wait is not lost.
class Wakeup {
public:
    Wakeup();

    void Wake();
    void Wait();
    /// True when woken, false when `timeout` has passed on the replaceable clock.
    bool WaitFor(std::chrono::milliseconds timeout);

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_woken = false;
    ClockJumpListener m_jumpListener;
};

} // namespace platform
