#include "station/widgets/form_dialog.h"

#include "station/widgets/prompts.h"
#include "station/widgets/window_layout.h"

#include <QKeyEvent>
#include <QMenuBar>

FormDialog::FormDialog(QWidget* parent, const QString& name, const QString& title)
    : QDialog(parent), m_column(new QVBoxLayout(this))
{
    setObjectName(name);
    setWindowTitle(title);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
}

void FormDialog::Add(const LayoutItem& item, int stretch)
{
    AddToLayout(m_column, item, stretch);
}

void FormDialog::AddOkCancel(const QString& okCaption, const QString& cancelCaption,
                             const std::vector<LayoutItem>& leading)
{
    m_ok = MakeButton("ok", okCaption, [this] { accept(); });
    auto* row = InRow(leading);
    row->addStretch(1);
    row->addWidget(m_ok);
    row->addWidget(MakeButton("cancel", cancelCaption, [this] { reject(); }));
    Add(row);
    m_ok->setDefault(true);
}

QMenuBar* FormDialog::MenuBar()
{
    if (!m_menuBar) {
        m_menuBar = new QMenuBar(this);
        m_menuBar->setNativeMenuBar(false);
        m_column->setMenuBar(m_menuBar);
    }
    return m_menuBar;
}

void FormDialog::accept()
{
    if (Apply())
        QDialog::accept();
}

bool FormDialog::Refuse(QWidget* field, const QString& problem)
{
    ShowInfo(this, problem);
    if (auto* edit = qobject_cast<QLineEdit*>(field))
        edit->selectAll();
    if (field)
        field->setFocus();
    return false;
}

void FormDialog::keyPressEvent(QKeyEvent* event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if ((enter && m_ignoresEnter) || (event->key() == Qt::Key_Escape && m_ignoresEscape))
        return;
    QDialog::keyPressEvent(event);
}

void FormDialog::showEvent(QShowEvent* event)
{
    if (!event->spontaneous())
        ShrinkToScreen(*this);
    QDialog::showEvent(event);
}
