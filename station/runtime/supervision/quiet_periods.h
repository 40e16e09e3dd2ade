#pragma once

#include "station/runtime/station_context.h"

#include <chrono>

// Maintenance and "ИТС": for a time that an operator has set, they keep an object's alarms quiet.

/// The objects' tick journals the end. True when any ignoring has ended.
bool EndExpiredIgnoring(const StationContext& station);

/// The timers stand still while the computer sleeps: lets them catch up.
void CountSleep(const StationContext& station, std::chrono::milliseconds slept);
