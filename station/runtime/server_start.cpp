#include "station/runtime/server_start.h"

#include "station/core/operator_interface.h"
#include "station/database/connect.h"
#include "station/database/maintenance.h"
#include "station/database/station_state.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/shift/operator_accounts.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/stored_settings.h"

#include <QDebug>

namespace {

enum class Preparation { Loaded, NoDatabase, UpgradeFailed };

bool Connect(const StationContext& station)
{
    const auto connect = [&station] { return ConnectServerDatabase(station.state, station.ui); };
    const Status connected = connect();
    return connected || station.console.AskToConnectAgain(connected.Reason(), connect);
}

Preparation PrepareDatabase(const StationContext& station, DataRefresh& refresh)
{
    if (!Connect(station))
        return Preparation::NoDatabase;

    const auto progress = station.ui.StartProgress({.caption = "......", .stopEnabled = false});
    const auto askConsent = [&station] { return station.console.AskUpgradeConsent(); };
    if (!DB_UpdateStructure_Driver(station.state, station.ui, askConsent, progress.get()))
        return Preparation::UpgradeFailed;
    RestoreLostChief(station);

    // Rows that keep their change times still load, so one that is locked must not leave the station deaf.
    if (const Status touched = DB_InitTables_TouchAll(station.state.m_db, progress.get()); !touched)
        qWarning().noquote() << "The reference tables keep their change times:" << touched.Reason().simplified();
    MakeRoomForJournal(station.state, station.ui);
    if (refresh.LoadWorkingData(progress.get()))
        return Preparation::Loaded;
    station.ui.Notify({.text = "Не удалось загрузить рабочие данные из базы.", .severity = Severity::Error});
    return Preparation::NoDatabase;
}

} // namespace

void ServerStartUp(const StationContext& station, DataRefresh& refresh, OperatorShift& shift)
{
    StationState& state = station.state;
    const Preparation prepared = PrepareDatabase(station, refresh);
    if (prepared != Preparation::Loaded)
        state.m_db.Close();

    if (prepared == Preparation::UpgradeFailed) {
        station.ui.Ask(
            {.text = "Обновление версии базы данных не удалось. Закройте программу.", .choices = Choices::Ok});
        station.console.RequestExit();
        return;
    }
    if (prepared == Preparation::Loaded && shift.LogInAtStart())
        shift.BeginFirstShift();
    else
        state.m_phase.Enter(Phase::LoaderOnly);
}
