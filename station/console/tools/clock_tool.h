#pragma once

#include "station/console/view/view_tool.h"
#include "station/widgets/dialogs/clock_window.h"

/// The large clock, and the status sheet that hides behind it.
class ClockTool : public ViewTool {
public:
    explicit ClockTool(CZorvanNView& view);

private:
    void ShowTime();
    StationSwitches ReadSwitches() const;

    CClockDialog m_window;
};
