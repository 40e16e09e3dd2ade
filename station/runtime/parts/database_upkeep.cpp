#include "station/runtime/parts/database_upkeep.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/runtime/console_interface.h"

#include <QDebug>

namespace {

/// A client that has lost its server starts afresh, without a word; only not under an open editor.
bool RestartsInstead(const StationContext& station)
{
    return station.state.IsClient() && !station.console.IsConfiguratorEditing();
}

} // namespace

DatabaseUpkeep::DatabaseUpkeep(const StationContext& station)
    : StationPart(station), m_server(station.ui), m_copier(station.state)
{
    station.state.m_db.SetLossHandler([station](const DatabaseError& error) {
        if (RestartsInstead(station))
            return;
        station.ui.Notify(
            {.text = "Потеряна связь с базой данных. Программа подключится к ней снова, как только сможет.\r\n\r\n" +
                     error.Text(),
             .severity = Severity::Error});
    });
    QObject::connect(&m_copier, &ReserveCopier::Failed, &m_copier, [this](const QString& reason) {
        qWarning().noquote() << "The reserve copy failed:" << reason;
        m_copyFailed = true;
    });

    station.hub.Every(1s, During::Work, [this] { JournalFailedCopy(); });
    station.hub.Every(2s, During::WorkOrLoader, [this] { ReopenIfLost(); });
    station.hub.Every(1min, During::WorkOrLoader, [this] {
        if (m_station.state.m_db.IsOpen())
            m_copier.CopyIfDue();
    });
}

DatabaseUpkeep::~DatabaseUpkeep()
{
    m_station.state.m_db.SetLossHandler({});
}

void DatabaseUpkeep::ApplySettings()
{
    // The server would give its account the sealed text for a password.
    const s_ProgramSettings& settings = m_station.state.m_settings;
    if (!settings.IsLocked(settings.m_databasePassword))
        m_server.Follow(m_station.state);
}

void DatabaseUpkeep::BeginWork()
{
    m_copier.Schedule();
}

void DatabaseUpkeep::EndWork()
{
    m_server.Stop();
}

void DatabaseUpkeep::ReopenIfLost()
{
    Database& db = m_station.state.m_db;
    if (db.IsLost() && !RestartsInstead(m_station) && TryDatabase([&db] { db.Reopen(); }))
        m_station.ui.Notify({.text = "Связь с базой данных восстановлена.", .severity = Severity::Information});
}

void DatabaseUpkeep::JournalFailedCopy()
{
    if (m_station.processor.AcceptsSystemEvents() && std::exchange(m_copyFailed, false))
        m_station.processor.ProMes_MakeSystemEvent(kSysBackupFailed);
}
