#pragma once

#include <QRect>

class QPainter;
class s_IntervalXxxx;

/// How far an object's interval has run: green, red once it is due, grey while it is switched off.
void DrawIntervalBar(QPainter& painter, const QRect& bar, const s_IntervalXxxx& interval);

struct IntervalBarSet {
    const s_IntervalXxxx& protection;
    const s_IntervalXxxx& test;
    const s_IntervalXxxx& access;
    const s_IntervalXxxx& maintenance;
    bool accessRuns = false; ///< the object is in its entry delay
};

/// Four bars of 60 by 5 pixels side by side. Those of access and maintenance show only while they run.
void DrawIntervalBars(QPainter& painter, const IntervalBarSet& intervals, const QPoint& topLeft, int gap);
/// All that `DrawIntervalBars` may paint.
QRect IntervalBarsArea(const QPoint& topLeft, int gap);
