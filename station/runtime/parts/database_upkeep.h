#pragma once

#include "station/database/backup/reserve_copy.h"
#include "station/database/database_server.h"
#include "station/runtime/hub.h"

/// Opens the connection again after a loss, runs the Firebird server for the clients and takes the hourly copy.
class DatabaseUpkeep : public StationPart {
public:
    explicit DatabaseUpkeep(const StationContext& station);
    ~DatabaseUpkeep() override;

    ReserveCopier& Copier() { return m_copier; }
    DatabaseServer& Server() { return m_server; }

    void ApplySettings() override;
    void BeginWork() override;
    void EndWork() override;

private:
    void ReopenIfLost();
    void JournalFailedCopy();

    DatabaseServer m_server;
    ReserveCopier m_copier;
    bool m_copyFailed = false;
};
