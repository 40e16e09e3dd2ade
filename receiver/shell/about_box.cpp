#include "receiver/shell/about_box.h"

#include "receiver/shell/controls.h"

#include <QDateTime>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLocale>

void ShowAboutBox(QWidget& parent)
{
    auto* box = MakeNamed<QDialog>("AboutBox", &parent);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    box->setWindowTitle("О программе");

    auto* logo = MakeNamed<QLabel>("label_2");
    logo->setPixmap(ReceiverImage(":/img/logo.png"));

    const QString text = "<p></p><p>%1</p><p>Версия: %2</p><p>Дата  : %3</p><p>Время : %4<br></p><p>%1</p>";
    const QDateTime built = QDateTime::fromString(ZORVAN_SOURCE_DATE "Z", Qt::ISODate);
    auto* info = MakeNamed<QLabel>(
        "info_label",
        text.arg(kMakerName, ZORVAN_VERSION, QLocale::c().toString(built, "MMM dd yyyy"), built.toString("HH:mm:ss")));
    info->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    info->setWordWrap(true);
    info->setMinimumWidth(200);

    auto* buttons = MakeNamed<QDialogButtonBox>("buttonBox", QDialogButtonBox::Ok);
    QObject::connect(buttons, &QDialogButtonBox::accepted, box, &QDialog::accept);

    auto* layout = new QGridLayout(box);
    layout->setHorizontalSpacing(16);
    layout->addWidget(logo, 0, 0, Qt::AlignTop);
    layout->addWidget(info, 0, 1);
    layout->addWidget(buttons, 1, 0, 1, 2);
    box->show();
}
