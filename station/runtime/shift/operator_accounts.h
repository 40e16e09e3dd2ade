#pragma once

// Changes of the list of operators, by the configurator's operator. None of them can lock the station: every operator
// keeps a name to be chosen by at the login, and the last chief stays one. A failure is worded for the operator.

#include "platform/result.h"
#include "station/runtime/station_context.h"

struct s_OperatorRecord;

/// Creates the operator, or changes the one who has that number.
Status SaveOperatorAccount(const StationContext& station, const s_OperatorRecord& record);
Status DeleteOperatorAccount(const StationContext& station, quint16 number);

/// At the server's start: adds the emergency chief to a database that has no chief, and says so.
void RestoreLostChief(const StationContext& station);
