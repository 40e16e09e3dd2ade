#include "station/core/operator_interface.h"
#include "station/notify/fire_monitoring.h"
#include "station/objects/reload/reload.h"

bool FireMonitoring::CheckSomeChangesInDB_and_Reload(OperatorInterface& ui)
{
    constexpr auto kProgressDelay = 6s;
    if (!IsStarted())
        return false;
    const auto progress = ui.StartProgress({.delay = kProgressDelay, .stopEnabled = false});
    if (!PollAndReloadTables(m_data, m_state, ui, progress.get()))
        return false;
    TakeFireMonTriggers();
    return true;
}
