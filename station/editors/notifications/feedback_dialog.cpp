#include "station/editors/notifications/feedback_dialog.h"

#include "station/events/event_context.h"
#include "station/objects/reference_data.h"
#include "station/widgets/prompts.h"

#include <QShowEvent>

namespace {

constexpr quint8 kNumberedCommands = 15;
constexpr int kZones = 16;
constexpr int kCaptionScale = 3;
constexpr int kNumberButtonWidth = 36;

constexpr auto kCurrentObjectHelp =
    "    По нажатию кнопки делается текущим номер объекта, указанного одним из способов: \r\n"
    "  -щелчок по сообщению объекта в Ватчере;\r\n"
    "  -щелчок по лампочке на окне объектов;\r\n"
    "  -щелчок в таблице окна окне конфигура (или поиска);\r\n"
    "  -действие с помощью окна быстрого поиска;";

constexpr auto kFeedbackHelp =
    "Обратная связь передаёт команды от программы пульта к прибору и работает только в протоколе Zorvan3-TCP. "
    "Она начинает работать, когда от прибора приходит любое сообщение: так прибор регистрируется. Период "
    "периодических сигналов прибора должен быть не больше 5 минут. Выделенный IP-адрес прибору не нужен.\n\n"
    "Протокол Zorvan3-TCP работает только с программой-приёмником; с сервером, который принимает только UDP, "
    "он не работает.\n\n"
    "Приборам Ж-серии для работы по TCP нужна обновлённая версия модема; приборы с модемом самого первого поколения "
    "обновить нельзя. Приборы Ш-серии должны быть достаточно свежего года выпуска и иметь одну из двух моделей "
    "модема с поддержкой TCP (уточните у изготовителя).\n\n"
    "Обратная связь работает со всеми приборами, подключёнными по шине ОБХ. Для приборов Ш-серии недоступны снятие "
    "с охраны, включение и выключение отдельных зон.";

QLabel* MakeColoredLabel(const QString& name, const QColor& color)
{
    QLabel* label = MakeLabel(name);
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, color);
    label->setPalette(palette);
    return label;
}

} // namespace

CSendFeedbackMessDialog::CSendFeedbackMessDialog(QWidget* parent, const EventContext& context,
                                                 std::function<s_ObjAddr()> currentObject)
    : FormDialog(parent, "feedbackCommands", "Команды обратной связи"), m_context(context),
      m_currentObject(std::move(currentObject))
{
    Add(MakeHeading());
    Add(InRow({MakeCommandButton("askState", "запрос состояния", OperatorCommand::AskState),
               MakeCommandButton("arm", "постановка", OperatorCommand::Arm),
               MakeCommandButton("disarm", "снятие", OperatorCommand::Disarm)}));
    Add(MakeNumberedCommands());
    Add(MakeZones());
    Add(InRow({Stretch{}, MakeButton("help", "Справка", [this] { ShowInfo(this, kFeedbackHelp, "?"); })}));
    FillCommandButtons();
}

void CSendFeedbackMessDialog::FillCommandButtons()
{
    m_shown = m_currentObject();
    const CZV3ObjectsList& objects = m_context.data.m_Objects;
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(m_shown);
    m_caption->setText(m_shown.IsNull() ? "---" : GetDisplayText(m_shown, objects));
    m_shownNames = object ? *object : ObjectNames();
    m_name->setText(m_shownNames.name);
    m_comment->setText(CommandRestrictionsText(m_context, m_shown));
    for (QCheckBox* zone : m_zones)
        zone->setChecked(false);
    for (const auto& [button, command] : m_commandButtons)
        button->setEnabled(command == OperatorCommand::AskState || CheckPanelCommand(m_context, command, m_shown));
}

void CSendFeedbackMessDialog::done(int result)
{
    FormDialog::done(result);
    if (parentWidget())
        parentWidget()->activateWindow();
}

void CSendFeedbackMessDialog::showEvent(QShowEvent* event)
{
    if (!event->spontaneous())
        FillCommandButtons();
    FormDialog::showEvent(event);
}

QLayout* CSendFeedbackMessDialog::MakeHeading()
{
    m_caption = MakeColoredLabel("object", Qt::darkGreen);
    QFont large = font();
    large.setPixelSize(kCaptionScale * fontInfo().pixelSize());
    m_caption->setFont(large);
    m_name = MakeColoredLabel("objectName", Qt::darkGreen);
    m_name->setWordWrap(true);
    m_comment = MakeColoredLabel("comment", Qt::red);
    m_comment->setWordWrap(true);

    QPushButton* refresh = MakeButton("refresh", "обновить номер (F10)", [this] { FillCommandButtons(); });
    refresh->setShortcut(Qt::Key_F10);
    QPushButton* help = MakeSmallButton("currentObjectHelp", "?", [this] { ShowInfo(this, kCurrentObjectHelp, "?"); });
    return InColumn({InRow({m_caption, Stretch{}, refresh, help}), m_name, m_comment});
}

QGroupBox* CSendFeedbackMessDialog::MakeNumberedCommands()
{
    QHBoxLayout* row = InRow({});
    for (quint8 number = 1; number <= kNumberedCommands; ++number) {
        const QString caption = QString::number(number);
        QPushButton* button = MakeCommandButton("command" + caption, caption, OperatorCommand::Numbered, number);
        button->setFixedWidth(kNumberButtonWidth);
        row->addWidget(button);
    }
    return MakeGroup("выполнить команду", row);
}

QGroupBox* CSendFeedbackMessDialog::MakeZones()
{
    auto* boxes = new QGridLayout;
    for (int index = 0; index < kZones; ++index) {
        const QString number = QString::number(index + 1);
        m_zones.push_back(MakeCheck("zone" + number, {}));
        boxes->addWidget(MakeLabel("zoneNumber" + number, number), 0, index, Qt::AlignHCenter);
        boxes->addWidget(m_zones.back(), 1, index, Qt::AlignHCenter);
    }
    return MakeGroup("зоны",
                     InColumn({boxes, InRow({MakeCommandButton("zonesOn", "включить", OperatorCommand::ZonesOn),
                                             MakeCommandButton("zonesOff", "выключить", OperatorCommand::ZonesOff)})}));
}

QPushButton* CSendFeedbackMessDialog::MakeCommandButton(const QString& name, const QString& caption,
                                                        OperatorCommand command, quint8 number)
{
    QPushButton* button = MakeButton(name, caption, [=, this] { Send(command, number); });
    // After a click a touch of the space bar, perhaps hours later, must not disarm the object once more.
    button->setFocusPolicy(Qt::TabFocus);
    m_commandButtons.emplace_back(button, command);
    return button;
}

void CSendFeedbackMessDialog::Send(OperatorCommand command, quint8 number)
{
    // This window asks for the state only of a panel that may be armed from here.
    const CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(m_shown);
    if (command == OperatorCommand::AskState && object && !object->m_FeedBackProps.Has(kFbckArmFromStation)) {
        Permission(Refusal::PanelTakesNoSuchCommand).OrTell(m_context.operatorInterface);
        return;
    }
    const bool switchesZones = command == OperatorCommand::ZonesOn || command == OperatorCommand::ZonesOff;
    SendPanelCommand(m_context, m_shownNames,
                     {.address = m_shown,
                      .command = quint8(command),
                      .value = number,
                      .extra = switchesZones ? ZoneMask() : quint16{}});
}

quint16 CSendFeedbackMessDialog::ZoneMask() const
{
    quint16 mask = 0;
    for (std::size_t index = 0; index < m_zones.size(); ++index)
        mask |= quint16(m_zones[index]->isChecked() << index);
    return mask;
}
