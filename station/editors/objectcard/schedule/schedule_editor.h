#pragma once

#include "station/objects/record/security_schedule.h"
#include "station/widgets/form_dialog.h"

class QGridLayout;
class QScrollBar;

/// Edits a copy of an object's schedule. All eight days get the same exit delay.
class CTimeTableEditorDialog : public FormDialog {
    Q_OBJECT

public:
    CTimeTableEditorDialog(QWidget* parent, const s_WeekTimeTable& schedule);

    const s_WeekTimeTable& Schedule() const { return m_schedule; }

private:
    struct DayFields {
        QCheckBox* on;
        NumberField* startHour;
        NumberField* startMinute;
        NumberField* endHour;
        NumberField* endMinute;
    };

    void AddDay(QGridLayout& grid, DayType type);
    NumberField* MakeTimeField(const QString& name, int value, int maximum);
    void ReadControls();
    bool Apply() override;

    s_WeekTimeTable m_schedule;
    std::vector<DayFields> m_days;
    QScrollBar* m_delay;
    QLabel* m_delayText = MakeLabel("delayText");
};
