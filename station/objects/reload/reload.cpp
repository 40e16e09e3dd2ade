#include "station/objects/reload/reload.h"

#include "station/core/operator_interface.h"
#include "station/database/maintenance.h"
#include "station/objects/reload/reload_pass.h"

#include <QRandomGenerator>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

struct ReloadStep {
    WatchedTable table;
    void (*run)(ReloadPass&);
    int percentAfter;
};

// The objects' recipients name send ways, and lamps are placed for the objects just read.
constexpr ReloadStep kSteps[] = {
    {WatchedTable::ObjectGroups, Reload_ObjectGroups, 15},
    {WatchedTable::WorkstationRights, Reload_WorkstationRights, 18},
    {WatchedTable::ResponseTeams, Reload_ResponseTeams, 20},
    {WatchedTable::ActionTexts, Reload_ActionTexts, 24},
    {WatchedTable::SendWays, Reload_SendWays, 26},
    {WatchedTable::Objects, Reload_Objects, 62},
    {WatchedTable::Holidays, Reload_Holidays, 64},
    {WatchedTable::NumberShifts, Reload_NumberShifts, 64},
    {WatchedTable::EventCodes, Reload_EventTags, 66},
    {WatchedTable::Operators, Reload_Operators, 67},
    {WatchedTable::Colors, Reload_Colors, 69},
    {WatchedTable::Devices, Reload_DeviceTypes, 69},
    {WatchedTable::UserDevices, Reload_UserDeviceTypes, 75},
    {WatchedTable::ObjectTypes, Reload_ObjectTypes, 78},
    {WatchedTable::MessageTypes, Reload_MessageTypes, 79},
    {WatchedTable::LampPositions, Reload_LampPositions, 80},
    {WatchedTable::SharedSettings, Reload_SharedSettings, 85},
    {WatchedTable::KeyFobs, Reload_KeyFobs, 86},
};

/// Unlike a table that cannot be read just now, this will not pass by itself, so the operator must hear of it.
void EnsurePanelObject(Database& db)
{
    if (const Status made = TryDatabase([&] { Objects_EnsureStationPanelObject(db); }); !made)
        throw std::runtime_error(made.Reason().toStdString());
}

void RunSteps(ReloadPass& pass)
{
    pass.SetPercent(10);
    if (pass.IsFull() && pass.state.IsServer())
        EnsurePanelObject(pass.state.m_db);
    // Whatever is committed from here on is found by the next poll, even if a step below still reads it.
    if (pass.IsFull())
        ChangeList_PollNewUids(pass.changes, pass.state.m_db, {.tables = true});

    for (const ReloadStep& step : kSteps) {
        const bool lampsToPlace = step.table == WatchedTable::LampPositions && pass.anyObjectRead;
        if (pass.IsDue(step.table) || lampsToPlace)
            step.run(pass);
        pass.SetPercent(step.percentAfter);
    }
}

void ReportUnexpectedError(OperatorInterface& ui, const Progress* progress)
{
    ui.Notify({.text = QString("ОШИБКА2:\r\nReloadAllNewActualDataFromDBase__func_is_not_trd_safe() (step=%1)\r\n\r\n"
                               "текст ошибки неизвестен")
                           .arg(progress ? progress->GetPos() : 0),
               .severity = Severity::Error});
}

} // namespace

bool ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(ReferenceData& data, StationState& state,
                                                           OperatorInterface& ui, Progress* progress)
{
    if (data.m_bReloadRunning)
        return false;
    const QScopedValueRollback running(data.m_bReloadRunning, true);

    // Messages wait for the reload. If it fails, what was loaded before still tells an alarm.
    bool hasData = std::exchange(state.m_bDataLoaded, false) && !data.m_db_changes_list.fullReload;
    const auto release = qScopeGuard([&] { state.m_bDataLoaded = hasData; });
    if (data.m_db_changes_list.fullReload)
        data.m_db_changes_list.ResetCounters();
    if (!state.m_db.IsOpen())
        return false;

    if (progress) {
        progress->SetText("Загрузка новых данных и параметров");
        progress->EnableStop(false);
        progress->SetPercent(0);
    }

    ReloadPass pass{data, state, progress, data.m_db_changes_list};
    try {
        RunSteps(pass);
    } catch (const DatabaseError& error) {
        qWarning("The reload failed: %s", error.what());
        return false;
    } catch (const std::exception& error) {
        qWarning("The reload failed: %s", error.what());
        ReportUnexpectedError(ui, progress);
        return false;
    }

    if (progress)
        progress->Show(false);
    for (TableCounter& table : pass.changes.m_TABLES_counters)
        table.loaded = table.present;
    // Only the tables' counters: the journal may have moved its own while the progress window ran the event loop.
    data.m_db_changes_list.m_TABLES_counters = pass.changes.m_TABLES_counters;
    hasData = true;
    return true;
}

bool LoadAllReferenceData(ReferenceData& data, StationState& state, OperatorInterface& ui, Progress* progress)
{
    if (data.m_bReloadRunning)
        return false;
    const QScopedValueRollback full(data.m_db_changes_list.fullReload, true);
    return ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(data, state, ui, progress);
}

bool PollAndReloadTables(ReferenceData& data, StationState& state, OperatorInterface& ui, Progress* progress)
{
    if (data.m_bReloadRunning)
        return false;
    ChangeList_PollNewUids(data.m_db_changes_list, state.m_db, {.tables = true});
    return !data.m_db_changes_list.AnyTableChanged() ||
           ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(data, state, ui, progress);
}

std::optional<LampSyncFingerprint> BaseDigestForServer(const ReferenceData& data, const StationState& state)
{
    if (!state.m_phase.IsStarted() || !state.m_bDataLoaded)
        return std::nullopt;
    return m_a_ConditionsNP_lampsyncro_bin_Make_CRC_list(data.m_Objects, data.m_a_ObjGroups, state.Workstation());
}

std::chrono::milliseconds NextBaseDigestPeriod()
{
    constexpr int kPeriodMs = 20000;
    constexpr int kSpreadMs = 3000;
    return std::chrono::milliseconds(kPeriodMs + QRandomGenerator::global()->bounded(-kSpreadMs, kSpreadMs + 1));
}
