#pragma once

#include "platform/time/clock.h"

#include <functional>

/// Runs the event loop until `condition` holds. The limit is real time, and generous: it is only reached by a failure.
[[nodiscard]] bool WaitFor(const std::function<bool()>& condition, std::chrono::milliseconds limit = 20s);

/// Runs the event loop for a short real time, to show that something does not happen.
void RunEventsFor(std::chrono::milliseconds span);
