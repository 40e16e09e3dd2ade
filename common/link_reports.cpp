#include "common/link_reports.h"

#include <algorithm>

bool IsLinkLoss(LinkReport report)
{
    return std::ranges::count(kLinkLosses, report) > 0;
}
