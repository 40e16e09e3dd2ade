#pragma once

#include "station/console/reports/report_dialog.h"
#include "station/console/reports/saved_log_viewer.h"
#include "station/console/view/view_tool.h"

#include <QPointer>

/// The report window and the viewer of saved journals, which share the report settings.
class ReportsTool : public ViewTool {
public:
    explicit ReportsTool(CZorvanNView& view);
    ~ReportsTool() override;

    void OnWorkStopping() override { CloseSavedLogs(); }
    void OnClosing() override { CloseSavedLogs(); }

private:
    bool IsViewerOpen() const { return m_savedLogs && m_savedLogs->isVisible(); }
    void ToggleSavedLogs();
    void CloseSavedLogs();

    ReportLauncher m_reports;
    QPointer<CSavedLogViewDialog> m_savedLogs;
};
