#include "station/editors/programming/parameter_page.h"

#include "station/devices/programming/device_models.h"
#include "station/widgets/form_kit.h"

#include <QWheelEvent>

namespace FX2 {

namespace {

using Type = s_SDT_ParamInfo::Type;

constexpr int kCaptionWidth = 330;
constexpr int kFieldWidth = 110;
/// Two choices whose texts are longer than this together stand one under the other.
constexpr int kLongestChoiceRow = 30;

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
    QRadioButton* clear = MakeRadio(parameter.name + QString("0"), parameter.choices.value(0));
    QRadioButton* set = MakeRadio(parameter.name + QString("1"), parameter.choices.value(1));
    clear->setMinimumWidth(std::max(kFieldWidth + 10, clear->sizeHint().width()));
    const bool fitsInRow = parameter.choices.join("").size() <= kLongestChoiceRow;

    auto* pair = new QWidget;
    pair->setObjectName(parameter.name);
    pair->setLayout(fitsInRow ? static_cast<QLayout*>(InRow({clear, set, Stretch{}})) : InColumn({clear, set}));
    pair->layout()->setContentsMargins({});
    return {pair, [clear, set](quint64 value) { (value != 0 ? set : clear)->setChecked(true); },
            [set] { return set->isChecked(); }};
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
