#pragma once

#include "platform/result.h"
#include "station/runtime/station_context.h"

#include <QString>

class DataRefresh;
class OperatorShift;
class Progress;
class StationNetwork;

/// The start of a client workstation: logs in to the server, opens and loads its database, and asks for the operator.
class ClientStart {
public:
    /// `closing` turns true when the program is told to end meanwhile.
    ClientStart(const StationContext& station, StationNetwork& network, DataRefresh& refresh, OperatorShift& shift,
                const bool& closing);

    /// Tries until the first shift has begun, or the operator gives up, which ends the program. With `keepOperator` it
    /// shows no error and asks for no operator while one is on shift.
    void Run(bool keepOperator);

private:
    bool ClientStartUp(Progress& progress, bool keepOperator);
    bool LoadFromServer(const QString& databasePath, Progress& progress, bool quiet);
    Status OpenServersDatabase(const QString& path, Progress& progress);
    void Disconnect();
    bool AskPassword();
    bool AskClientRetry();

    const StationContext m_station;
    StationNetwork& m_network;
    DataRefresh& m_refresh;
    OperatorShift& m_shift;
    const bool& m_closing;
    QString m_toldReason; ///< Why the server's database could not be opened; told once.
};
