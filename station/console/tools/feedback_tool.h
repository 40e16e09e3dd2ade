#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/notifications/feedback_dialog.h"

/// The window that sends commands to the selected object's panel.
class FeedbackTool : public ViewTool {
public:
    explicit FeedbackTool(CZorvanNView& view);

    void OnHotKey(HotKey key) override;
    void OnWorkStopping() override { m_window.close(); }

private:
    CSendFeedbackMessDialog m_window;
};
