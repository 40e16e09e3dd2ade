#pragma once

#include "platform/process.h"
#include "platform/time/timer.h"
#include "station/database/connection.h"
#include "station/database/location.h"

#include <QDeadlineTimer>

#include <optional>

class OperatorInterface;
class StationState;

/// The Firebird server through which client workstations reach the database that the station has open itself.
/// A server that dies or cannot start is tried again; the operator hears of each trouble once. Used from the GUI
/// thread.
class DatabaseServer {
public:
    explicit DatabaseServer(OperatorInterface& ui);
    ~DatabaseServer();

    /// Runs the server, on the port and with the account of the settings, exactly while this is the server workstation
    /// and a client is enabled. Returns at once, so call it whenever either may have changed.
    void Follow(const StationState& state);
    /// Ends the server until the next Follow, and returns when it has let go of the database.
    void Stop();

    bool IsRunning() const { return m_process.state() == QProcess::Running; }

private:
    struct Plan {
        quint16 port;
        DatabaseAccount account;
        bool operator==(const Plan&) const = default;
    };

    void CarryOutPlan();
    void Launch();
    void CheckPort();
    void EndProcess();
    void RetryLater(QString trouble);

    OperatorInterface& m_ui;
    std::optional<Plan> m_plan;
    QString m_reportedTrouble;
    platform::Timer m_nextAttempt;
    platform::Timer m_portCheck;
    bool m_listens = false; ///< At the last check, or since the start.
    QDeadlineTimer m_starting;
    platform::ShelteredProcess m_process;
    Database m_users;
};

/// Ends the database server and the backup tools that an earlier run of this installation has left behind, and no
/// other process. Call it before the first connection: where the station died inside a database call they keep the
/// lock table locked, and that connection would wait for ever.
void StopFirebirdServer();
