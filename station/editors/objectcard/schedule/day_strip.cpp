#include "station/editors/objectcard/schedule/day_strip.h"

#include "station/widgets/look.h"

#include <QPainter>

namespace {

constexpr auto kRefreshPeriod = std::chrono::milliseconds(200);
constexpr int kMinutesPerHour = 60;
constexpr int kMinutesPerDay = kLastMinuteOfDay + 1;
constexpr int kScaleHeight = 13;
constexpr QColor kWindowColor(50, 255, 50);
constexpr QColor kGraceColor(0, 0, 255);
constexpr QColor kGuardedNowColor(255, 0, 0);
constexpr QColor kFreeNowColor(0, 120, 0);
constexpr QColor kLineColor(170, 170, 170);

} // namespace

CTimeTableItemView::CTimeTableItemView(const s_WeekTimeTable& schedule, DayType day) : m_schedule(schedule), m_day(day)
{
    setMinimumSize(400, 34);
    setMaximumHeight(52);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void CTimeTableItemView::showEvent(QShowEvent*)
{
    m_refresh.Start(kRefreshPeriod);
}

void CTimeTableItemView::hideEvent(QHideEvent*)
{
    m_refresh.Stop();
}

int CTimeTableItemView::XOfMinute(int minute) const
{
    return width() * minute / kMinutesPerDay;
}

/// What runs past midnight goes on from the left edge.
void CTimeTableItemView::FillSpan(QPainter& painter, int start, int minutes, int top, const QColor& color) const
{
    for (const int from : {start, start - kMinutesPerDay}) {
        const int left = XOfMinute(from);
        painter.fillRect(left, top, std::max(XOfMinute(from + minutes) - left, 1), height() - top, color);
    }
}

void CTimeTableItemView::DrawHours(QPainter& painter) const
{
    painter.setFont(SansFont(10));
    for (int hour = 0; hour * kMinutesPerHour < kMinutesPerDay; ++hour) {
        const int x = XOfMinute(hour * kMinutesPerHour);
        painter.fillRect(x, 0, 1, kScaleHeight + 3, kLineColor);
        painter.drawText(x + 3, kScaleHeight - 2, QString::number(hour));
    }
}

void CTimeTableItemView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const s_SecurityScheduleDay& day = m_schedule.Day(m_day);
    const QRect band = rect().adjusted(0, kScaleHeight, 0, 0);
    painter.fillRect(rect(), palette().color(day.on ? QPalette::Base : QPalette::Button));
    if (day.on) {
        const int length = day.IsWholeDay() ? kMinutesPerDay : (day.end - day.start + kMinutesPerDay) % kMinutesPerDay;
        FillSpan(painter, day.start, length, band.top(), kWindowColor);
        if (!day.IsWholeDay())
            FillSpan(painter, day.start, std::min<int>(day.grace, length), band.center().y(), kGraceColor);
    }
    DrawHours(painter);
    if (!day.on || day.IsWholeDay()) {
        painter.setFont(SerifFont(17));
        painter.drawText(band, Qt::AlignCenter, day.on ? "круглосуточная охрана" : "отключено");
    }
    const int now = GetMinuteOfDayNow();
    painter.fillRect(XOfMinute(now) - 1, 0, 2, height(),
                     m_schedule.IsInWindow(now, m_day) ? kGuardedNowColor : kFreeNowColor);
    painter.setPen(kLineColor);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
