#pragma once

#include "station/events/reports/report_settings.h"

#include <QWidget>

class QCalendarWidget;
class QCheckBox;
class QGroupBox;
class QTimeEdit;

/// The report window's period: its switch, and a calendar and a time for either bound.
class ReportPeriodPanel : public QWidget {
public:
    ReportPeriodPanel();

    void SetPeriod(const s_RepPeriod& period);
    s_RepPeriod Period() const;

private:
    struct Bound {
        explicit Bound(const QString& name);
        QGroupBox* MakeFrame(const QString& caption, QWidget* button) const;
        void Set(const QDateTime& moment) const;
        QDateTime Get() const;

        QCalendarWidget* date;
        QTimeEdit* time;
    };

    void Change(void (s_RepPeriod::*change)());

    QCheckBox* m_use;
    Bound m_begin{"begin"};
    Bound m_end{"end"};
};
