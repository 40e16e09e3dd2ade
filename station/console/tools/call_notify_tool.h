#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/tools/call_notify_dialog.h"

/// Announces the responsible persons who ring the station, one after another.
class CallNotifyTool : public ViewTool {
public:
    explicit CallNotifyTool(CZorvanNView& view);

private:
    void PollCallingPersonsQueue();

    CARIcallingUserNotifyDialog m_window;
    platform::Timer m_poll{[this] { PollCallingPersonsQueue(); }};
};
