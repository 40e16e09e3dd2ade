#include "station/editors/notifications/send_way_dialog.h"

#include "common/text/format_text.h"
#include "station/core/text/text_helpers.h"
#include "station/notify/notifier.h"
#include "station/notify/sendways/sms_providers.h"
#include "station/widgets/dialogs/entry_dialogs.h"
#include "station/widgets/prompts.h"

#include <QButtonGroup>

namespace {

// The widths of the columns of SMSWAYS_LIST.
constexpr int kNameLength = 255;
constexpr int kShortTextLength = 512;
constexpr int kLongTextLength = 1024;

constexpr int kMailPasswordLength = 100;
constexpr int kDialogWidth = 620;

template <typename Enum>
struct RadioChoice {
    const char* name;
    const char* caption;
    Enum value;
};

/// Appends the radio buttons to `group`, each with its value as id, and returns them in a row.
template <typename Enum>
QLayout* RadioRow(QButtonGroup* group, Enum current, std::initializer_list<RadioChoice<Enum>> choices)
{
    QHBoxLayout* row = InRow({});
    for (const auto& [name, caption, value] : choices) {
        QRadioButton* radio = MakeRadio(name, caption, value == current);
        group->addButton(radio, int(value));
        row->addWidget(radio);
    }
    row->addStretch();
    return row;
}

template <typename Enum>
Enum CheckedValue(const QButtonGroup* group)
{
    return Enum(std::max(group->checkedId(), 0));
}

/// A provider that is no longer offered stays available to the way that has it.
void m_a_SmsProviders_FillCombo(QComboBox* combo, qint32 current)
{
    for (const qint32 provider : kOfferedSmsProviders)
        combo->addItem(m_a_SmsProviderName(provider), provider);
    if (std::ranges::count(kOfferedSmsProviders, current) == 0)
        combo->addItem(m_a_SmsProviderName(current), current);
    ComboSelectByItemData(combo, current);
}

/// An empty caption hides the row. It keeps its place, so that nothing jumps: Qt 6 would give that away if the label
/// were hidden too.
void CaptionFormRow(QFormLayout* rows, QWidget* field, const QString& caption)
{
    QSizePolicy policy = field->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    field->setSizePolicy(policy);
    field->setHidden(caption.isEmpty());
    static_cast<QLabel*>(rows->labelForField(field))->setText(caption);
}

QString TestMessageText()
{
    const QDateTime now = platform::LocalNow();
    return FormatText("Тестовое SMS от Zorvan3+ (%02u %s %02u:%02u)", now.date().day(),
                      MonthShortName(now.date().month()), now.time().hour(), now.time().minute());
}

} // namespace

CSmsOrMailWay_Dialog::CSmsOrMailWay_Dialog(QWidget* parent, const s_SendWay& way, Notifier& notifier)
    : FormDialog(parent, "sendWay", "Способ отправки сообщений "), m_way(way), m_notifier(notifier)
{
    Add(MakeGeneralRows());
    Add(m_smsGroup = MakeSmsGroup());
    Add(m_mailGroup = MakeMailGroup());
    AddOkCancel("Применить");
    setMinimumWidth(kDialogWidth);

    connect(m_sendType, &QButtonGroup::idToggled, this, &CSmsOrMailWay_Dialog::UpdateControls);
    connect(m_provider, &QComboBox::currentIndexChanged, this, &CSmsOrMailWay_Dialog::UpdateControls);
    UpdateControls();
}

s_SendWay CSmsOrMailWay_Dialog::Way() const
{
    s_SendWay way = m_way;
    way.SetCaption(m_name->text());
    way.SetIsOn(m_on->isChecked());
    way.m_sendtype = CheckedValue<SendType>(m_sendType);

    way.m_sms_setts.m_provider = qint32(ComboGetSelectedItemData(m_provider));
    way.m_sms_setts.m_Naming = m_naming->text();
    way.m_sms_setts.m_user = m_smsLogin->text();
    way.m_sms_setts.m_userpass = m_smsPassword->text();

    way.m_mail_setts.m_mailsets_SMTP_SECURITY_TYPE = CheckedValue<SmtpSecurity>(m_security);
    way.m_mail_setts.m_MailServer = m_mailServer->text().trimmed();
    way.m_mail_setts.m_MailPort = quint16(m_mailPort->Clamped());
    way.m_mail_setts.m_MailLogin = m_mailLogin->text().trimmed();
    way.m_mail_setts.m_MailSubject = m_mailSubject->text();
    return way;
}

void CSmsOrMailWay_Dialog::done(int result)
{
    m_notifier.SetWayUnderTest({});
    FormDialog::done(result);
}

bool CSmsOrMailWay_Dialog::Apply()
{
    return !m_mailGroup->isEnabled() || CheckMailPort();
}

QLayout* CSmsOrMailWay_Dialog::MakeGeneralRows()
{
    m_name = MakeEdit("name", kNameLength, m_way.GetDisplayName());
    m_on = MakeCheck("on", "Включен", m_way.IsOn());
    m_sendType = new QButtonGroup(this);
    QLayout* types =
        RadioRow(m_sendType, m_way.m_sendtype, {{"sms", "СМС", SendType::Sms}, {"mail", "ПОЧТА", SendType::Mail}});
    return FormRows({{"Название", InRow({m_name, m_on})}, {"Тип", types}});
}

QGroupBox* CSmsOrMailWay_Dialog::MakeSmsGroup()
{
    const s_SmsProviderSetts& setts = m_way.m_sms_setts;
    m_provider = MakeCombo("provider");
    m_a_SmsProviders_FillCombo(m_provider, setts.m_provider);
    m_naming = MakeEdit("naming", kLongTextLength, setts.m_Naming);
    m_smsLogin = MakeEdit("smsLogin", kShortTextLength, setts.m_user);
    m_smsPassword = MakePasswordEdit("smsPassword", kLongTextLength);
    m_smsPassword->setText(setts.m_userpass);
    m_testPhone = MakeEdit("testPhone");

    QPushButton* test = MakeButton("testSms", "Отправить тестовое сообщение на номер:", [this] { TestSms(); });
    m_smsRows = FormRows({{"Провайдер", m_provider},
                          {"отправитель", m_naming},
                          {"логин", m_smsLogin},
                          {"идентификатор", m_smsPassword},
                          {"", InRow({test, m_testPhone})}});
    QWidget* passwordLabel = m_smsRows->labelForField(m_smsPassword);
    passwordLabel->setObjectName("smsPasswordLabel");
    passwordLabel->setMinimumWidth(passwordLabel->sizeHint().width());
    return MakeGroup("СМС", m_smsRows);
}

QGroupBox* CSmsOrMailWay_Dialog::MakeMailGroup()
{
    const s_MailSetts& setts = m_way.m_mail_setts;
    m_security = new QButtonGroup(this);
    QLayout* security = RadioRow(m_security, setts.m_mailsets_SMTP_SECURITY_TYPE,
                                 {{"securityOff", "отключена", SmtpSecurity::None},
                                  {"securityTls", "TLS", SmtpSecurity::StartTls},
                                  {"securitySsl", "SSL", SmtpSecurity::Tls}});
    m_mailServer = MakeEdit("mailServer", kLongTextLength, setts.m_MailServer);
    m_mailPort = new NumberField("mailPort", 0, std::numeric_limits<quint16>::max());
    m_mailPort->SetValue(setts.m_MailPort);
    m_mailLogin = MakeEdit("mailLogin", kShortTextLength, setts.m_MailLogin);
    m_mailSubject = MakeEdit("mailSubject", kShortTextLength, setts.m_MailSubject);
    m_testAddress = MakeEdit("testAddress");

    QPushButton* password = MakeButton("mailPassword", "ввод пароля аккаунта", [this] { EnterMailPassword(); });
    QPushButton* test = MakeButton("testMail", "Отправить тестовое сообщение на адрес:", [this] { TestMail(); });
    return MakeGroup("Почта",
                     FormRows({{"Тип защиты", security},
                               {"SMTP-сервер", m_mailServer},
                               {"Порт сервера", m_mailPort},
                               {"Логин (адрес)", m_mailLogin},
                               {"Тема письма", m_mailSubject},
                               {"Пароль", InRow({password, Stretch{}})},
                               {"", MakeLabel("passwordNote", "Введённый ранее пароль нельзя посмотреть, его можно "
                                                              "только ввести заново.")},
                               {"", InRow({test, m_testAddress})}}));
}

void CSmsOrMailWay_Dialog::UpdateControls()
{
    const s_SendWay way = Way();
    const bool sms = way.m_sendtype == SendType::Sms;
    m_smsGroup->setEnabled(sms);
    m_mailGroup->setEnabled(way.m_sendtype == SendType::Mail);

    const bool hasAccount = sms && IsHttpSmsProvider(way.m_sms_setts.m_provider);
    const bool byIdentifier = way.m_sms_setts.m_provider == kSmsProviderGateway;
    CaptionFormRow(m_smsRows, m_naming, hasAccount ? "отправитель" : "");
    CaptionFormRow(m_smsRows, m_smsLogin, hasAccount && !byIdentifier ? "логин" : "");
    CaptionFormRow(m_smsRows, m_smsPassword, !hasAccount ? "" : byIdentifier ? "идентификатор" : "пароль");
}

void CSmsOrMailWay_Dialog::EnterMailPassword()
{
    if (const auto password = AskString(this, {}, "Пароль", kMailPasswordLength, CGetStringDialog::Mode::Masked))
        m_way.m_mail_setts.SetPassword(*password);
}

void CSmsOrMailWay_Dialog::TestSms()
{
    if (m_a_IsPhoneNumber(m_testPhone->text()))
        SendTest(m_testPhone->text());
    else
        Refuse(m_testPhone, "Введён некорректный телефонный номер");
}

void CSmsOrMailWay_Dialog::TestMail()
{
    if (!m_a_IsEmailAddress(m_testAddress->text()))
        Refuse(m_testAddress, "Введён некорректный почтовый адрес");
    else if (CheckMailPort())
        SendTest(m_testAddress->text());
}

void CSmsOrMailWay_Dialog::SendTest(const QString& address)
{
    s_SendWay tested = Way();
    tested.SetCaption("тестовая отправка");
    m_notifier.SetWayUnderTest(tested);
    if (m_notifier.Send({.wayGuid = tested.m_GUID, .text = TestMessageText(), .recipient = address}))
        ShowInfo(this, "Добавлено в очередь отправки.");
    else
        ShowWarning(this, "Не удалось добавить в очередь отправки");
}

bool CSmsOrMailWay_Dialog::CheckMailPort()
{
    return m_mailPort->text().isEmpty() || m_mailPort->Value() ||
           Refuse(m_mailPort, "Порт сервера должен быть числом от 0 до 65535");
}
