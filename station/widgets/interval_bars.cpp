#include "station/widgets/interval_bars.h"

#include "station/core/interval.h"

#include <QPainter>

namespace {

constexpr QSize kBarSize(60, 5);
constexpr int kLeadWidth = 2;
constexpr QColor kOffColor(150, 150, 150);
constexpr QColor kDueColor(255, 0, 0);
constexpr QColor kRunningColor(0, 128, 0);
constexpr QColor kTrackColor(230, 230, 230);

} // namespace

void DrawIntervalBar(QPainter& painter, const QRect& bar, const s_IntervalXxxx& interval)
{
    QColor color = kOffColor;
    if (interval.IsEnabled())
        color = interval.IsDueLatched() ? kDueColor : kRunningColor;
    const int filled = int(bar.width() * interval.Timer().GetProgress());
    painter.fillRect(bar, kTrackColor);
    // The lead shows the colour even when the interval has only just begun.
    painter.fillRect(bar.x() - kLeadWidth, bar.y(), kLeadWidth + filled, bar.height(), color);
}

void DrawIntervalBars(QPainter& painter, const IntervalBarSet& intervals, const QPoint& topLeft, int gap)
{
    const auto place = [&](int slot) {
        return QRect(topLeft, kBarSize).translated(slot * (kBarSize.width() + gap), 0);
    };
    DrawIntervalBar(painter, place(0), intervals.protection);
    DrawIntervalBar(painter, place(1), intervals.test);
    if (intervals.accessRuns)
        DrawIntervalBar(painter, place(2), intervals.access);
    if (intervals.maintenance.IsEnabled())
        DrawIntervalBar(painter, place(3), intervals.maintenance);
}

QRect IntervalBarsArea(const QPoint& topLeft, int gap)
{
    return QRect(topLeft, kBarSize).adjusted(-kLeadWidth, 0, 3 * (kBarSize.width() + gap), 0);
}
