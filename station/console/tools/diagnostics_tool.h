#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/tools/common_log_dialog.h"
#include "station/editors/tools/connections_dialog.h"
#include "station/editors/tools/statistics_dialog.h"

#include <QPointer>

/// The technician's windows: the network connections, the statistics behind F11, and the logs behind those.
class DiagnosticsTool : public ViewTool {
public:
    explicit DiagnosticsTool(CZorvanNView& view);

    QWidget& Connections() { return m_connections; }

    void OnHotKey(HotKey key) override;
    void OnClosing() override;

private:
    void MakeWindowsOf(QWidget& owner);
    void DeleteWindows();

    CNetSpyDialog m_connections;
    // Made when they are first wanted, and gone with their owner.
    QPointer<CCommonLogDialog> m_logs;
    QPointer<CMemoStatsDlg> m_statistics;
};
