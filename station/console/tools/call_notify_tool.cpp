#include "station/console/tools/call_notify_tool.h"

#include "common/threads/locked_queue.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/console/view/main_view.h"
#include "station/runtime/station_runtime.h"

namespace {

constexpr auto kPollPeriod = 300ms;

} // namespace

CallNotifyTool::CallNotifyTool(CZorvanNView& view) : ViewTool(view), m_window(&view)
{
    m_window.setWindowIcon(view.Lamps().windowIcon());
    m_poll.StartOnBeat(kPollPeriod);
}

void CallNotifyTool::PollCallingPersonsQueue()
{
    if (!m_window.m_IsIdle())
        return;
    if (const std::optional<QString> phone = m_view.Runtime().CallingPersons().TakeOldest())
        m_window.m_ShowNotify(*phone);
}
