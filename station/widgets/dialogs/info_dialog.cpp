#include "station/widgets/dialogs/info_dialog.h"

#include "station/widgets/controls/text_panes.h"
#include "station/widgets/look.h"

namespace {

constexpr char kSmsHelpText[] =
    "\n Отправка сообщения на сотовый телефон в виде e-mail (на электронный адркс) или в виде SMS на телефонный номер."
    "\n\n У каждого адреса есть свой фильтр (кнопка \"фильтр\"): по адресу пересылаются только те сообщения объекта, "
    "которые в этом фильтре отмечены."
    "\n\n Текст SMS имеет вид:\n      _<номер> <текст из ватчера> <(дата и время)>"
    "\n\n Для отправки по e-mail компьютер должен быть подключён к интернету."
    "\n\n Для отправки на телефонный номер (8nnnnnnnnnn или +7nnnnnnnnnn) нужен модем. Он настраивается на "
    "сервере: Конфигуратор, СПРАВОЧНИКИ->Модемы."
    "\n\n Многие операторы сотовой связи умеют доставлять письма на телефон в виде SMS. Подключите эту услугу у "
    "оператора получателя, узнайте выданный для телефона почтовый адрес и укажите его вместо номера: тогда модем "
    "не понадобится.";

} // namespace

CInfoCopyableDialog::CInfoCopyableDialog(QWidget* owner, int mode)
    : CInfoCopyableDialog(owner, QString(mode == kSmsHelp ? kSmsHelpText : ""))
{
}

CInfoCopyableDialog::CInfoCopyableDialog(QWidget* owner, const QString& help) : FormDialog(owner, "info", "Помощь")
{
    auto* text = new CEditRO;
    text->setObjectName("text");
    text->setFont(SerifFont(16));
    text->setPlainText(help);
    Add(text, 1);
    Add(InRow({Stretch{}, MakeButton("close", "Закрыть", [this] { accept(); })}));
    resize(700, 460);
}
