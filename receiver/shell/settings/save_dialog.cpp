#include "receiver/shell/settings/save_dialog.h"

#include "receiver/shell/controls.h"

#include <QBoxLayout>
#include <QPushButton>

SaveDialog::SaveDialog(QWidget* parent, const QString& objectName, const QString& title) : QDialog(parent)
{
    setObjectName(objectName);
    setWindowTitle(title);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
}

void SaveDialog::SetContent(QWidget* content)
{
    auto* cancel = MakeNamed<QPushButton>("bn_cancel", "отмена");
    auto* save = MakeNamed<QPushButton>("bn_save", "сохранить");
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QPushButton* button : {cancel, save}) {
        button->setFocusPolicy(Qt::NoFocus);
        button->setAutoDefault(false);
        buttons->addWidget(button);
    }

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(content);
    layout->addLayout(buttons);
}
