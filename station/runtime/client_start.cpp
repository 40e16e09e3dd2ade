#include "station/runtime/client_start.h"

#include "station/core/operator_interface.h"
#include "station/core/settings/stored_secrets.h"
#include "station/database/connect.h"
#include "station/database/station_state.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/shift/operator_shift.h"

#include <QScopeGuard>

namespace {

// An operator who has cancelled the login needs time to press stop before it comes up again.
constexpr auto kPauseAfterCancel = 3s;

// A server that has just started admits its clients some seconds before its database server listens.
constexpr auto kDatabasePatience = 15s;
constexpr auto kPauseBetweenOpenings = 1s;
constexpr auto kFailureShownFor = 3s;
constexpr auto kLoadingText = "Загрузка рабочих данных с сервера";

enum Percent { kLoading = 80, kAskingOperator = 90, kDone = 100 };

} // namespace

ClientStart::ClientStart(const StationContext& station, StationNetwork& network, DataRefresh& refresh,
                         OperatorShift& shift, const bool& closing)
    : m_station(station), m_network(network), m_refresh(refresh), m_shift(shift), m_closing(closing)
{
}

void ClientStart::Run(bool keepOperator)
{
    s_ProgramSettings& settings = m_station.state.m_settings;
    const bool lacksPassword = IsPasswordLeftBehind(settings);
    // One that the server has not accepted is not stored, or nobody would be asked again.
    const auto forgetRefused = qScopeGuard([&] {
        if (lacksPassword && m_station.state.m_phase == Phase::Starting)
            settings.SetNetAccount(settings.GetNetLogin(), {});
    });
    if (lacksPassword && !AskPassword())
        return;
    const auto progress = m_station.ui.StartProgress({.caption = "......"});
    while (!ClientStartUp(*progress, keepOperator)) {
        Disconnect();
        progress->EnableStop(true);
        const bool stopped = !progress->WaitForFlag(kPauseAfterCancel, [this] { return m_closing; });
        if (m_closing)
            return;
        if (stopped) {
            progress->Show(false);
            if (!AskClientRetry() || (lacksPassword && !AskPassword()))
                return;
            progress->ResetStop();
            progress->Show(true);
        }
    }
    m_shift.BeginFirstShift();
    progress->SetPercent(kDone);
}

bool ClientStart::ClientStartUp(Progress& progress, bool keepOperator)
{
    for (int attempt = 0;; ++attempt) {
        progress.EnableStop(true);
        if (m_closing || progress.PumpAndIsStopped())
            return false;
        const auto databasePath = m_network.LogIn(attempt, progress, [this] { return m_closing; });
        if (databasePath && LoadFromServer(*databasePath, progress, keepOperator))
            break;
        Disconnect();
    }
    progress.SetText("Запрос пароля оператора");
    progress.SetPercent(kAskingOperator);
    const bool onShift = keepOperator && m_station.state.m_curOperator.number != kNoOperator;
    return !m_closing && (onShift || m_shift.LogInAtStart());
}

bool ClientStart::LoadFromServer(const QString& databasePath, Progress& progress, bool quiet)
{
    progress.SetText(kLoadingText);
    progress.SetPercent(kLoading);
    const Status opened = OpenServersDatabase(databasePath, progress);
    bool loaded = false;
    // In one transaction: one for each table would take a client in another town more than a second longer.
    if (opened && TryTransaction(m_station.state.m_db, [&] { loaded = m_refresh.LoadWorkingData(&progress); }) &&
        loaded)
        return true;
    if (opened) {
        progress.SetText("Не удалось загрузить рабочие данные из базы.");
        progress.WaitForFlag(kFailureShownFor, [this] { return m_closing; });
    } else if (!quiet && !m_closing && !progress.PumpAndIsStopped() &&
               std::exchange(m_toldReason, opened.Reason()) != opened.Reason()) {
        // Nobody may be there to press a button, and the server may be back in a moment.
        m_station.ui.Notify({.text = opened.Reason() + "\r\n\r\nПрограмма повторяет попытки, пока не подключится.",
                             .severity = Severity::Error});
    }
    return false;
}

Status ClientStart::OpenServersDatabase(const QString& path, Progress& progress)
{
    StationState& state = m_station.state;
    const s_TickTimer patience(kDatabasePatience);
    for (;;) {
        const Status opened = ConnectClientDatabase(state, state.m_settings.m_netClientAddress, path);
        if (opened)
            return opened;
        progress.SetText(kLoadingText + ("\r\n\r\n" + opened.Reason()));
        if (patience.IsExpired() || !progress.WaitForFlag(kPauseBetweenOpenings, [this] { return m_closing; }) ||
            m_closing)
            return opened;
    }
}

void ClientStart::Disconnect()
{
    m_network.Client().Stop();
    m_station.state.m_bDataLoaded = false;
    m_station.state.m_db.Close();
}

/// Without one the program ends.
bool ClientStart::AskPassword()
{
    s_ProgramSettings& settings = m_station.state.m_settings;
    const auto password = m_station.console.AskWorkstationPassword(settings.GetNetLogin());
    if (password)
        settings.SetNetAccount(settings.GetNetLogin(), *password);
    else
        m_station.console.RequestExit();
    return password.has_value();
}

bool ClientStart::AskClientRetry()
{
    s_ProgramSettings& settings = m_station.state.m_settings;
    if (!m_station.state.IsClient())
        return false;
    if (m_station.ui.Ask({.text = "Повторить попытку подключения?", .preselected = Answer::Yes}) == Answer::Yes)
        return true;
    // The settings are saved when the program closes.
    if (m_station.console.AskToBecomeServer())
        settings.SetWorkStation(kServerWorkstation);
    m_station.console.RequestExit();
    return false;
}
