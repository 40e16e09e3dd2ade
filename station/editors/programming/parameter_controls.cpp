#include "station/editors/programming/parameter_controls.h"

#include "station/devices/programming/parameter_errors.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/form_kit.h"

#include <QRegularExpressionValidator>

#include <memory>

namespace {

using Type = s_SDT_ParamInfo::Type;
using Control = s_SDT_ParamInfo::Control;

/// The text of a placeholder, and the marks in it.
class PlaceholderText {
public:
    explicit PlaceholderText(const QWidget& placeholder) : m_text(placeholder.property("text").toString()) {}

    bool Has(const char* mark) const { return m_text.contains(mark); }
    QString Plain() const { return QString(m_text).remove(QRegularExpression("<(ws_[hd]|ss_s|es_[np])>")); }

private:
    QString m_text;
};

QLineEdit* MakeParameterEdit(const s_SDT_ParamInfo& info, const PlaceholderText& text)
{
    QLineEdit* edit = text.Has("<es_p>") ? MakePasswordEdit(info.control) : MakeEdit(info.control);
    edit->setText(text.Plain());
    if (info.type == Type::Decimal || info.type == Type::Bcd || text.Has("<es_n>"))
        edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), edit));
    return edit;
}

/// Null for a control that only its page can make.
QWidget* MakeControl(const s_SDT_ParamInfo& info, const PlaceholderText& text)
{
    switch (info.ControlKind()) {
    case Control::CheckBox:
        return MakeCheck(info.control, text.Plain());
    case Control::Edit:
        return MakeParameterEdit(info, text);
    case Control::Combo: {
        QComboBox* combo = MakeCombo(info.control);
        if (!text.Plain().isEmpty())
            combo->addItem(text.Plain());
        return combo;
    }
    case Control::Cells: {
        QFrame* frame = MakeFramedCells(info.control);
        if (text.Has("<ss_s>")) {
            frame->setFrameShape(QFrame::Panel);
            frame->setFrameShadow(QFrame::Sunken);
        }
        return frame;
    }
    case Control::Own:
        break;
    }
    return nullptr;
}

bool ReplacePlaceholder(const s_SDT_ParamInfo& info, QWidget* placeholder)
{
    const PlaceholderText text(*placeholder);
    QWidget* made = MakeControl(info, text);
    if (!made)
        return false;
    QWidget* parent = placeholder->parentWidget();
    made->setParent(parent);
    made->setGeometry(placeholder->geometry());
    if (parent->layout())
        delete parent->layout()->replaceWidget(placeholder, made);
    made->setVisible(!text.Has("<ws_h>"));
    made->setEnabled(!text.Has("<ws_d>"));
    delete placeholder;
    return true;
}

ParameterControl CheckControl(QCheckBox* check)
{
    return {check, [check](const ParameterValue& value) { check->setChecked(std::get<quint64>(value) != 0); },
            [check] { return quint64(check->isChecked()); }};
}

ParameterControl EditControl(QLineEdit* edit, const s_SDT_ParamInfo& info)
{
    return {edit, [edit, info](const ParameterValue& value) { edit->setText(info.ToText(value)); },
            [edit, info] { return info.FromText(edit->text()); }};
}

ParameterControl ComboControl(QComboBox* combo)
{
    const auto show = [combo](const ParameterValue& value) {
        const quint64 index = std::get<quint64>(value);
        const QSignalBlocker notTheOperator(combo);
        combo->setCurrentIndex(index < quint64(combo->count()) ? int(index) : -1);
    };
    const auto value = [combo] {
        return combo->currentIndex() < 0 ? std::nullopt : std::optional<ParameterValue>(quint64(combo->currentIndex()));
    };
    return {combo, show, value};
}

/// Cells cannot show every value (two bits have three choices), so they give back what they got until it is changed.
ParameterControl CellsControl(CChecksStaticVyx* cells, const s_SDT_ParamInfo& info)
{
    struct Shown {
        quint64 given = 0;
        quint32 inCells = 0;
    };
    cells->Configure(int(info.type), info.bits, info.flags);
    const auto shown = std::make_shared<Shown>();
    const auto show = [cells, shown](const ParameterValue& value) {
        cells->SetValue(quint32(std::get<quint64>(value)));
        *shown = {std::get<quint64>(value), cells->GetValue()};
    };
    const auto value = [cells, shown] {
        if (const quint32 inCells = cells->GetValue(); inCells != shown->inCells)
            *shown = {inCells, inCells};
        return shown->given;
    };
    return {cells, show, value};
}

Result<ParameterControl> OwnControl(QWidget* widget, CVirtualParentForControls* own, const s_SDT_ParamInfo& info)
{
    if (const Status configured = own->Configure(info); !configured)
        return Failure{configured.Reason()};
    return ParameterControl{widget, [own](const ParameterValue& value) { own->SetValue(value); },
                            [own] { return own->GetValue(); }};
}

} // namespace

Result<ParameterControl> AttachControl(const s_SDT_ParamInfo& info, QWidget& page)
{
    if (info.Has(s_SDT_ParamInfo::MadeAnew)) {
        auto* placeholder = page.findChild<QWidget*>(info.control);
        if (!placeholder || !ReplacePlaceholder(info, placeholder))
            return ParameterFailure(ParameterError::NoSuchControl);
    }

    auto* widget = page.findChild<QWidget*>(info.control);
    const Control kind = info.ControlKind();
    if (auto* check = qobject_cast<QCheckBox*>(widget); check && kind == Control::CheckBox)
        return CheckControl(check);
    if (auto* edit = qobject_cast<QLineEdit*>(widget); edit && kind == Control::Edit)
        return EditControl(edit, info);
    if (auto* combo = qobject_cast<QComboBox*>(widget); combo && kind == Control::Combo)
        return ComboControl(combo);
    if (auto* cells = qobject_cast<CChecksStaticVyx*>(widget); cells && kind == Control::Cells)
        return CellsControl(cells, info);
    if (auto* own = dynamic_cast<CVirtualParentForControls*>(widget); own && kind == Control::Own)
        return OwnControl(widget, own, info);
    return ParameterFailure(ParameterError::NoSuchControl);
}

QFrame* MakeFramedCells(const QString& name)
{
    auto* cells = new CChecksStaticVyx;
    cells->setObjectName(name);
    auto* frame = new QFrame;
    frame->setFrameShape(QFrame::Box);
    frame->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    frame->setLayout(InRow({cells}));
    frame->layout()->setContentsMargins({});
    return frame;
}
