#pragma once

#include "station/runtime/station_context.h"

class DataRefresh;
class OperatorShift;

/// Opens and upgrades the server's database, loads it, asks for the operator and journals the start.
///
/// Without a database or an operator only the Loader works. An upgrade that fails ends the program.
void ServerStartUp(const StationContext& station, DataRefresh& refresh, OperatorShift& shift);
