#pragma once

#include "platform/time/timer.h"
#include "station/objects/record/security_schedule.h"

#include <QWidget>

/// One day of a schedule on a 24-hour scale: the guarded window, its exit delay and the current time.
class CTimeTableItemView : public QWidget {
    Q_OBJECT

public:
    /// Follows `schedule`, which must outlive the strip.
    CTimeTableItemView(const s_WeekTimeTable& schedule, DayType day);

private:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    int XOfMinute(int minute) const;
    void FillSpan(QPainter& painter, int start, int minutes, int top, const QColor& color) const;
    void DrawHours(QPainter& painter) const;

    const s_WeekTimeTable& m_schedule;
    const DayType m_day;
    platform::Timer m_refresh{[this] { update(); }};
};
