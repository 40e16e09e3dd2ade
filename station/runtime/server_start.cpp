#include "station/runtime/server_start.h"

#include "station/core/operator_interface.h"
#include "station/database/connect.h"
#include "station/database/maintenance.h"
#include "station/database/station_state.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/shift/operator_accounts.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/stored_settings.h"

#include <QDebug>

namespace {

enum class Preparation { Loaded, NoDatabase, NotLoaded, UpgradeFailed };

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
    return refresh.LoadWorkingData(progress.get()) ? Preparation::Loaded : Preparation::NotLoaded;
}

/// Without its data the station takes no alarms, so what has passed by itself must not leave it so.
bool AskToLoadAgain(OperatorInterface& ui)
{
    return ui.Ask({.text = "Не удалось загрузить рабочие данные из базы.\r\n\r\n"
                           "Без них станция не принимает сообщений.",
                   .choices = Choices::RetryCancel,
                   .preselected = Answer::Retry,
                   .severity = Severity::Error}) == Answer::Retry;
}

} // namespace

void ServerStartUp(const StationContext& station, DataRefresh& refresh, OperatorShift& shift)
{
    StationState& state = station.state;
    Preparation prepared = PrepareDatabase(station, refresh);
    while (prepared == Preparation::NotLoaded && AskToLoadAgain(station.ui))
        prepared = PrepareDatabase(station, refresh);
    if (prepared != Preparation::Loaded)
        state.m_db.Close();

    if (prepared == Preparation::UpgradeFailed) {
        station.ui.Ask(
            {.text = "Обновление версии базы данных не удалось. Закройте программу.", .choices = Choices::Ok});
        station.console.RequestExit();
        return;
    }
    if (prepared == Preparation::Loaded && shift.LogInAtStart()) {
        // The login may have taken all night, while the receiver kept what the devices sent.
        BeginObjectIntervals(station.data.m_Objects);
        shift.BeginFirstShift();
    } else {
        state.m_phase.Enter(Phase::LoaderOnly);
    }
}
