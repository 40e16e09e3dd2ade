#pragma once

#include <QtGlobal>

/// How far the workstation has got between its start and its stop.
enum class Phase : quint8 {
    Off,         ///< Not started, stopped, or given up in the start.
    Starting,    ///< Opens and loads the database, and asks for the operator.
    ShiftBegins, ///< The operator has logged in: the start is journaled, and the journal loaded.
    Working,
    LoaderOnly, ///< Without an operator or a database: messages are shown in the Loader and not journaled.
    Stopping,   ///< The messages that still wait are processed, then the end of the work is journaled.
};

/// The workstation's phase. A reload, a hold of the messages and a pending restart are none: they come in several.
class StationPhase {
public:
    /// A step that the station does not know is an error of ours. It is logged, but taken: it must not keep the station
    /// from stopping or from taking alarms.
    void Enter(Phase next);

    bool operator==(Phase phase) const { return m_now == phase; }

    bool IsStarting() const { return m_now == Phase::Starting || m_now == Phase::ShiftBegins; }
    /// The start has succeeded, though perhaps without an operator or a database.
    bool IsStarted() const { return m_now == Phase::Working || m_now == Phase::LoaderOnly; }
    /// Devices' messages are taken from their queues.
    bool TakesMessages() const { return IsStarted() || m_now == Phase::Stopping; }
    /// Somebody is on shift, in whose name rows are written.
    bool KeepsJournal() const
    {
        return m_now == Phase::ShiftBegins || m_now == Phase::Working || m_now == Phase::Stopping;
    }

private:
    Phase m_now = Phase::Off;
};
