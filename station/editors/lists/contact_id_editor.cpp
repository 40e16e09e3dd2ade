#include "station/editors/lists/contact_id_editor.h"

#include "platform/storage/installation.h"
#include "station/database/station_state.h"
#include "station/editors/edit_permission.h"
#include "station/editors/lists/contact_id_entry.h"
#include "station/objects/reference_data.h"
#include "station/widgets/dialogs/entry_dialogs.h"
#include "station/widgets/prompts.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QMenuBar>

namespace {

enum GridColumns { kTypeName, kQualifier, kCode, kAction, kAcknowledge, kSiren, kText, kKey };

constexpr ColorValue kTypeNameColor = RgbValue(100, 100, 255);
constexpr int kTypeListWidth = 200;
constexpr char kWriteFailed[] = "Не удалось выполнить операцию в базе данных";

FileFilter DeviceFiles(DeviceFileFormat format)
{
    const QString pattern = format == DeviceFileFormat::Json ? "*.kyr_cid" : "*.DevicePointID";
    return {QString("файл прибора Contact ID  (%1)").arg(pattern), pattern};
}

bool IsEnter(int key)
{
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

} // namespace

CEditListDlg_POINTID_ALT::CEditListDlg_POINTID_ALT(QWidget* parent, StationState& state, ReferenceData& data,
                                                   quint16 firstType, quint16 lastType, quint16& currentType)
    : ListEditorDialog(parent, data, "contactIdSignals", "Редактор сигналов Contact ID",
                       {{"Тип прибора", 120},
                        {"Q", 30},
                        {"код", 45},
                        {"Действие", 200},
                        {"Квитировать", 35},
                        {"Сирена", 35},
                        {"Текст сообщения", 430},
                        {"#"}}),
      m_state(state), m_tables(data), m_firstType(firstType), m_lastType(lastType), m_currentType(currentType),
      m_types(new QListWidget)
{
    if (m_currentType < firstType || m_currentType > lastType)
        m_currentType = firstType;
    if (!data.m_DevTypes.DevTypes_GetByType(m_currentType))
        m_currentType =
            data.m_DevTypes.DevTypes_GetFirstOfSubType(kSubTypeContactId).value_or(s_DeviceTypeItem{}).DEVICE_TYPE;

    m_types->setObjectName("types");
    m_types->setFixedWidth(kTypeListWidth);
    m_types->setWordWrap(true);
    m_grid->hideColumn(kKey);
    Add(InRow({m_types, m_grid}));
    AddMenus();
    FitToColumns(kTypeListWidth);
    FillTypes();
    FillSignals();

    connect(m_types, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* line) {
        m_currentType = line ? quint16(line->data(Qt::UserRole).toUInt()) : 0;
        FillSignals();
        m_grid->ShowRow(0);
    });
    connect(m_grid, &CGridEditVyx::Notified, this, [this](GridEvent event, int key) {
        if (event == GridEvent::KeyPressed && IsEnter(key))
            accept();
    });
    m_grid->setFocus();
}

void CEditListDlg_POINTID_ALT::keyPressEvent(QKeyEvent* event)
{
    if (IsEnter(event->key()))
        accept();
    else
        ListEditorDialog::keyPressEvent(event);
}

void CEditListDlg_POINTID_ALT::AddMenus()
{
    QMenu* device = MenuBar()->addMenu("Прибор |");
    AddCommand(device, "editDevice", "Редактировать прибор ContactID в базе данных", [this] { EditDevice(); });
    AddCommand(device, "deleteDevice", "Удалить прибор ContactID из базы данных", [this] { DeleteDevice(); });
    AddEntryCommands("Новый сигнал  ", "Правка сигнала ", "Удалить сигнал |");
    QMenu* files = MenuBar()->addMenu("Работа с файлами");
    AddCommand(files, "saveToFile", "Сохранить ПРИБОР ContactID в файл (*.kyr_cid)", [this] { SaveDeviceToFile(); });
    AddCommand(files, "addFromFile", "Добавить в базу данных ПРИБОР ContactID из файла (*.kyr_cid)",
               [this] { AddDeviceFromFile(DeviceFileFormat::Json); });
    files->addSeparator();
    AddCommand(files, "addFromOldFile",
               "Добавить в базу данных ПРИБОР ContactID из файла старого формата (*.DevicePointID)",
               [this] { AddDeviceFromFile(DeviceFileFormat::OldXml); });
    AddClosingCommands();
}

bool CEditListDlg_POINTID_ALT::IsListed(quint16 type) const
{
    return type >= m_firstType && type <= m_lastType && IsContactIdDeviceType(type);
}

std::optional<s_DeviceTypeItem> CEditListDlg_POINTID_ALT::CurrentDevice() const
{
    return IsListed(m_currentType) ? m_data.m_DevTypes.DevTypes_GetByType(m_currentType) : std::nullopt;
}

std::optional<s_CidCode> CEditListDlg_POINTID_ALT::CurrentKey() const
{
    const QString key = m_grid->GetCellText(m_grid->GetCurRow(), kKey);
    return key.isEmpty() ? std::nullopt : std::optional(s_CidCode::FromValue(key.toUInt()));
}

void CEditListDlg_POINTID_ALT::FillTypes()
{
    const QSignalBlocker blocker(m_types);
    m_types->clear();
    for (quint16 type = 0; type <= kLastDeviceType; ++type) {
        const auto device = m_data.m_DevTypes.DevTypes_GetByType(type);
        if (!device || !IsListed(type))
            continue;
        auto* line =
            new QListWidgetItem(device->DEVICE_DESC + (IsUserDeviceType(type) ? "" : " (* нельзя удалить)"), m_types);
        line->setData(Qt::UserRole, type);
        if (type == m_currentType)
            m_types->setCurrentItem(line);
    }
}

void CEditListDlg_POINTID_ALT::FillSignals()
{
    const auto device = CurrentDevice();
    const EventCodeMap table = device ? m_data.m_EventCodes.GetTable(m_currentType) : EventCodeMap();
    ResetRows(int(table.size()));
    int row = 0;
    for (const auto& [key, signal] : table) {
        m_grid->SetRowTexts(row, {device->DEVICE_DESC, key.restoral ? "3" : "1", QString::number(key.code),
                                  ContactIdActionText(signal.action), "", QString::number(signal.soundOn), signal.text,
                                  QString::number(key.GetValue())});
        m_grid->SetCellTextColor(row, kTypeName, kTypeNameColor);
        SetAcknowledgeMark(row, kAcknowledge, signal.needQuit);
        SetMessageColor(row, kText, signal.colorIndex);
        ++row;
    }
}

bool CEditListDlg_POINTID_ALT::Change(const std::function<Status(Database&)>& change, const QString& failure)
{
    Database* db = DatabaseForEdit(this, m_state);
    if (!db)
        return false;
    const Status changed = change(*db);
    FillTypes();
    FillSignals();
    if (!changed)
        ShowWarning(this, failure + "\n\n" + changed.Reason());
    return bool(changed);
}

void CEditListDlg_POINTID_ALT::NewEntry()
{
    if (!DatabaseForEdit(this, m_state))
        return;
    const auto device = CurrentDevice();
    if (!device)
        return ShowInfo(this, "Незарегистрированный тип прибора!");
    const CEventCodeDict& codes = m_data.m_EventCodes;
    const auto key = codes.GetTable(m_currentType).empty() ? s_CidCode{} : codes.FindFirstFreeKey(m_currentType);
    if (!key)
        return ReportFull();
    CEnterItemDlg_POINTID_ALT entry(this, m_data, *device, *key, CEnterItemDlg_POINTID_ALT::Mode::New);
    if (entry.Run())
        SaveSignal(entry.Signal());
}

void CEditListDlg_POINTID_ALT::EditEntry()
{
    const auto device = CurrentDevice();
    const auto key = CurrentKey();
    if (!DatabaseForEdit(this, m_state) || !device || !key)
        return;
    CEnterItemDlg_POINTID_ALT entry(this, m_data, *device, *key, CEnterItemDlg_POINTID_ALT::Mode::Edit);
    if (entry.Run())
        SaveSignal(entry.Signal());
}

void CEditListDlg_POINTID_ALT::SaveSignal(const s_EventCodeEntry& signal)
{
    if (!Change([&](Database& db) { return SaveContactIdSignal(db, m_tables, m_currentType, signal); }, kWriteFailed))
        return;
    const EventCodeMap table = m_data.m_EventCodes.GetTable(m_currentType);
    m_grid->ShowRow(int(std::distance(table.begin(), table.find(signal.key))));
}

void CEditListDlg_POINTID_ALT::DeleteEntry()
{
    const auto key = CurrentKey();
    if (!DatabaseForEdit(this, m_state) || !key || !ConfirmDeletion())
        return;
    if (const auto signal = m_data.m_EventCodes.FindEntry(m_currentType, *key))
        Change([&](Database& db) { return DeleteContactIdSignal(db, m_tables, m_currentType, *signal); }, kWriteFailed);
    else
        FillSignals();
}

std::optional<s_DeviceTypeItem> CEditListDlg_POINTID_ALT::CurrentUserDevice(const QString& refusal)
{
    if (!IsUserDeviceType(m_currentType)) {
        ShowWarning(this, refusal);
        return std::nullopt;
    }
    const auto device = CurrentDevice();
    if (!device)
        ShowWarning(this, "Тип прибора не найден");
    return device;
}

void CEditListDlg_POINTID_ALT::EditDevice()
{
    auto device = CurrentUserDevice("Этот тип прибора нельзя редактировать");
    if (device && CEditPointID_DEVPROP_Dialog(this, *device).Run())
        Change([&](Database& db) { return SaveUserDeviceTypeProperties(db, m_tables, *device); }, kWriteFailed);
}

void CEditListDlg_POINTID_ALT::DeleteDevice()
{
    const auto device = CurrentUserDevice("Этот тип прибора нельзя удалять");
    if (!device)
        return;
    if (const Status unused = CheckDeviceTypeIsUnused(m_data, device->DEVICE_TYPE); !unused)
        return ShowWarning(this, unused.Reason());
    if (!AskYesNo(this, QString("Действительно хотите удалить прибор %1 ?").arg(device->DEVICE_DESC)))
        return;
    const QString failure =
        QString("Не удалось корректно удалить прибор %1.\nВ случаем проблем перезапустите программу")
            .arg(device->DEVICE_DESC);
    if (Change([&](Database& db) { return DeleteUserDeviceType(db, m_tables, device->DEVICE_TYPE); }, failure))
        m_currentType = 0;
}

void CEditListDlg_POINTID_ALT::SaveDeviceToFile()
{
    const auto device = CurrentDevice();
    if (!device)
        return;
    const auto path = ChooseFileToSave(this, "Сохранить таблицу Contact ID в файл", platform::InstallationFolder(),
                                       {DeviceFiles(DeviceFileFormat::Json)});
    if (!path)
        return;
    if (const Status written = WriteDeviceTypeFile(*path, *device, m_data.m_EventCodes); !written)
        ShowWarning(this, "Не удалось сохранить файл\n" + written.Reason());
}

void CEditListDlg_POINTID_ALT::AddDeviceFromFile(DeviceFileFormat format)
{
    const QString noFreeType = "Невозможно добавить ещё один тип прибора";
    if (!m_data.m_DevTypes.DevTypes_FindFreeType())
        return ShowWarning(this, noFreeType);
    const auto path = ChooseFileToOpen(this, "Загрузить таблицу Contact ID из файла", platform::InstallationFolder(),
                                       {DeviceFiles(format)});
    if (!path)
        return;
    auto type = ReadDeviceTypeFile(*path, format);
    if (!type)
        return ShowWarning(this, type.Reason());
    const auto name = AskUniqueName(type->device.DEVICE_DESC);
    if (!name || name->isEmpty())
        return;

    // The number is chosen last, because a reload may bring in another workstation's type while the dialogs are open.
    const auto add = [&](Database& db) -> Status {
        const auto number = m_data.m_DevTypes.DevTypes_FindFreeType();
        if (!number)
            return Failure{noFreeType};
        type->device.DEVICE_TYPE = *number;
        type->device.DEVICE_DESC = *name;
        const Status added = AddUserDeviceType(db, m_tables, *type);
        if (added && IsListed(*number))
            m_currentType = *number;
        return added;
    };
    if (Change(add, kWriteFailed))
        ShowInfo(this, "Готово");
}

std::optional<QString> CEditListDlg_POINTID_ALT::AskUniqueName(QString name)
{
    while (const auto entered = AskString(this, name, "Название нового прибора", s_DeviceTypeItem::kNameLength)) {
        if (!m_data.m_DevTypes.DevTypes_IsNameUsed(*entered))
            return entered;
        ShowInfo(this, "Повторное имя типа прибора.\n\nВведите уникальное имя");
        name = *entered;
    }
    return std::nullopt;
}
