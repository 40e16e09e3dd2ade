#pragma once

#include "station/runtime/station_context.h"

#include <chrono>

/// Maintenance and "ИТС" keep an object's alarms quiet for a time that an operator has set. Their timers stand still
/// while the computer sleeps: lets them catch up.
void CountSleep(const StationContext& station, std::chrono::milliseconds slept);
