#include "station/console/tools/call_notify_tool.h"
#include "station/console/tools/clock_tool.h"
#include "station/console/tools/configurator_tool.h"
#include "station/console/tools/diagnostics_tool.h"
#include "station/console/tools/feedback_tool.h"
#include "station/console/tools/notebook_tool.h"
#include "station/console/tools/picture_tool.h"
#include "station/console/tools/reports_tool.h"

std::vector<std::unique_ptr<ViewTool>> MakeViewTools(CZorvanNView& view)
{
    std::vector<std::unique_ptr<ViewTool>> tools;
    auto diagnostics = std::make_unique<DiagnosticsTool>(view);
    QWidget& connections = diagnostics->Connections();
    tools.push_back(std::move(diagnostics));
    tools.push_back(std::make_unique<ConfiguratorTool>(view, connections));
    tools.push_back(std::make_unique<NotebookTool>(view));
    tools.push_back(std::make_unique<ClockTool>(view));
    tools.push_back(std::make_unique<CallNotifyTool>(view));
    tools.push_back(std::make_unique<FeedbackTool>(view));
    tools.push_back(std::make_unique<PictureTool>(view));
    tools.push_back(std::make_unique<ReportsTool>(view));
    return tools;
}
