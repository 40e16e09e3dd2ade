#include "station/editors/objectcard/schedule/schedule_editor.h"

#include "station/editors/objectcard/schedule/day_strip.h"

#include <QGridLayout>
#include <QScrollBar>

namespace {

enum GridColumns { kOn, kFromTo, kHour, kMinute, kStrip };

constexpr int kLastHour = 23;
constexpr int kLastMinute = 59;
constexpr int kDelayPageStep = 30;
constexpr int kDaySpacing = 8;

/// An empty field counts as 0.
bool IsOutOfRange(const NumberField* field)
{
    return !field->text().isEmpty() && !field->Value();
}

} // namespace

CTimeTableEditorDialog::CTimeTableEditorDialog(QWidget* parent, const s_WeekTimeTable& schedule)
    : FormDialog(parent, "scheduleEditor", "Редактор расписания объекта"), m_schedule(schedule),
      m_delay(new QScrollBar(Qt::Horizontal))
{
    auto* grid = new QGridLayout;
    grid->setVerticalSpacing(1);
    grid->addWidget(MakeLabel({}, "час"), 0, kHour, Qt::AlignHCenter);
    grid->addWidget(MakeLabel({}, "мин"), 0, kMinute, Qt::AlignHCenter);
    grid->setColumnStretch(kStrip, 1);
    for (int day = 1; day <= kDayTypeCount; ++day)
        AddDay(*grid, DayType(day));

    m_delay->setObjectName("delay");
    m_delay->setFocusPolicy(Qt::StrongFocus);
    m_delay->setMinimumWidth(360);
    m_delay->setRange(s_SecurityScheduleDay::kMinGrace, s_SecurityScheduleDay::kMaxGrace);
    m_delay->setPageStep(kDelayPageStep);
    m_delay->setValue(std::ranges::max(schedule.days, {}, &s_SecurityScheduleDay::grace).grace);
    connect(m_delay, &QScrollBar::valueChanged, this, &CTimeTableEditorDialog::ReadControls);

    Add(grid);
    Add(InRow({QString("Задержка на выход (мин.)"), m_delay, m_delayText, Stretch{}}));
    AddOkCancel("Применить (Enter)", "Отмена (Esc)");
    ReadControls();
    resize(sizeHint().expandedTo({900, 0}));
}

void CTimeTableEditorDialog::AddDay(QGridLayout& grid, DayType type)
{
    const s_SecurityScheduleDay& day = m_schedule.Day(type);
    const QString suffix = QString::number(int(type));
    const QString dayName = type == DayType::Holiday ? "праздники" : DayTypeName(type);
    const DayFields fields{MakeCheck("on" + suffix, QString("Включено\n(%1)").arg(dayName), day.on),
                           MakeTimeField("startHour" + suffix, day.start / 60, kLastHour),
                           MakeTimeField("startMinute" + suffix, day.start % 60, kLastMinute),
                           MakeTimeField("endHour" + suffix, day.end / 60, kLastHour),
                           MakeTimeField("endMinute" + suffix, day.end % 60, kLastMinute)};
    connect(fields.on, &QCheckBox::toggled, this, &CTimeTableEditorDialog::ReadControls);
    m_days.push_back(fields);

    const int row = grid.rowCount();
    grid.addWidget(fields.on, row, kOn, 2, 1);
    grid.addWidget(MakeLabel({}, "от"), row, kFromTo);
    grid.addWidget(fields.startHour, row, kHour);
    grid.addWidget(fields.startMinute, row, kMinute);
    grid.addWidget(MakeLabel({}, "до"), row + 1, kFromTo);
    grid.addWidget(fields.endHour, row + 1, kHour);
    grid.addWidget(fields.endMinute, row + 1, kMinute);
    grid.addWidget(new CTimeTableItemView(m_schedule, type), row, kStrip, 2, 1);
    grid.setRowMinimumHeight(row + 2, kDaySpacing);
}

NumberField* CTimeTableEditorDialog::MakeTimeField(const QString& name, int value, int maximum)
{
    auto* field = new NumberField(name, 0, maximum);
    field->setAlignment(Qt::AlignCenter);
    field->setText(QString::number(value).rightJustified(2, '0'));
    connect(field, &QLineEdit::textChanged, this, [this, field] {
        QPalette colors;
        if (IsOutOfRange(field))
            colors.setColor(QPalette::Base, Qt::red);
        field->setPalette(colors);
        ReadControls();
    });
    return field;
}

void CTimeTableEditorDialog::ReadControls()
{
    for (std::size_t index = 0; index < m_days.size(); ++index) {
        const DayFields& day = m_days[index];
        m_schedule.days[index].Set(day.on->isChecked(), int(day.startHour->Clamped()), int(day.startMinute->Clamped()),
                                   int(day.endHour->Clamped()), int(day.endMinute->Clamped()), m_delay->value());
    }
    m_delayText->setNum(m_delay->value());
    update();
}

bool CTimeTableEditorDialog::Apply()
{
    const auto fields = findChildren<NumberField*>();
    const auto wrong = std::ranges::find_if(fields, IsOutOfRange);
    if (wrong != fields.end())
        (*wrong)->setFocus();
    return wrong == fields.end();
}
