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
      m_connections(&view, [&view](ConnectionChoice choice) { return view.Runtime().Network().ConnectionRows(choice); })
{
    view.Commands().Bind(Command::NetConnections, {.run = [this] { ToggleWindow(m_connections); },
                                                   .isEnabled = [&view] { return view.IsReady(); },
                                                   .isPressed = [this] { return m_connections.isVisible(); }});
}

void DiagnosticsTool::OnHotKey(HotKey key)
{
    if (key != HotKey::F11)
        return;
    // A modal dialog blocks all windows but its own, and the modem's log is read while the settings sheet is open.
    QWidget* dialog = QApplication::activeModalWidget();
    MakeWindowsOf(dialog ? *dialog : m_view);
    if (m_statistics->isHidden())
        BringToFront(*m_statistics);
}

void DiagnosticsTool::MakeWindowsOf(QWidget& owner)
{
    if (m_statistics && m_statistics->parent() == &owner)
        return;
    DeleteWindows();
    StationRuntime& runtime = m_view.Runtime();
    const auto loaderFill = [&view = m_view] {
        return CMemoStatsDlg::LoaderFill{std::ssize(view.Loader().Lines().All()), CLoaderGridArray::kMaxCount};
    };
    m_logs = new CCommonLogDialog(&owner, runtime);
    m_statistics = new CMemoStatsDlg(&owner, runtime.EventJournal(), runtime.State().m_settings,
                                     runtime.Panel().Shared(), loaderFill, [this] { BringToFront(*m_logs); });
}

void DiagnosticsTool::OnClosing()
{
    m_connections.hide();
    DeleteWindows();
}

void DiagnosticsTool::DeleteWindows()
{
    delete m_statistics;
    delete m_logs;
}
