#include "station/editors/objectcard/intervals_panel.h"

#include "station/objects/objects_list.h"
#include "station/widgets/interval_bars.h"

#include <QGridLayout>
#include <QPainter>

namespace {

constexpr int kColumnWidth = 145;
constexpr int kBarWidth = 60;
constexpr int kBarRoom = 9;

NumberField* MakeIntervalField(const QString& name, qint64 value)
{
    return MakeNumberField(name, kMinIntervalValue, kMaxIntervalValue, value);
}

} // namespace

IntervalsPanel::IntervalsPanel(const ObjectIntervals& intervals, const CZV3ObjectsList& objects, s_ObjAddr address)
    : m_objects(objects), m_address(address),
      m_protectionOn(MakeCheck("protectionOn", "ОХРАННЫЕ", intervals.protectionOn)),
      m_protection(MakeIntervalField("protectionSeconds", intervals.protectionSeconds)),
      m_testOn(MakeCheck("testOn", "ТЕСТОВЫЕ", intervals.testOn)),
      m_test(MakeIntervalField("testMinutes", intervals.testMinutes)),
      m_access(MakeIntervalField("accessSeconds", intervals.accessSeconds))
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, kBarRoom);
    grid->setHorizontalSpacing(0);
    grid->setVerticalSpacing(3);
    int column = 0;
    const auto add = [&](QWidget* heading, NumberField* field, const QString& unit) {
        QHBoxLayout* value = InRow({field, unit, Stretch{}});
        value->setSpacing(6);
        grid->addWidget(heading, 0, column);
        grid->addLayout(value, 1, column);
        grid->setColumnMinimumWidth(column++, kColumnWidth);
    };
    add(m_protectionOn, m_protection, "сек");
    add(m_testOn, m_test, "мин");
    add(MakeLabel({}, "Задержка на снятие"), m_access, "сек");
    // The last column is for the bar of a maintenance period.
    grid->addItem(new QSpacerItem(kBarWidth + 2, 0, QSizePolicy::Fixed), 1, column);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

CardCheck IntervalsPanel::Store(ObjectIntervals& intervals) const
{
    for (const auto& [kind, field] :
         {std::pair{IntervalKind::Protection, m_protection}, std::pair{IntervalKind::Test, m_test},
          std::pair{IntervalKind::Access, m_access}}) {
        if (const Status valid = IntervalInputCheck(kind, field->text().toLongLong()); !valid)
            return CardRefusal{field, valid.Reason()};
    }
    intervals = {.testOn = m_testOn->isChecked(),
                 .testMinutes = m_test->Clamped(),
                 .protectionOn = m_protectionOn->isChecked(),
                 .protectionSeconds = m_protection->Clamped(),
                 .accessSeconds = m_access->Clamped()};
    return {};
}

void IntervalsPanel::paintEvent(QPaintEvent*)
{
    const s_ObjTimers* timers = m_objects.m_a_ObjTimers_GetRawPtr(m_address);
    if (!timers)
        return;
    const bool inEntryDelay = m_objects.m_a_ConditionsNP_GetRawPtr(m_address)->Has(ObjectLiveFlag::DisarmDelay);
    QPainter painter(this);
    DrawIntervalBars(painter, {timers->protection, timers->test, timers->access, timers->reglament, inEntryDelay},
                     m_protection->geometry().bottomLeft() + QPoint(2, 4), m_test->x() - m_protection->x() - kBarWidth);
}
