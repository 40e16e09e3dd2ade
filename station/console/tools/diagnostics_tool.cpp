#include "station/console/tools/diagnostics_tool.h"

#include "station/console/loader/loader_dialog.h"
#include "station/console/view/main_view.h"
#include "station/database/station_state.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/station_runtime.h"

#include <QApplication>

DiagnosticsTool::DiagnosticsTool(CZorvanNView& view)
    : ViewTool(view),
      m_connections(&view,
                    [&view](ConnectionChoice choice) { return view.Runtime().Network().ConnectionRows(choice); }),
      m_logs(&view, view.Runtime()), m_statistics(MakeStatistics(view, m_logs))
{
    view.Commands().Bind(Command::NetConnections, {.run = [this] { ToggleWindow(m_connections); },
                                                   .isEnabled = [&view] { return view.IsReady(); },
                                                   .isPressed = [this] { return m_connections.isVisible(); }});
}

std::unique_ptr<CMemoStatsDlg> DiagnosticsTool::MakeStatistics(QWidget& parent, CCommonLogDialog& logs) const
{
    StationRuntime& runtime = m_view.Runtime();
    const auto loaderFill = [this] {
        return CMemoStatsDlg::LoaderFill{std::ssize(m_view.Loader().Lines().All()), CLoaderGridArray::kMaxCount};
    };
    return std::make_unique<CMemoStatsDlg>(&parent, runtime.EventJournal(), runtime.State().m_settings,
                                           runtime.Panel().Shared(), loaderFill, [&logs] { BringToFront(logs); });
}

void DiagnosticsTool::OnHotKey(HotKey key)
{
    if (key != HotKey::F11)
        return;
    if (QWidget* dialog = QApplication::activeModalWidget())
        ShowStatisticsOver(*dialog);
    else if (m_statistics->isHidden())
        BringToFront(*m_statistics);
}

/// The modem's log is read while the settings sheet is open. A modal dialog blocks all windows but its own, so it gets
/// a pair of its own, which goes with it.
void DiagnosticsTool::ShowStatisticsOver(QWidget& dialog)
{
    m_statistics->hide();
    m_logs.hide();
    if (!m_statisticsOverDialog || m_statisticsOverDialog->parent() != &dialog) {
        auto* logs = new CCommonLogDialog(&dialog, m_view.Runtime());
        m_statisticsOverDialog = MakeStatistics(dialog, *logs).release();
    }
    BringToFront(*m_statisticsOverDialog);
}

void DiagnosticsTool::OnClosing()
{
    m_connections.hide();
    m_statistics->hide();
    m_logs.hide();
}
