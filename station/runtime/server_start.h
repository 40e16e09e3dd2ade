#pragma once

#include "station/runtime/station_context.h"

class DataRefresh;
class OperatorShift;

/// Opens and upgrades the server's database, loads it, asks for the operator and journals the start.
///
/// It sets `m_bWorking` unless the upgrade fails, which ends the program. Without a database or an operator
/// `m_bStopped` stays set, and the station journals nothing.
void ServerStartUp(const StationContext& station, DataRefresh& refresh, OperatorShift& shift);
