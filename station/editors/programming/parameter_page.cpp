#include "station/editors/programming/parameter_page.h"

#include "station/devices/programming/device_models.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/form_kit.h"
#include "station/widgets/look.h"

namespace FX2 {

namespace {

using Control = s_SDT_ParamInfo::Control;

constexpr int kCaptionWidth = 330;
constexpr int kFieldWidth = 110;
constexpr int kChoiceFontPixels = 12; // The tails of the letters then fit beside a cell.

QWidget* MakeChoices(const PageParameter& parameter)
{
    QVBoxLayout* choices = InColumn({});
    choices->setSpacing(0);
    for (const QString& choice : parameter.choices) {
        QLabel* label = MakeLabel({}, choice);
        label->setFont(SansFont(kChoiceFontPixels));
        label->setFixedHeight(CChecksStaticVyx::kCellSide);
        choices->addWidget(label);
    }

    auto* pair = new QWidget;
    pair->setLayout(InRow({MakeFramedCells(parameter.info.control), choices, Stretch{}}));
    pair->layout()->setContentsMargins({});
    return pair;
}

QWidget* MakeList(const PageParameter& parameter)
{
    auto* combo = new QComboBox;
    combo->setObjectName(parameter.info.control);
    combo->addItems(parameter.choices);
    return combo;
}

QWidget* MakeField(const PageParameter& parameter)
{
    const Control kind = parameter.info.ControlKind();
    if (kind == Control::Cells)
        return MakeChoices(parameter);
    QWidget* field = kind == Control::Combo ? MakeList(parameter) : MakeEdit(parameter.info.control);
    field->setFixedWidth(kFieldWidth);
    return field;
}

void AddRow(QFormLayout& form, const PageParameter& parameter)
{
    if (parameter.info.ControlKind() == Control::CheckBox) {
        form.addRow(MakeCheck(parameter.info.control, parameter.caption));
        return;
    }
    QLabel* caption = MakeNote(parameter.caption);
    caption->setFixedWidth(kCaptionWidth);
    form.addRow(caption, MakeField(parameter));
}

} // namespace

CUBPage::CUBPage(const s_fx2_device_model& model, QByteArray& map, QWidget* parent) : QWidget(parent)
{
    setObjectName("parameters");
    auto* column = new QVBoxLayout(this);
    QLabel* title = MakeLabel("deviceName", model.name);
    title->setStyleSheet("font-weight: bold");
    column->addWidget(title);

    std::vector<s_SDT_ParamInfo> rows;
    for (const ParameterGroup& group : model.groups) {
        auto* form = new QFormLayout;
        form->setRowWrapPolicy(QFormLayout::WrapLongRows);
        for (const PageParameter& parameter : group.parameters) {
            AddRow(*form, parameter);
            rows.push_back(parameter.info);
        }
        column->addWidget(MakeGroup(group.title, form));
    }
    column->addStretch();

    m_parameters.emplace(rows, s_SDT_table::Pages{{1, this}}, map);
    m_parameters->Load();
}

} // namespace FX2
