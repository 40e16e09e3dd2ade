#pragma once

#include "station/core/edition.h"
#include "station/core/records/net_mess_kind_flags.h"
#include "station/core/rights/operator_record.h"
#include "station/core/settings/program_settings.h"
#include "station/database/connection.h"
#include "station/database/station_phase.h"

#include <map>

/// The client workstations 2..50 as the server knows them from WS_RIGHTS.
class WorkstationTable {
public:
    using Records = std::map<quint8, s_WorkstationRecord>;

    /// Null when there is none. A record keeps its address until the table is cleared.
    s_WorkstationRecord* Find(quint8 number);
    const s_WorkstationRecord* Find(quint8 number) const;
    /// The record, a cleared one when there was none; null for a number that is not a client's.
    s_WorkstationRecord* GetOrInsert(quint8 number);
    void Clear() { m_records.clear(); }

    const Records& All() const { return m_records; }
    /// Whether some client may connect, and so needs the database server.
    bool AnyEnabled() const;

private:
    Records m_records;
};

/// What every layer of a running station asks about: its settings, its database, how far it has started and who is
/// at the console. For the GUI thread.
class StationState {
public:
    explicit StationState(Edition edition = Edition::Plus) : m_edition(edition) {}

    const Edition m_edition;
    s_ProgramSettings m_settings;
    Database m_db;

    StationPhase m_phase;
    /// The reference data are in memory: not while they are reloaded, nor from a reload that failed to the next one.
    bool m_bDataLoaded = false;
    /// A kind of message that is held is neither taken in nor raised. See `MessageHold`.
    s_NetMessKindFlags m_msgKindHold;

    /// Works the journal and the lamp panel.
    s_OperatorRecord m_curOperator;
    /// Last opened the configurator; the configuration rights are this operator's.
    s_OperatorRecord m_configuratorOperator;
    /// Kept up to date by the console.
    bool m_bConfiguratorVisible = false;

    WorkstationTable m_workstations;

    quint8 Workstation() const { return m_settings.GetWorkStation(); }
    bool IsServer() const { return WsNum_IsServer(Workstation()); }
    bool IsClient() const { return WsNum_IsClient(Workstation()); }
    /// Rows can be read and written, also while the shift begins and ends.
    bool IsJournalOpen() const { return m_db.IsOpen() && m_bDataLoaded && m_phase.KeepsJournal(); }
    /// The commands that need the database are available.
    bool IsDataReady() const { return IsJournalOpen() && m_phase == Phase::Working; }

    DatabaseAccount Account() const { return {m_settings.m_databaseUser, m_settings.m_databasePassword}; }

    /// The connection for an editor of the configuration, or null when the person at the console may not change it:
    /// a client may only while the configurator is open for an operator with C_come_in.
    Database* GetDatabaseForEdit();
};
