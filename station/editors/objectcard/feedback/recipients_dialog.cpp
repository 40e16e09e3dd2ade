#include "station/editors/objectcard/feedback/recipients_dialog.h"

#include "station/editors/filter/filter_dialog.h"
#include "station/editors/notifications/send_way_lists.h"
#include "station/editors/objectcard/card_fields.h"
#include "station/widgets/dialogs/info_dialog.h"
#include "station/widgets/prompts.h"

#include <QGridLayout>

namespace {

enum GridColumns { kUsed, kAddress, kWay, kFilter, kUser };

constexpr qint32 kLargestUser = std::numeric_limits<qint32>::max();

} // namespace

CEditListDlg_SMSHTTPSERV::CEditListDlg_SMSHTTPSERV(QWidget* parent, s_ObjFeedbackProps& props,
                                                   const s_SendWaysSetts& ways)
    : FormDialog(parent, "recipients", "Параметры отправки СМС"), m_props(props), m_ways(ways),
      m_on(MakeCheck(
          "on", "ВКЛЮЧЕНА автоматическая передача сообщений на адрес электронной почты или номер сотового телефона",
          props.Has(kFbckNotificationsOn))),
      m_technician(MakeCheck("technician", "Передавать сообщения на почтовый адрес или телефон техника",
                             props.Has(kFbckNotifyTechnician)))
{
    IgnoreEnter();
    auto* grid = new QGridLayout;
    grid->addWidget(MakeLabel({}, "Адрес или номер телефона"), 0, kAddress, Qt::AlignBottom);
    grid->addWidget(MakeLabel({}, "Способ отправки сообщений"), 0, kWay, Qt::AlignBottom);
    grid->addWidget(MakeLabel({}, "Номер пользователя\n(если не 0)"), 0, kUser);
    grid->setColumnStretch(kAddress, 1);
    grid->setColumnStretch(kWay, 1);
    for (int index = 0; index < kRecipientCount; ++index)
        AddRecipient(*grid, index);

    QLabel* note = MakeNote("При указании номера пользователя, по адресу будут пересылаться только те сообщения, "
                            "в которых этот номер пользователя есть");
    QGroupBox* recipients = MakeGroup("Получатели", InColumn({grid, note, m_technician}));
    recipients->setEnabled(m_on->isChecked());
    connect(m_on, &QCheckBox::toggled, recipients, &QWidget::setEnabled);

    Add(m_on);
    Add(recipients);
    Add(Stretch{});
    const auto help = [this] { CInfoCopyableDialog(this, CInfoCopyableDialog::kSmsHelp).exec(); };
    AddOkCancel("Сохранить", "Отмена", {MakeButton("help", "помощь", help)});
    OkButton()->setDefault(false);
    resize(sizeHint().expandedTo({900, 0}));
}

void CEditListDlg_SMSHTTPSERV::AddRecipient(QGridLayout& grid, int index)
{
    AutoSendRecipient& recipient = m_props.recipients[index];
    const QString suffix = QString::number(index + 1);
    const RecipientFields& fields = m_recipients[index] = {
        MakeCheck("used" + suffix, "вкл.", m_props.Has(s_ObjFeedbackProps::RecipientFlag(index))),
        MakeEdit("address" + suffix, AutoSendRecipient::kAddressLength, recipient.address), MakeCombo("way" + suffix),
        MakeNumberField("user" + suffix, 0, kLargestUser, recipient.userNumber)};
    m_a_SendWays_FillCombo(m_ways, fields.way, {recipient.wayGuid});

    const int row = index + 1;
    grid.addWidget(fields.used, row, kUsed);
    grid.addWidget(fields.address, row, kAddress);
    grid.addWidget(fields.way, row, kWay);
    grid.addWidget(
        MakeButton("filter" + suffix, "фильтр", [this, &recipient] { EditMessageFilter(this, recipient.filter); }), row,
        kFilter);
    grid.addWidget(fields.user, row, kUser);
}

bool CEditListDlg_SMSHTTPSERV::Apply()
{
    m_props.Set(kFbckNotificationsOn, m_on->isChecked());
    m_props.Set(kFbckNotifyTechnician, m_technician->isChecked());
    QStringList remarks;
    QString advice;
    for (int index = 0; index < kRecipientCount; ++index) {
        const RecipientFields& fields = m_recipients[index];
        AutoSendRecipient& recipient = m_props.recipients[index];
        m_props.Set(s_ObjFeedbackProps::RecipientFlag(index), fields.used->isChecked());
        recipient.SetAddress(fields.address->text().trimmed());
        recipient.userNumber = qint32(fields.user->Clamped());
        recipient.SetKnownWay(m_a_SendWays_GetGuidOfComboSelection(m_ways, fields.way), m_ways);
        if (!m_on->isChecked() || !fields.used->isChecked())
            continue;
        if (recipient.filter == s_MessFilter())
            remarks += "Фильтр пуст, получателю не придёт ничего: " + recipient.address;
        const auto way = m_a_SendWays_ResolveWayForAddress(m_ways, recipient.wayGuid, recipient.address);
        // A mail server of one's own may stand under a name without a dot.
        if (!way || (way->m_sendtype == SendType::Mail) != recipient.address.contains('@')) {
            remarks += "Нет способа отправки по адресу: " + recipient.address;
            advice = "\n\nТелефон вводят без пробелов и дефисов. Способы задают на странице «Почта и SMS».";
        } else if (m_a_IsMistypedMobile(recipient.address))
            remarks += "Проверьте количество цифр в номере: " + recipient.address;
    }
    if (!remarks.isEmpty())
        ShowInfo(this, remarks.join("\n") + advice);
    return true;
}
