#include "station/editors/objectcard/object_card.h"

#include "station/core/rights/permission.h"
#include "station/editors/objectcard/card_pages.h"
#include "station/editors/objectcard/intervals_panel.h"
#include "station/editors/objectcard/zones/zone_buttons.h"
#include "station/objects/storage/reference_rows.h"
#include "station/widgets/prompts.h"

#include <QGridLayout>
#include <QTabWidget>

namespace {

constexpr auto kLiveDataPeriod = 500ms;
constexpr QSize kUsualSize(1160, 0);

constexpr char kJoinedObjectsHelp[] =
    "Использование прибора для охраны нескольких объектов\n\n"
    "Общие зоны и объединённые объекты указываются только в карточке первого объекта прибора. "
    "В карточках остальных объектов эти поля остаются пустыми.\n\n"
    "Например, прибор охраняет объекты 100, 101 и 102, а зоны 1 и 2 у них общие. В карточке объекта 100 отметьте эти зоны "
    "входными и задайте:\n"
    "      'Общие зоны' =  1,2\n"
    "      'Объединённые объекты' = 101,102\n\n"
    "При нарушении общей зоны задержка на вход идёт у первого объекта, а общие зоны показываются в его маске "
    "звёздочками. Если задержка истечёт, у первого объекта будет тревога 'нет сигнала снятия'. Если за это время "
    "один из объединённых объектов снимут через его собственные входные зоны, задержка первого объекта закончится "
    "без тревоги, а остальные объекты останутся как были.";

constexpr char kImportanceHelp[] =
    "У обычного объекта один канал передачи, у ВАЖНОГО два, у ОСОБО ВАЖНОГО больше двух.\n\n"
    "При пропадании тестовых или охранных сигналов лампа\n"
    "   - обычного объекта становится неквитированной, затем показывает часы;\n"
    "   - ВАЖНОГО объекта мигает красным и жёлтым;\n"
    "   - ОСОБО ВАЖНОГО объекта мигает красным и синим и становится чуть крупнее.\n\n"
    "У ВАЖНЫХ и ОСОБО ВАЖНЫХ объектов время квитирования выводится в журнале на красном фоне.";

constexpr char kJSeriesHelp[] =
    "\n   Поставьте галочку для корректной обработки\n   сообщения \"Снятие\" для приборов \"Ж\"-серии";

constexpr char kCameraHelp[] = "разместите произвольную ссылку в тексте описания объекта. "
                               "Запуск ссылки производится ПРАВОЙ кнопкой мыши";

struct ListButton {
    ObjectList list;
    const char* name;
    const char* caption;
    int row;
    int column;
    int columns;
};

constexpr ListButton kListButtons[] = {
    {ObjectList::Codes4p2, "codes4p2", "Сигналы 4+2", 0, 0, 2},
    {ObjectList::ContactId, "contactId", "Сигналы Contact ID", 0, 2, 2},
    {ObjectList::ObxMessages, "obx", "Канал связи ОБХ", 0, 4, 2},
    {ObjectList::Persons, "persons", "Имена пользователей", 1, 0, 3},
    {ObjectList::ZoneEvents, "zoneEvents", "Дополнительные сигналы", 1, 3, 3},
    {ObjectList::Feedback, "feedback", "Настройки обратной связи", 2, 0, 3},
    {ObjectList::Notifications, "notifications", "Настройки отправки SMS", 2, 3, 3},
};

QString TitleOf(ObjectCardMode mode)
{
    constexpr const char* kModes[] = {"режимов редактирования не задано", "режим добавления объекта",
                                      "режим редактирования объекта", "режим просмотра объекта"};
    return QString("Карточка объекта: ") + kModes[int(mode)];
}

bool IsUsablePlace(const QRect& window)
{
    return window.isValid() && window.left() != 0 && window.top() != 0;
}

} // namespace

CObjectEditorDialog::CObjectEditorDialog(QWidget* parent, const ObjectCardContext& context, s_ObjEditRequest& record)
    : FormDialog(parent, "objectCard", TitleOf(record.m_EditorMode)), m_context(context), m_record(record),
      m_opening(CheckCardOpening(context.data.m_Objects, record)), m_editable(m_opening && MayEditCard(record)),
      m_options(record.m_Object)
{
    IgnoreEnter();
    if (record.m_EditorMode == ObjectCardMode::Add)
        record.m_Object.m_FeedBackProps.Reset();
    if (const CObjectCondition* live = Objects().m_a_ConditionsNP_GetRawPtr(record.m_OldAddr))
        m_zonesOffAtOpening = live->ZONE_SHUTDOWN_MASK;
    if (!m_opening)
        setWindowTitle(windowTitle() + " (ОШИБКА)");
    if (!m_opening.Reason().isEmpty())
        m_openingNotes << m_opening.Reason();

    const std::vector<QWidget*> fields = {MakeIdentityGroup(), MakeSupervisionGroup(), MakeZoneGroup()};
    QVBoxLayout* right = InColumn({MakeTabs(), MakeListGroup(), MakePlaceGroup()});
    right->setStretch(0, 1);
    QHBoxLayout* halves = InRow({InColumn({fields[0], fields[1], fields[2], Stretch{}}), right});
    halves->setSpacing(12);
    halves->setStretch(1, 1);
    Add(MakeScrolled(halves), 1);
    Add(MakeClosingButtons());

    FillTypeLists();
    m_zones->SetSettings(ZonesOfObject(SelectedDevice(), record.m_Object, MayEditZones()));
    EnableListButtons();
    if (!m_editable)
        Lock(fields);
    connect(m_deviceType, &QComboBox::currentIndexChanged, this, [this] { OnDeviceTypeChosen(); });

    m_typedAtOpening = Typed();
    ShowLiveData();
    m_liveData.Start(kLiveDataPeriod);
    if (IsUsablePlace(context.memory.window))
        setGeometry(context.memory.window);
    else
        resize(sizeHint().expandedTo(kUsualSize));
}

const CZV3ObjectsList& CObjectEditorDialog::Objects() const
{
    return m_context.data.m_Objects;
}

QGroupBox* CObjectEditorDialog::MakeIdentityGroup()
{
    const CObjectCondition& object = m_record.m_Object;
    m_number = MakeNumberField("number", 1, s_ObjAddr::kMaxObjectNumber, m_record.m_Addr.NOMER);
    m_partition = MakeNumberField("partition", 1, s_ObjAddr::kMaxPartition, m_record.m_Addr.RAZDEL);
    m_partition->setToolTip("Раздел");
    m_connected = MakeCheck("connected", "подключен", !object.bObjectIsIgnored);
    // Who tabs on to the name and types it would switch the object off with a blank.
    m_connected->setFocusPolicy(Qt::ClickFocus);
    if (m_record.m_EditorMode == ObjectCardMode::Add)
        m_number->selectAll();
    m_name = MakeEdit("name", 0, object.NAME);
    m_address = MakeEdit("address", 0, object.ADDRESS);
    m_name->setCursorPosition(0);
    m_address->setCursorPosition(0);
    m_importance = MakeCombo("importance", {{"Обычный объект", kOrdinaryObject},
                                            {"ВАЖНЫЙ объект", kImportantObject},
                                            {"ОСОБО ВАЖНЫЙ объект", kMostImportantObject}});
    ComboSelectByItemData(m_importance, object.IsImportant() ? object.CHANCTRL_ON : 0);
    m_deviceType = MakeCombo("deviceType");
    m_jSeries = MakeCheck("jSeries", "Прибор 'Ж'-серии", object.M_BIS_J_SERIES);
    m_objectType = MakeCombo("objectType");
    m_group = MakeNumberField("group", 1, s_ObjGroupsTable::kGroupCount, object.WORKSTATION);
    for (QComboBox* list : {m_importance, m_deviceType, m_objectType})
        list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);

    QHBoxLayout* device = InRow({m_deviceType, m_jSeries, MakeHelpButton("jSeriesHelp", kJSeriesHelp)});
    device->setStretch(0, 1);
    QHBoxLayout* marks =
        InRow({m_options.Make(ObjectOption::Debtor, "debtor", "Является должником"),
               m_options.Make(ObjectOption::Commercial, "commercial", "Коммерческий объект"), Stretch{}});
    return MakeGroup(
        "Объект",
        FormRows({{"Объект № ", InRow({m_number, QString("/"), m_partition, m_connected, Stretch{}})},
                  {"Краткое  наименов.", m_name},
                  {"Адрес объекта ", m_address},
                  {"Важность объекта", InRow({m_importance, MakeHelpButton("importanceHelp", kImportanceHelp)})},
                  {"Охранное устройство", device},
                  {"Тип объекта", m_objectType},
                  {"Номер рабочей группы", m_group},
                  {" ", marks}}));
}

QGroupBox* CObjectEditorDialog::MakeSupervisionGroup()
{
    m_intervals = new IntervalsPanel(m_record.m_Timers, Objects(), m_record.m_OldAddr);
    return MakeGroup("Контроль связи",
                     InColumn({m_intervals,
                               m_options.Make(ObjectOption::RepeatPeriodicAlarms, "repeatLosses",
                                              "Повторять сообщения о пропадании тестовых и охранных сигналов"),
                               m_options.Make(ObjectOption::SmsOnlyIfScheduleBroken, "smsOnlyOffSchedule",
                                              "Отправлять любые СМС сообщения только при нарушенном расписании")}));
}

QGroupBox* CObjectEditorDialog::MakeZoneGroup()
{
    const CObjectCondition& object = m_record.m_Object;
    m_zones = new ZoneButtons;
    m_entryZones = MakeEdit("entryZones", 0, ObjCond_EnterZones17Text(object));
    m_commonZones = MakeEdit("commonZones", 0, ObjCond_JoinedZonesText(object));
    m_joinedObjects = MakeEdit("joinedObjects", 0, ObjCond_JoinedObjectsText(object));
    QFormLayout* joined = FormRows(
        {{"Общие зоны (пример: 2,3,8,9)", m_commonZones},
         {"Объединённые объекты", InRow({m_joinedObjects, MakeHelpButton("joinedHelp", kJoinedObjectsHelp)})}});
    return MakeGroup(
        "Настройки зон",
        InColumn(
            {m_zones, InRow({QString("Список Входных зон № 17...256 (пример: 17-20,200)"), m_entryZones}), joined}));
}

QTabWidget* CObjectEditorDialog::MakeTabs()
{
    m_tabs = new QTabWidget;
    m_tabs->setObjectName("pages");
    m_tabs->setUsesScrollButtons(false);
    m_pages = MakeCardPages(m_record.m_Object, m_context.data, m_context.host.HasFireMonitoring());
    for (CardPage* page : m_pages)
        m_tabs->addTab(page, page->windowTitle());
    m_tabs->setCurrentIndex(m_context.memory.page);
    connect(this, &QDialog::finished, this, [this] { m_context.memory.page = m_tabs->currentIndex(); });
    return m_tabs;
}

QGroupBox* CObjectEditorDialog::MakeListGroup()
{
    auto* grid = new QGridLayout;
    for (const ListButton& entry : kListButtons) {
        m_listButtons[entry.list] =
            MakeButton(entry.name, entry.caption, [this, list = entry.list] { OpenList(list); });
        grid->addWidget(m_listButtons[entry.list], entry.row, entry.column, 1, entry.columns);
    }
    for (int column = 0; column < grid->columnCount(); ++column)
        grid->setColumnStretch(column, 1);
    return MakeGroup("Сигналы и оповещение", grid);
}

QGroupBox* CObjectEditorDialog::MakePlaceGroup()
{
    m_coordinates = MakeLabel("coordinates");
    m_coordinates->setTextInteractionFlags(Qt::TextSelectableByMouse);
    QPushButton* request = MakeButton("requestCoordinates", "<-- Запрос координат",
                                      [this] { m_context.host.RequestCoordinates(m_record.m_OldAddr); });
    return MakeGroup("Координаты", InRow({m_coordinates, Stretch{}, request}));
}

QLayout* CObjectEditorDialog::MakeClosingButtons()
{
    const auto button = [](const QString& name, const QString& caption, bool enabled, std::function<void()> onClick) {
        QPushButton* made = MakeButton(name, caption, std::move(onClick));
        made->setEnabled(enabled);
        return made;
    };
    const bool editing = m_record.m_EditorMode == ObjectCardMode::Edit;
    return InRow(
        {button("showPicture", "Показать изображение", true, [this] { ShowPicture(); }),
         button("attachPicture", "Прикрепить изображение", editing, [this] { AttachPicture(); }),
         button("camera", "Камера объекта (URL)", m_editable, [this] { ShowInfo(this, kCameraHelp); }),
         button("export", "Экспорт", editing, [this] { m_context.host.ExportObject(this, m_record.m_OldAddr); }),
         Stretch{}, button("apply", "Применить", m_editable, [this] { Finish(Applied); }),
         button("ok", "Применить и закрыть", m_editable, [this] { Finish(AppliedAndClosed); }),
         button("cancel", "Отмена", true, [this] { reject(); })});
}

QPushButton* CObjectEditorDialog::MakeHelpButton(const QString& name, const QString& text)
{
    return MakeSmallButton(name, "?", [this, text] { ShowInfo(this, text); });
}

void CObjectEditorDialog::FillTypeLists()
{
    for (const auto& [type, name] : m_context.data.m_a_ObjectTypes) {
        if (type >= 0 && type <= kLastObjectType)
            m_objectType->addItem(name, qint64{type});
    }
    for (const s_DeviceTypeItem& device : m_context.data.m_DevTypes.DevTypes_CopyAll()) {
        const quint16 type = device.DEVICE_TYPE;
        const bool builtInContactId = IsContactIdDeviceType(type) && !IsUserDeviceType(type);
        if (type >= 1 && type <= kLastDeviceType)
            m_deviceType->addItem(device.DEVICE_DESC + (builtInContactId ? " (*)" : ""), qint64{type});
    }
    m_deviceType->setMaxVisibleItems(30);
    ComboSelectByItemData(m_objectType, m_record.m_Object.OBJECT_TYPE);
    ComboSelectByItemData(m_deviceType, m_record.m_Object.DEVICE_TYPE);

    if (m_record.m_EditorMode == ObjectCardMode::Add)
        return;
    if (m_objectType->currentIndex() < 0)
        m_openingNotes << "Замечание: не указан ТИП ОБЪЕКТА. Выберите из списка.";
    if (m_deviceType->currentIndex() < 0)
        m_openingNotes << "Замечание: не указан ТИП ПРИБОРА. Выберите из списка.";
}

void CObjectEditorDialog::Lock(const std::vector<QWidget*>& groups)
{
    for (const QWidget* group : groups) {
        for (QWidget* control : group->findChildren<QWidget*>()) {
            if (auto* edit = qobject_cast<QLineEdit*>(control))
                edit->setReadOnly(true);
            else if (qobject_cast<QCheckBox*>(control) || qobject_cast<QComboBox*>(control))
                control->setEnabled(false);
        }
    }
    for (CardPage* page : m_pages)
        page->Lock();
}

s_DeviceTypeItem CObjectEditorDialog::SelectedDevice() const
{
    const auto type = quint16(ComboGetSelectedItemData(m_deviceType));
    return m_context.data.m_DevTypes.DevTypes_GetByType(type).value_or(s_DeviceTypeItem{.DEVICE_TYPE = type});
}

bool CObjectEditorDialog::MayEditZones() const
{
    return m_editable && CheckOperator(Action::EditObject, {.rights = m_record.m_Rights});
}

void CObjectEditorDialog::EnableListButtons()
{
    for (const auto& [list, button] : m_listButtons)
        button->setEnabled(m_editable && DeviceTypeHasList(SelectedDevice().DEVICE_TYPE, list));
}

void CObjectEditorDialog::OnDeviceTypeChosen()
{
    m_deviceTypeChanged = true;
    const s_DeviceTypeItem device = SelectedDevice();
    // Whoever has picked the wrong type gets the zones back with the right one.
    m_zones->SetSettings(device.DEVICE_TYPE == m_record.m_Object.DEVICE_TYPE
                             ? ZonesOfObject(device, m_record.m_Object, MayEditZones())
                             : DefaultZones(device, MayEditZones()));
    EnableListButtons();
}

void CObjectEditorDialog::ShowLiveData()
{
    const CObjectCondition* live = Objects().m_a_ConditionsNP_GetRawPtr(m_record.m_OldAddr);
    m_coordinates->setText(CoordinatesText(live ? *live : m_record.m_Object));
    m_intervals->update();
}
