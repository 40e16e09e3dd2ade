#include "station/console/tools/notebook_tool.h"

#include "station/console/view/main_view.h"

NotebookTool::NotebookTool(CZorvanNView& view) : ViewTool(view), m_window(&view)
{
    view.Commands().Bind(Command::Notebook, {.run = [this] { BringToFront(m_window); },
                                             .isPressed = [this] { return m_window.isVisible(); }});
}

void NotebookTool::OnClosing()
{
    while (!m_window.m_AskToSave()) {
    }
    m_window.hide();
}
