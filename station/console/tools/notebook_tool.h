#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/tools/notebook_dialog.h"

/// The operators' notebook. The program does not close before its unsaved text is saved or given up.
class NotebookTool : public ViewTool {
public:
    explicit NotebookTool(CZorvanNView& view);

    void OnClosing() override;

private:
    CCommonNotebookDialog m_window;
};
