#include "station/console/tools/reports_tool.h"

#include "station/console/view/main_view.h"
#include "station/database/console_rights.h"
#include "station/events/journal/journal.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/station_runtime.h"

ReportsTool::ReportsTool(CZorvanNView& view)
    : ViewTool(view), m_reports(view.Runtime().State(), view.Runtime().Data(), view.Runtime().Ui())
{
    const auto isReady = [&view] { return view.IsReady(); };
    const auto report = [this] { m_reports.FlexReport_RunDialog(&m_view, m_view.Runtime().EventJournal().Rows()); };
    const auto mayReport = [&view] {
        return view.IsReady() && CheckRights(view.Runtime().State(), Action::MakeReports);
    };
    view.Commands().Bind(Command::FlexReport, {.run = report, .isEnabled = mayReport});
    view.Commands().Bind(
        Command::SavedJournals,
        {.run = [this] { ToggleSavedLogs(); }, .isEnabled = isReady, .isPressed = [this] { return IsViewerOpen(); }});
}

ReportsTool::~ReportsTool()
{
    delete m_savedLogs;
}

void ReportsTool::ToggleSavedLogs()
{
    if (IsViewerOpen())
        return CloseSavedLogs();
    StationRuntime& runtime = m_view.Runtime();
    m_savedLogs = new CSavedLogViewDialog(&m_view, runtime.State(), runtime.Data(), runtime.Ui(), m_reports);
    connect(&runtime.Refresh(), &DataRefresh::Reloaded, m_savedLogs, &CSavedLogViewDialog::Repaint);
    BringToFront(*m_savedLogs);
}

void ReportsTool::CloseSavedLogs()
{
    if (m_savedLogs)
        m_savedLogs->close();
}
