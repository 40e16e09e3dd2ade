#pragma once

#include "station/console/reports/picture_window.h"
#include "station/console/view/view_tool.h"

/// The window with the selected object's scheme.
class PictureTool : public ViewTool {
public:
    explicit PictureTool(CZorvanNView& view);

    void OnPictureRequested(s_ObjAddr address) override;
    void OnWorkStopping() override { m_window.hide(); }
    void OnClosing() override { m_window.hide(); }

private:
    void Toggle();
    CShowPictureDialog& UsableWindow();
    CShowPictureDialog::Download Downloader() const;

    CShowPictureDialog m_window;
};
