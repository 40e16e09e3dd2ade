#include "station/console/tools/feedback_tool.h"

#include "station/console/view/main_view.h"
#include "station/events/message_processor.h"
#include "station/resources/icons.h"
#include "station/runtime/station_runtime.h"

FeedbackTool::FeedbackTool(CZorvanNView& view)
    : ViewTool(view), m_window(&view, view.Runtime().Processor().Context(), [&view] { return view.SelectedObject(); })
{
    m_window.setWindowIcon(DrawIcon(Icon::Feedback));
    view.Commands().Bind(Command::Feedback, {.run = [this] { ToggleWindow(m_window); },
                                             .isEnabled = [&view] { return view.IsReady(); },
                                             .isPressed = [this] { return m_window.isVisible(); }});
}

void FeedbackTool::OnHotKey(HotKey key)
{
    if (key != HotKey::F10)
        return;
    BringToFront(m_window);
    m_window.FillCommandButtons();
}
