#include "receiver/shell/settings/code_table.h"

#include "receiver/settings/security_rule.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/settings/save_dialog.h"

#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <QToolButton>

namespace {

enum Column { kFromColumn, kToColumn, kColumnCount };

constexpr auto kFromTitle = "Код 'до'";
constexpr auto kToTitle = "Код 'после'";

class CodeDelegate final : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const override
    {
        QLineEdit* edit = MakeNumberEdit("code");
        edit->setParent(parent);
        return edit;
    }
};

/// Asks for one pair of codes.
class CDialog_post_replacecode_table_add final : public SaveDialog {
public:
    explicit CDialog_post_replacecode_table_add(QWidget* parent)
        : SaveDialog(parent, "CDialog_post_replacecode_table_add", "Добавление значения")
    {
        auto* fields = new QWidget;
        auto* grid = new QGridLayout(fields);
        grid->setContentsMargins({});
        grid->addWidget(new QLabel(kFromTitle), 0, kFromColumn);
        grid->addWidget(new QLabel(kToTitle), 0, kToColumn);
        grid->addWidget(m_from, 1, kFromColumn);
        grid->addWidget(m_to, 1, kToColumn);
        SetContent(fields);
        resize(222, 102);

        for (QLineEdit* edit : {m_from, m_to})
            connect(edit, &QLineEdit::returnPressed, this, &QDialog::accept);
    }

    quint32 From() const { return m_from->text().toUInt(); }
    quint32 To() const { return m_to->text().toUInt(); }

private:
    QLineEdit* const m_from = MakeNumberEdit("from");
    QLineEdit* const m_to = MakeNumberEdit("to");
};

} // namespace

CodeTableBox::CodeTableBox()
    : QGroupBox("включено"), m_table(MakeNamed<QTableWidget>("post_replacecode_table", 0, kColumnCount))
{
    setObjectName("post_replacecode_ison");
    setCheckable(true);
    m_table->setHorizontalHeaderLabels({kFromTitle, kToTitle});
    m_table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_table->setItemDelegate(new CodeDelegate(m_table));

    QToolButton* add = MakeToolButton("post_replacecode_table_add_one", "добавить значение");
    QToolButton* remove = MakeToolButton("post_replacecode_table_del_one", "удалить значение");
    connect(add, &QToolButton::clicked, this, &CodeTableBox::AddPair);
    connect(remove, &QToolButton::clicked, this, &CodeTableBox::DeleteCurrentPair);

    auto* grid = new QGridLayout(this);
    grid->addWidget(add, 0, 0);
    grid->addWidget(remove, 0, 1);
    grid->addWidget(m_table, 1, 0, 1, 3);
    grid->setColumnStretch(2, 1);
}

void CodeTableBox::Show(const s_cid_user_converter& converter)
{
    setChecked(converter.m_ison);
    m_table->clearContents();
    m_table->setRowCount(converter.m_code_from_to.size());
    for (int row = 0; const auto& [from, to] : converter.m_code_from_to.toStdMap()) {
        m_table->setItem(row, kFromColumn, new QTableWidgetItem(QString::number(from)));
        m_table->setItem(row++, kToColumn, new QTableWidgetItem(QString::number(to)));
    }
}

s_cid_user_converter CodeTableBox::Converter() const
{
    s_cid_user_converter converter{.m_ison = isChecked()};
    for (int row = 0; row < m_table->rowCount(); ++row)
        converter.m_code_from_to[CodeAt(row, kFromColumn)] = CodeAt(row, kToColumn);
    return converter;
}

/// A cell that is still being typed in counts: the buttons take no focus, so a click on them ends no edit.
quint32 CodeTableBox::CodeAt(int row, int column) const
{
    const auto* editor = qobject_cast<QLineEdit*>(m_table->cellWidget(row, column));
    return (editor ? editor->text() : m_table->item(row, column)->text()).toUInt();
}

void CodeTableBox::AddPair()
{
    CDialog_post_replacecode_table_add dialog(this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    s_cid_user_converter converter = Converter();
    converter.m_code_from_to[dialog.From()] = dialog.To();
    Show(converter);
}

void CodeTableBox::DeleteCurrentPair()
{
    const int row = m_table->currentRow();
    s_cid_user_converter converter = Converter();
    if (row >= 0)
        converter.m_code_from_to.remove(CodeAt(row, kFromColumn));
    Show(converter);
    m_table->setCurrentCell(row, kFromColumn);
}
