#pragma once

#include "platform/time/clock.h"

#include <optional>

// The monotonic clock, and every timer with it, stands still while the computer sleeps. That suits whatever waits for
// others: they were not heard meanwhile. A period in which alarms are kept quiet must go on.

namespace platform {

/// Since the computer was started.
std::chrono::milliseconds TimeAsleep();

/// Time since an arbitrary start, that of sleep included.
inline std::chrono::milliseconds MonotonicNowWithSleep()
{
    return MonotonicNow() + TimeAsleep();
}

/// Puts `time` in the place of the system's; nothing brings the system's back.
void ReplaceTimeAsleep(std::optional<std::chrono::milliseconds> time);

} // namespace platform
