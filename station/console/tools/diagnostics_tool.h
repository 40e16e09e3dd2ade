#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/tools/common_log_dialog.h"
#include "station/editors/tools/connections_dialog.h"
#include "station/editors/tools/statistics_dialog.h"

#include <QPointer>

#include <memory>

/// The technician's windows: the network connections, the statistics behind F11, and the logs behind those.
class DiagnosticsTool : public ViewTool {
public:
    explicit DiagnosticsTool(CZorvanNView& view);

    QWidget& Connections() { return m_connections; }

    void OnHotKey(HotKey key) override;
    void OnClosing() override;

private:
    /// Its button opens `logs`.
    std::unique_ptr<CMemoStatsDlg> MakeStatistics(QWidget& parent, CCommonLogDialog& logs) const;
    void ShowStatisticsOver(QWidget& dialog);

    CNetSpyDialog m_connections;
    CCommonLogDialog m_logs;
    const std::unique_ptr<CMemoStatsDlg> m_statistics;
    QPointer<CMemoStatsDlg> m_statisticsOverDialog;
};
