#pragma once

// What the people at this console may do. A command asks before it acts; a window asks the same to grey it out.

#include "station/core/rights/permission.h"

class StationState;

/// The rights of this workstation, of which the server has all, and of the operator whose action it is.
Permission CheckRights(const StationState& state, Action action);
/// The same for a change of the configuration, which also needs `StationState::GetDatabaseForEdit`.
Permission CheckEdit(StationState& state, Action action);
