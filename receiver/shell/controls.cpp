#include "receiver/shell/controls.h"

#include <QHeaderView>
#include <QTableView>
#include <QToolButton>
#include <QValidator>

namespace {

constexpr int kRowHeight = 17;
constexpr int kNominalDigitWidth = 6;

/// QIntValidator stops at 2^31 and lets signs and group separators through, which would then read as 0.
class NumberValidator final : public QValidator {
public:
    NumberValidator(quint32 maximum, QObject* parent) : QValidator(parent), m_maximum(maximum) {}

    State validate(QString& text, int&) const override
    {
        if (!std::ranges::all_of(text, [](QChar character) { return character >= '0' && character <= '9'; }))
            return Invalid;
        bool fits = false;
        const quint32 number = text.toUInt(&fits);
        return text.isEmpty() || (fits && number <= m_maximum) ? Acceptable : Invalid;
    }

private:
    const quint32 m_maximum;
};

} // namespace

QToolButton* MakeToolButton(const QString& objectName, const QString& text, const QString& toolTip)
{
    auto* button = MakeNamed<QToolButton>(objectName);
    button->setText(text);
    button->setToolTip(toolTip);
    return button;
}

QLineEdit* MakeNumberEdit(const QString& objectName, quint32 maximum)
{
    auto* edit = MakeNamed<QLineEdit>(objectName);
    edit->setValidator(new NumberValidator(maximum, edit));
    return edit;
}

QLineEdit* MakePortEdit(const QString& objectName)
{
    QLineEdit* edit = MakeNumberEdit(objectName, std::numeric_limits<quint16>::max());
    edit->setFixedWidth(edit->fontMetrics().horizontalAdvance("0000000000"));
    return edit;
}

void SetUpTable(QTableView& view)
{
    view.setStyleSheet("QTableView { selection-color: black; selection-background-color: #bbddff; }");
    view.setSelectionMode(QAbstractItemView::SingleSelection);
    view.setSelectionBehavior(QAbstractItemView::SelectRows);
    view.setWordWrap(false);
    // Or the view would group the digits of a port or an IMEI like those of an amount.
    view.setLocale(QLocale::c());
    view.verticalHeader()->hide();
    view.verticalHeader()->setMinimumSectionSize(kRowHeight);
    view.verticalHeader()->setDefaultSectionSize(kRowHeight);
    view.horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    view.horizontalHeader()->setHighlightSections(false);
}

void SetColumnWidth(QTableView& view, int column, int width)
{
    const int scaled = width * view.fontMetrics().horizontalAdvance('0') / kNominalDigitWidth;
    view.setColumnWidth(column, std::max({width, scaled, view.horizontalHeader()->sectionSizeHint(column)}));
}

QPixmap ReceiverImage(const QString& path)
{
    // The linker leaves a resource out of the program unless something names it.
    Q_INIT_RESOURCE(receiver_images);
    return QPixmap(path);
}

void SetStyleSheetIfChanged(QWidget& widget, const QString& styleSheet)
{
    if (widget.styleSheet() != styleSheet)
        widget.setStyleSheet(styleSheet);
}
