#include "station/console/reports/period_panel.h"

#include "station/widgets/form_kit.h"

#include <QCalendarWidget>
#include <QTextCharFormat>
#include <QTimeEdit>

namespace {

constexpr auto kTitleStyle = "#qt_calendar_navigationbar, #qt_calendar_navigationbar QToolButton"
                             "{ background: rgb(80, 128, 80); color: white; border: none }"
                             "QToolButton::menu-indicator { image: none }";

/// White while the period is in use, in the window's colour while it is not.
void SetCalendarLook(QCalendarWidget& calendar)
{
    QPalette colors = calendar.palette();
    colors.setColor(QPalette::Base, Qt::white);
    colors.setColor(QPalette::Text, Qt::blue);
    colors.setColor(QPalette::Disabled, QPalette::Text, Qt::gray); // Also the days of other months.
    colors.setColor(QPalette::Disabled, QPalette::Base, colors.color(QPalette::Button));
    calendar.setPalette(colors);
    calendar.findChild<QWidget*>("qt_calendar_navigationbar")->setStyleSheet(kTitleStyle);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar.setWeekdayTextFormat(day, {});
}

} // namespace

ReportPeriodPanel::Bound::Bound(const QString& name) : date(new QCalendarWidget), time(new QTimeEdit)
{
    date->setObjectName(name + "Date");
    date->setLocale(QLocale::Russian);
    date->setFirstDayOfWeek(Qt::Monday);
    date->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    SetCalendarLook(*date);
    time->setObjectName(name + "Time");
    time->setDisplayFormat("HH:mm:ss");
}

QGroupBox* ReportPeriodPanel::Bound::MakeFrame(const QString& caption, QWidget* button) const
{
    return MakeGroup({}, InColumn({InRow({caption, Stretch{}, button, time}), date}));
}

void ReportPeriodPanel::Bound::Set(const QDateTime& moment) const
{
    date->setSelectedDate(moment.date());
    time->setTime(moment.time());
}

QDateTime ReportPeriodPanel::Bound::Get() const
{
    return {date->selectedDate(), time->time()};
}

ReportPeriodPanel::ReportPeriodPanel() : m_use(MakeCheck("usePeriod", "Учесть диапазон времени:"))
{
    auto* dayStart = MakeSmallButton("dayStart", "\\/", [this] { Change(&s_RepPeriod::BeginAtStartOfDay); });
    auto* dayEnd = MakeSmallButton("dayEnd", "/\\", [this] { Change(&s_RepPeriod::EndAtEndOfDay); });
    auto* swap = MakeButton("swapPeriod", "<==>\n\nобменять\nместами", [this] { Change(&s_RepPeriod::Swap); });
    dayStart->setToolTip("С начала дня");
    dayEnd->setToolTip("До конца дня");

    QGroupBox* begin = m_begin.MakeFrame("Начало", dayStart);
    QGroupBox* end = m_end.MakeFrame("Конец", dayEnd);
    for (QGroupBox* frame : {begin, end}) {
        frame->setEnabled(false);
        connect(m_use, &QCheckBox::toggled, frame, &QWidget::setEnabled);
    }
    setLayout(InColumn({m_use, InRow({begin, swap, end})}));
    layout()->setContentsMargins({});
}

void ReportPeriodPanel::SetPeriod(const s_RepPeriod& period)
{
    m_use->setChecked(period.m_bUse);
    m_begin.Set(period.m_dtBegin);
    m_end.Set(period.m_dtEnd);
}

s_RepPeriod ReportPeriodPanel::Period() const
{
    return {m_use->isChecked(), m_begin.Get(), m_end.Get()};
}

void ReportPeriodPanel::Change(void (s_RepPeriod::*change)())
{
    s_RepPeriod period = Period();
    (period.*change)();
    SetPeriod(period);
}
