#include "station/editors/objectcard/feedback/feedback_dialog.h"

#include "station/core/text/number_lists.h"
#include "station/core/text/text_helpers.h"
#include "station/editors/objectcard/card_fields.h"
#include "station/widgets/prompts.h"
#include "station/widgets/widget_tools.h"

#include <QHostAddress>
#include <QMenu>

namespace {

constexpr int kSmsLength = 255;
constexpr int kLastSystemNumber = 255;
constexpr int kOutletCommandCount = 8;
constexpr int kIndent = 22;

/// In the order of `allowSms`.
constexpr std::array kSmsTexts = {&s_ObjFeedbackProps::FBCK_SMS_NOAUTOASKPERIOD,
                                  &s_ObjFeedbackProps::FBCK_SMS_POSTNAOHRSPULTA,
                                  &s_ObjFeedbackProps::FBCK_SMS_OUTLETSDIRR};

constexpr char kPortHelp[] =
    "Данный UDP-порт настраивается тут:\nКонфигуратор->\nСПРАВОЧНИКИ->\nСервисы->\nIP-приёмник Кирел";
constexpr char kDialHelp[] = "Дозвон нужен для работы программы с приборами прежних версий.\n"
                             "Новым приборам дозвон не требуется.";

QHBoxLayout* Indented(const std::vector<LayoutItem>& items)
{
    QHBoxLayout* row = InRow(items);
    row->insertSpacing(0, kIndent);
    return row;
}

NumberField* MakeSystemNumber(const QString& name, quint8 value)
{
    NumberField* field = MakeNumberField(name, 0, kLastSystemNumber, value);
    field->setMaxLength(3);
    return field;
}

/// 0 for an empty text; nothing for one that is no address.
std::optional<quint32> ParseAddress(const QString& text)
{
    if (text.isEmpty())
        return 0;
    const QHostAddress address(IpTextNormalize(text, false));
    if (address.isNull() || address == QHostAddress::Broadcast)
        return std::nullopt;
    return address.toIPv4Address();
}

/// Always false, for `return Flash(field)`.
bool Flash(QWidget* field)
{
    FlashWindowRect(field, 6, std::chrono::milliseconds(5));
    return false;
}

} // namespace

CEditListDlg_OBJZ_FEEDBACK::CEditListDlg_OBJZ_FEEDBACK(QWidget* parent, s_ObjFeedbackProps& props, int objectNumber,
                                                       quint16 udpPort)
    : FormDialog(parent, "feedbackSettings", "Параметры обратной связи"), m_props(props), m_objectNumber(objectNumber)
{
    IgnoreEnter();
    m_phone = MakeEdit("phone", s_ObjFeedbackProps::kCellNumberLength, props.cellNumber);
    QHBoxLayout* halves =
        InRow({InColumn({MakeStateGroup(), MakeArmingGroup(), MakeOutletsGroup()}), MakeRoutesGroup(udpPort)});
    halves->setStretch(0, 1);
    Add(halves);
    Add(FormRows({{"Телефон или специальный почтовый адрес прибора", m_phone}}));
    Add(Stretch{});
    AddOkCancel("Сохранить");
    OkButton()->setDefault(false);

    for (const QAbstractButton* button : findChildren<QAbstractButton*>())
        connect(button, &QAbstractButton::toggled, this, &CEditListDlg_OBJZ_FEEDBACK::EnableControls);
    EnableControls();
    resize(sizeHint().expandedTo({1140, 0}));
}

QCheckBox* CEditListDlg_OBJZ_FEEDBACK::FlagBox(FeedbackFlag flag, const QString& name, const QString& caption)
{
    return m_flags[flag] = MakeCheck(name, caption, m_props.Has(flag));
}

QCheckBox* CEditListDlg_OBJZ_FEEDBACK::RouteBox(bool s_ObjFeedbackProps::*route, const QString& name,
                                                const QString& caption)
{
    return m_routes.emplace_back(route, MakeCheck(name, caption, m_props.*route)).second;
}

QPushButton* CEditListDlg_OBJZ_FEEDBACK::MakeHelpButton(const QString& name, const QString& text)
{
    return MakeSmallButton(name, "?", [this, text] { ShowInfo(this, text, "Справка"); });
}

QLayout* CEditListDlg_OBJZ_FEEDBACK::MakeSmsRow(int index)
{
    const QString name = QString("sms%1").arg(index + 1);
    QLineEdit* text = MakeEdit(name + "Text", kSmsLength, m_props.*kSmsTexts[index]);
    auto* fields = new QWidget;
    fields->setLayout(InRow(
        {text, MakeButton(name + "Choose", "выбрать текст SMS для команды", [this, text] { ChooseSmsText(text); }),
         MakeSmallButton(name + "Clear", "X", [text] { text->clear(); })}));
    fields->layout()->setContentsMargins({});
    m_sms[index] = {MakeCheck(name, "командой по SMS", m_props.allowSms[index]), text, fields};
    return Indented({m_sms[index].used, fields});
}

QGroupBox* CEditListDlg_OBJZ_FEEDBACK::MakeStateGroup()
{
    m_armingUsers = MakeEdit("armingUsers", 0, FbckProps_UserBlackListText(m_props, FeedbackBlackList::Arming));
    return MakeGroup(
        "Запрос состояния",
        InColumn(
            {FlagBox(kFbckNoAutoStateRequest, "noStateRequest", "Запрещен запрос состояния в автоматическом режиме"),
             MakeSmsRow(0),
             FlagBox(kFbckArmWithConfirmation, "confirmArming",
                     "Включен алгоритм ПОСТАНОВКИ на охрану с подтверждением"),
             Indented({QString("Без подтверждения ставят на охрану"), m_armingUsers}),
             Indented({QString("(пользователи - 1...32, например \"1,5,8-10,17-22\".  \"0\" =пустой список)")})}));
}

QGroupBox* CEditListDlg_OBJZ_FEEDBACK::MakeArmingGroup()
{
    return MakeGroup("Постановка с пульта", InColumn({FlagBox(kFbckArmFromStation, "armFromStation",
                                                              "Разрешена ПОСТАНОВКА объекта на охрану с пульта"),
                                                      MakeSmsRow(1)}));
}

QGroupBox* CEditListDlg_OBJZ_FEEDBACK::MakeOutletsGroup()
{
    m_outletsDevice = MakeSystemNumber("outletsDevice", m_props.FBCK_OBX_OUTLETS);
    return MakeGroup(
        "Управление выходами",
        InColumn({FlagBox(kFbckOutletCommands, "outlets", "Разрешено управление выходами объектового прибора"),
                  Indented({FlagBox(kFbckOutletsOnObx, "outletsOnObx", "управление выходами в приборе на ОБХ,"),
                            QString("системный №"), m_outletsDevice, Stretch{}}),
                  MakeSmsRow(2)}));
}

QGroupBox* CEditListDlg_OBJZ_FEEDBACK::MakeRoutesGroup(quint16 udpPort)
{
    using Props = s_ObjFeedbackProps;
    m_obx = RouteBox(&Props::throughObx, "obx", "Передавать через ОБХ");
    m_passObxNumber = RouteBox(&Props::passObxNumber, "passObxNumber", "Передавать устройству системный номер на ОБХ");
    m_obxNumber = MakeSystemNumber("obxNumber", m_props.obxSystemNumber);
    m_internet = RouteBox(&Props::throughInternet, "internet", "Передавать через Интернет");
    m_changingIp = MakeRadio("changingIp", "переменный IP", !m_props.fixedIpAddress);
    m_fixedIp = MakeRadio("fixedIp", "постоянный IP", m_props.fixedIpAddress);
    m_dial = RouteBox(&Props::allowCalling, "dial", "производить дозвон");
    m_receiver = RouteBox(&Props::throughDriver, "receiver", "Передавать через IP-приёмник");
    m_ip = MakeEdit("ip", 0, m_props.ipAddress != 0 ? QHostAddress(m_props.ipAddress).toString() : QString());
    NumberField* port = MakeNumberField("udpPort", 0, std::numeric_limits<quint16>::max(), udpPort);
    port->setReadOnly(true);

    // The CAN route cannot be switched here; it is only shown.
    QCheckBox* can = MakeCheck("can", "Передавать через CAN", m_props.throughCan);
    NumberField* canNumber = MakeSystemNumber("canNumber", m_props.canSystemNumber);
    can->setEnabled(false);
    canNumber->setEnabled(false);

    return MakeGroup(
        "Каналы передачи команд",
        InColumn(
            {m_obx, Indented({m_passObxNumber, m_obxNumber, Stretch{}}), InRow({can, canNumber, Stretch{}}), m_internet,
             Indented({m_changingIp, m_fixedIp, m_dial, MakeHelpButton("dialHelp", kDialHelp), Stretch{}}), m_receiver,
             InRow({QString("IP-адрес объекта"), m_ip, QString("UDP-порт"), port, MakeHelpButton("portHelp", kPortHelp),
                    Stretch{}}),
             Stretch{}}));
}

void CEditListDlg_OBJZ_FEEDBACK::EnableControls()
{
    const auto checked = [this](FeedbackFlag flag) { return m_flags.at(flag)->isChecked(); };
    const bool stateRequests = !checked(kFbckNoAutoStateRequest);
    const bool outlets = checked(kFbckOutletCommands);
    const std::array commands = {stateRequests, checked(kFbckArmFromStation), outlets};

    m_armingUsers->setEnabled(stateRequests && checked(kFbckArmWithConfirmation));
    m_flags.at(kFbckOutletsOnObx)->setEnabled(outlets);
    m_outletsDevice->setEnabled(outlets && checked(kFbckOutletsOnObx));
    for (std::size_t row = 0; row < m_sms.size(); ++row) {
        m_sms[row].used->setEnabled(commands[row]);
        m_sms[row].fields->setEnabled(commands[row] && m_sms[row].used->isChecked());
    }
    EnableRoutes(std::ranges::count(commands, true) > 0);
}

void CEditListDlg_OBJZ_FEEDBACK::EnableRoutes(bool anyCommand)
{
    const bool obx = anyCommand && m_obx->isChecked();
    const bool receiver = anyCommand && m_receiver->isChecked();
    if (receiver)
        m_internet->setChecked(false);
    const bool internet = anyCommand && m_internet->isChecked();

    m_obx->setEnabled(anyCommand);
    m_passObxNumber->setEnabled(obx);
    m_obxNumber->setEnabled(obx && m_passObxNumber->isChecked());
    m_receiver->setEnabled(anyCommand);
    m_internet->setEnabled(anyCommand && !receiver);
    m_changingIp->setEnabled(internet);
    m_fixedIp->setEnabled(internet);
    m_dial->setEnabled(internet && !m_fixedIp->isChecked());
    m_ip->setEnabled(receiver || (internet && m_fixedIp->isChecked()));
}

void CEditListDlg_OBJZ_FEEDBACK::ChooseSmsText(QLineEdit* text)
{
    const auto offer = [text](QMenu* menu, const QString& caption, const QString& command) {
        menu->addAction(caption, text, [text, command] { text->setText(command); });
    };
    const QString object = QString(" объект № %1").arg(m_objectNumber);
    QMenu menu(this);
    offer(menu.addMenu("Постановка объекта на охрану"), object, QString("ohrana %1").arg(m_objectNumber));
    QMenu* outlets = menu.addMenu("Управление выходом объектового прибора");
    for (int command = 1; command <= kOutletCommandCount; ++command) {
        offer(outlets, object + QString(", команда №%1").arg(command),
              QString("port %1 k%2").arg(m_objectNumber).arg(command));
    }
    menu.exec(QCursor::pos());
}

bool CEditListDlg_OBJZ_FEEDBACK::Apply()
{
    m_ip->setText(IpTextNormalize(m_ip->text(), true));
    const auto address = ParseAddress(m_ip->text());
    if (!address)
        return Flash(m_ip);
    for (NumberField* number : {m_obxNumber, m_outletsDevice}) {
        if (!HoldsValidNumber(number))
            return Flash(number);
    }

    for (const auto& [flag, box] : m_flags)
        m_props.Set(flag, box->isChecked());
    for (const auto& [route, box] : m_routes)
        m_props.*route = box->isChecked();
    for (std::size_t row = 0; row < m_sms.size(); ++row) {
        m_props.allowSms[row] = m_sms[row].used->isChecked();
        m_props.*kSmsTexts[row] = m_sms[row].text->text();
    }
    m_props.throughInternet = m_props.throughInternet && !m_props.throughDriver;
    m_props.fixedIpAddress = m_fixedIp->isChecked();
    m_props.ipAddress = *address;
    m_props.obxSystemNumber = quint8(m_obxNumber->Clamped());
    m_props.FBCK_OBX_OUTLETS = quint8(m_outletsDevice->Clamped());
    m_props.SetCellNumber(m_phone->text());
    FbckProps_SetUserBlackListFromText(m_props, FeedbackBlackList::Arming, AsNumberList(m_armingUsers->text()));
    return true;
}
