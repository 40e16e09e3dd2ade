#include "station/console/tools/clock_tool.h"
#include "station/console/tools/feedback_tool.h"
#include "station/console/tools/picture_tool.h"
#include "station/console/tools/reports_tool.h"

std::vector<std::unique_ptr<ViewTool>> MakeViewTools(CZorvanNView& view)
{
    std::vector<std::unique_ptr<ViewTool>> tools;
    tools.push_back(std::make_unique<ClockTool>(view));
    tools.push_back(std::make_unique<FeedbackTool>(view));
    tools.push_back(std::make_unique<PictureTool>(view));
    tools.push_back(std::make_unique<ReportsTool>(view));
    return tools;
}
