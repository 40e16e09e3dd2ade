#include "station/editors/programming/parameter_page.h"

#include "station/devices/programming/device_models.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/form_kit.h"

#include <QWheelEvent>

namespace FX2 {

namespace {

using Type = s_SDT_ParamInfo::Type;

constexpr int kCaptionWidth = 330;
constexpr int kFieldWidth = 110;

/// Leaves the wheel to the page: scrolling past a list must not change what is written to the panel.
class PageComboBox : public QComboBox {
protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

} // namespace

CUBPage::CUBPage(const s_fx2_device_model& model, int mapSize, QWidget* parent) : QWidget(parent)
{
    setObjectName("parameters");
    auto* column = new QVBoxLayout(this);
    QLabel* title = MakeLabel("deviceName", model.name);
    title->setStyleSheet("font-weight: bold");
    column->addWidget(title);
    for (const ParameterGroup& group : model.groups) {
        auto* form = new QFormLayout;
        for (const s_SDT_ParamInfo& parameter : group.parameters)
            AddParameter(*form, parameter, mapSize);
        column->addWidget(MakeGroup(group.title, form));
    }
    column->addStretch();
    m_errors.removeDuplicates();
}

void CUBPage::Load(const QByteArray& map)
{
    for (const Binding& binding : m_bindings)
        binding.control.show(binding.parameter->Load(map));
}

void CUBPage::Store(QByteArray& map)
{
    for (const Binding& binding : m_bindings) {
        if (const auto value = binding.control.value())
            binding.parameter->Store(map, *value);
    }
    Load(map);
}

CUBPage::Control CUBPage::MakeControl(const s_SDT_ParamInfo& parameter)
{
    switch (parameter.type) {
    case Type::CheckBox: {
        QCheckBox* check = MakeCheck(parameter.name, parameter.caption);
        return {check, [check](quint64 value) { check->setChecked(value != 0); },
                [check] { return check->isChecked(); }};
    }
    case Type::Decimal: {
        QLineEdit* edit = MakeEdit(parameter.name);
        edit->setFixedWidth(kFieldWidth);
        return {edit, [edit](quint64 value) { edit->setText(QString::number(value)); },
                [edit] { return DigitsOf(edit->text()); }};
    }
    case Type::ComboIndex: {
        auto* combo = new PageComboBox;
        combo->setObjectName(parameter.name);
        combo->addItems(parameter.choices);
        combo->setFixedWidth(kFieldWidth);
        return {combo,
                [combo](quint64 value) { combo->setCurrentIndex(value < quint64(combo->count()) ? int(value) : -1); },
                [combo] {
                    return combo->currentIndex() < 0 ? std::nullopt : std::optional<quint64>(combo->currentIndex());
                }};
    }
    case Type::TwoChoices:
        break;
    }
    return MakeTwoChoices(parameter);
}

CUBPage::Control CUBPage::MakeTwoChoices(const s_SDT_ParamInfo& parameter)
{
    auto* cells = new CChecksStaticVyx;
    cells->setObjectName(parameter.name);
    cells->Configure(int(parameter.type), parameter.choices.size() - 1, 0);
    auto* frame = new QFrame;
    frame->setFrameShape(QFrame::Box);
    frame->setLayout(InRow({cells}));
    frame->layout()->setContentsMargins({});
    frame->setFixedSize(frame->sizeHint());

    QVBoxLayout* choices = InColumn({});
    choices->setSpacing(0);
    for (const QString& choice : parameter.choices) {
        QLabel* label = MakeLabel({}, choice);
        label->setFixedHeight(CChecksStaticVyx::kCellSide);
        choices->addWidget(label);
    }

    auto* pair = new QWidget;
    pair->setLayout(InRow({frame, choices, Stretch{}}));
    pair->layout()->setContentsMargins({});
    return {pair, [cells](quint64 value) { cells->SetValue(quint32(value)); }, [cells] { return cells->GetValue(); }};
}

void CUBPage::AddParameter(QFormLayout& form, const s_SDT_ParamInfo& parameter, int mapSize)
{
    const Control control = MakeControl(parameter);
    if (parameter.type == Type::CheckBox) {
        form.addRow(control.widget);
    } else {
        QLabel* caption = MakeNote(parameter.caption);
        caption->setFixedWidth(kCaptionWidth);
        form.setRowWrapPolicy(QFormLayout::WrapLongRows);
        form.addRow(caption, control.widget);
    }

    if (const Status bound = parameter.Check(mapSize)) {
        m_bindings.push_back({&parameter, control});
    } else {
        control.widget->setEnabled(false);
        m_errors << bound.Reason();
    }
}

} // namespace FX2
