#include "station/console/tools/clock_tool.h"

#include "station/console/frame/indicator_panes.h"
#include "station/console/view/main_view.h"
#include "station/database/station_state.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/station_runtime.h"
#include "station/runtime/supervisor.h"

ClockTool::ClockTool(CZorvanNView& view) : ViewTool(view), m_window(&view, [this] { return ReadSwitches(); })
{
    const auto toggle = [this] {
        ToggleWindow(m_window);
        ShowTime();
    };
    view.Commands().Bind(Command::Clock, {.run = toggle, .isPressed = [this] { return m_window.isVisible(); }});
    connect(&view.Runtime().Supervision(), &Supervisor::IndicatorsRefreshed, this, &ClockTool::ShowTime);
}

void ClockTool::ShowTime()
{
    if (m_window.isVisible())
        m_window.UpdateClock(ClockText());
}

StationSwitches ClockTool::ReadSwitches() const
{
    const StationState& state = m_view.Runtime().State();
    StationSwitches switches{
        .operatorId = state.m_curOperator.number,
        .databaseOpen = state.m_db.IsOpen(),
        .serviceView = m_view.IsServiceView(),
        .messageFlow = state.IsServer() && state.m_phase.TakesMessages(),
        .holdsN = state.m_msgKindHold.GetByLetter('N'),
        .holdsU = state.m_msgKindHold.GetByLetter('U'),
        .holdsA = state.m_msgKindHold.GetByLetter('A'),
        .isServer = state.IsServer(),
        .workstation = state.Workstation(),
        .logAutoSave = state.m_settings.m_bLogAutoSave,
        .logAutoSaveValue = state.m_settings.m_dwdLogAutoSaveValue,
        .logRemainder = state.m_settings.m_dwdLogRemainderValue,
        .logRowLimit = state.m_settings.m_dwdRowsInWatcherGrid,
        .softRestart = m_view.Runtime().IsRestartPending(),
        .commandRingFlags = m_view.Runtime().Panel().CommandFlags(),
    };
    const auto waiting = std::min(m_view.Runtime().Panel().WaitingCommands(), switches.commandRing.size());
    std::fill_n(switches.commandRing.begin(), waiting, 1);
    return switches;
}
