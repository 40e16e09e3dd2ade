#include "common/link_reports.h"

#include <algorithm>

bool IsLinkLoss(LinkReport report)
{
    return std::ranges::count(kLinkLosses, report) > 0;
}

std::span<const LinkReport> ContraryLinkReports(LinkReport report)
{
    if (report == kLinkBack)
        return kLinkLosses;
    if (IsLinkLoss(report))
        return {&kLinkBack, 1};
    return {};
}
