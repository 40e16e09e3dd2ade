#include "station/widgets/form_kit.h"

#include "station/widgets/look.h"

#include <QAction>
#include <QPlainTextEdit>
#include <QRegularExpressionValidator>
#include <QScrollArea>
#include <QScrollBar>

#include <algorithm>

namespace {

constexpr int kMostDigits = 18; // always fits 64 bits
constexpr int kNarrowestNumber = 4;
constexpr int kFieldPadding = 16;
constexpr int kLogFontPixels = 13;

template <class Widget>
Widget* Named(Widget* widget, const QString& name)
{
    widget->setObjectName(name);
    return widget;
}

template <class Button>
Button* MakeToggle(const QString& name, const QString& caption, bool checked)
{
    auto* button = Named(new Button(caption), name);
    button->setChecked(checked);
    return button;
}

template <class Box>
Box* MakeBox(const std::vector<LayoutItem>& items)
{
    auto* box = new Box;
    for (const auto& item : items)
        AddToLayout(box, item);
    return box;
}

/// Takes back the part of the last input that made the text too long.
void CutExcess(QPlainTextEdit* box, int maxLength)
{
    const int excess = box->toPlainText().size() - maxLength;
    if (excess <= 0)
        return;
    QTextCursor cursor = box->textCursor();
    if (cursor.position() < excess)
        cursor.movePosition(QTextCursor::End);
    cursor.setPosition(cursor.position() - excess, QTextCursor::KeepAnchor);
    cursor.removeSelectedText();
}

/// Also takes a number that is pasted with the line end of its table cell.
class NumberValidator : public QRegularExpressionValidator {
public:
    using QRegularExpressionValidator::QRegularExpressionValidator;

    State validate(QString& input, int& position) const override
    {
        // A blank alone is a slip of the space bar, which must not empty the field. Blanks in front are no number
        // either: of " 130" a field for three characters gets " 13".
        while (input.size() > 1 && input.back().isSpace())
            input.chop(1);
        position = std::min<int>(position, input.size());
        return QRegularExpressionValidator::validate(input, position);
    }
};

class ScrolledControls : public QScrollArea {
public:
    explicit ScrolledControls(QLayout* content)
    {
        auto* controls = new QWidget;
        controls->setLayout(content);
        content->setContentsMargins({});
        setWidget(controls);
        controls->setAutoFillBackground(false);
        viewport()->setAutoFillBackground(false);
        setWidgetResizable(true);
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
    }

    QSize sizeHint() const override { return WithBar(widget()->sizeHint()); }

    QSize minimumSizeHint() const override
    {
        return {WithBar(widget()->minimumSizeHint()).width(), QScrollArea::minimumSizeHint().height()};
    }

private:
    QSize WithBar(const QSize& size) const { return size + QSize(verticalScrollBar()->sizeHint().width(), 0); }
};

} // namespace

NumberField::NumberField(const QString& name, qint64 minimum, qint64 maximum, QWidget* parent)
    : QLineEdit(parent), m_minimum(minimum), m_maximum(maximum)
{
    setObjectName(name);
    const QString pattern = QString("%1[0-9]{0,%2}").arg(minimum < 0 ? "-?" : "").arg(kMostDigits);
    setValidator(new NumberValidator(QRegularExpression(pattern), this));
    const int digits =
        std::max<qsizetype>({kNarrowestNumber, QString::number(minimum).size(), QString::number(maximum).size()});
    setFixedWidth(fontMetrics().horizontalAdvance(QString(digits, '0')) + kFieldPadding);
}

void NumberField::SetValue(qint64 value)
{
    setText(QString::number(value));
}

std::optional<qint64> NumberField::Value() const
{
    bool isNumber = false;
    const qint64 value = text().toLongLong(&isNumber);
    if (!isNumber || value < m_minimum || value > m_maximum)
        return std::nullopt;
    return value;
}

qint64 NumberField::Clamped() const
{
    return std::clamp(text().toLongLong(), m_minimum, m_maximum);
}

QLineEdit* MakeEdit(const QString& name, int maxLength, const QString& text)
{
    auto* edit = Named(new QLineEdit, name);
    if (maxLength > 0)
        edit->setMaxLength(maxLength);
    edit->setText(text);
    // What is copied from a table or a letter often ends in a line end. Nobody sees it here, and no server knows it.
    QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString& typed) {
        if (typed.endsWith('\n'))
            edit->setText(typed.trimmed());
    });
    return edit;
}

QLineEdit* MakePasswordEdit(const QString& name, int maxLength)
{
    auto* edit = MakeEdit(name, maxLength);
    edit->setEchoMode(QLineEdit::Password);
    return edit;
}

QPlainTextEdit* MakeTextBox(const QString& name, int maxLength)
{
    auto* box = Named(new QPlainTextEdit, name);
    box->setTabChangesFocus(true);
    if (maxLength > 0)
        QObject::connect(box, &QPlainTextEdit::textChanged, box, [box, maxLength] { CutExcess(box, maxLength); });
    return box;
}

QPlainTextEdit* MakeLogPane(const QString& name)
{
    auto* pane = MakeTextBox(name);
    pane->setReadOnly(true);
    pane->setUndoRedoEnabled(false);
    pane->setFont(MonoFont(kLogFontPixels));
    return pane;
}

QCheckBox* MakeCheck(const QString& name, const QString& caption, bool checked)
{
    return MakeToggle<QCheckBox>(name, caption, checked);
}

QRadioButton* MakeRadio(const QString& name, const QString& caption, bool checked)
{
    return MakeToggle<QRadioButton>(name, caption, checked);
}

QPushButton* MakeButton(const QString& name, const QString& caption, std::function<void()> onClick)
{
    auto* button = Named(new QPushButton(caption), name);
    button->setAutoDefault(false);
    if (onClick)
        QObject::connect(button, &QPushButton::clicked, button, std::move(onClick));
    return button;
}

QPushButton* MakeSmallButton(const QString& name, const QString& caption, std::function<void()> onClick)
{
    auto* button = MakeButton(name, caption, std::move(onClick));
    const int captionWidth = button->fontMetrics().horizontalAdvance(caption) + kFieldPadding;
    button->setFixedWidth(std::max(button->sizeHint().height(), captionWidth));
    return button;
}

QComboBox* MakeCombo(const QString& name, const std::vector<ComboEntry>& entries)
{
    auto* combo = Named(new QComboBox, name);
    for (const auto& entry : entries)
        combo->addItem(entry.text, entry.data);
    return combo;
}

QLabel* MakeLabel(const QString& name, const QString& text)
{
    auto* label = Named(new QLabel, name);
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    return label;
}

QLabel* MakeNote(const QString& text)
{
    auto* label = MakeLabel("note", text);
    label->setWordWrap(true);
    return label;
}

QAction* AddCommand(QWidget* menu, const QString& name, const QString& caption, std::function<void()> onTrigger)
{
    auto* action = Named(new QAction(caption, menu), name);
    if (onTrigger)
        QObject::connect(action, &QAction::triggered, menu, std::move(onTrigger));
    menu->addAction(action);
    return action;
}

qint64 ComboGetSelectedItemData(const QComboBox* combo)
{
    return combo ? combo->currentData().toLongLong() : 0;
}

void ComboSelectByItemData(QComboBox* combo, qint64 value)
{
    if (combo)
        combo->setCurrentIndex(combo->findData(value));
}

void FillBalanceScheduleCombo(QComboBox* combo, int selected)
{
    const QStringList days{"никогда",   "раз в сутки", "в понедельник", "во вторник",   "в среду",
                           "в четверг", "в пятницу",   "в субботу",     "в воскресенье"};
    combo->clear();
    for (const QString& day : days)
        combo->addItem(day, combo->count());
    combo->setCurrentIndex(std::max(0, combo->findData(selected)));
}

void AddToLayout(QBoxLayout* layout, const LayoutItem& item, int stretch)
{
    if (const auto* widget = std::get_if<QWidget*>(&item))
        layout->addWidget(*widget, stretch);
    else if (const auto* inner = std::get_if<QLayout*>(&item))
        layout->addLayout(*inner, stretch);
    else if (const auto* text = std::get_if<QString>(&item))
        layout->addWidget(MakeLabel({}, *text), stretch);
    else
        layout->addStretch(1);
}

QHBoxLayout* InRow(const std::vector<LayoutItem>& items)
{
    return MakeBox<QHBoxLayout>(items);
}

QVBoxLayout* InColumn(const std::vector<LayoutItem>& items)
{
    return MakeBox<QVBoxLayout>(items);
}

QFormLayout* FormRows(const std::vector<FormRow>& rows)
{
    auto* form = new QFormLayout;
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    const auto add = [form](const QString& label, auto* field) {
        if (label.isEmpty())
            form->addRow(field);
        else
            form->addRow(MakeLabel({}, label), field);
    };
    for (const auto& [label, field] : rows) {
        if (const auto* widget = std::get_if<QWidget*>(&field))
            add(label, *widget);
        else
            add(label, InRow({field}));
    }
    return form;
}

QGroupBox* MakeGroup(const QString& title, QLayout* content)
{
    auto* group = new QGroupBox(title);
    group->setLayout(content);
    return group;
}

QWidget* MakeScrolled(QLayout* content)
{
    return new ScrolledControls(content);
}
