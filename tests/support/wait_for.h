#pragma once

#include "platform/time/clock.h"

#include <functional>

/// Runs the event loop until `condition` holds. The limit is real time, and generous: it is only reached by a failure.
/// On success the other threads have also finished what they were in the middle of.
[[nodiscard]] bool WaitFor(const std::function<bool()>& condition, std::chrono::milliseconds limit = 60s);

/// Runs the event loop for a short real time, to show that something does not happen.
void RunEventsFor(std::chrono::milliseconds span);
