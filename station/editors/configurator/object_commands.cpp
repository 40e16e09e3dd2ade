#include "station/editors/configurator/object_commands.h"

#include "station/core/operator_interface.h"
#include "station/core/pictures/picture_store.h"
#include "station/database/console_rights.h"
#include "station/database/maintenance.h"
#include "station/database/station_state.h"
#include "station/editors/configurator/export_commands.h"
#include "station/editors/lists/contact_id_editor.h"
#include "station/editors/objectcard/multi_edit_dialog.h"
#include "station/editors/objectcard/object_card.h"
#include "station/editors/settings/settings_windows.h"
#include "station/network/companion/message_service.h"
#include "station/objects/exchange/object_import.h"
#include "station/objects/object_edit_request.h"
#include "station/objects/reference_data.h"
#include "station/runtime/operations.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/prompts.h"

ObjectCommands::ObjectCommands(QWidget& window, StationRuntime& runtime, SettingsWindows& windows,
                               ObjectCardMemory& cardMemory, std::function<void(s_ObjAddr)> showPicture)
    : m_window(window), m_runtime(runtime), m_windows(windows), m_cardMemory(cardMemory),
      m_showPicture(std::move(showPicture))
{
}

s_ObjAddr ObjectCommands::Create(s_ObjAddr model)
{
    if (!May(Action::CreateObject))
        return {};
    // Another workstation may just have taken the address that looks free here.
    m_runtime.Refresh().ReloadNow();
    auto record = NewObjectRequest(m_runtime.Data().m_Objects, model, Rights());
    if (!record) {
        ShowWarning(&m_window, "Нельзя добавить ещё объекты. База переполнена");
        return {};
    }
    const int outcome = RunCard(*record);
    if (outcome == CObjectEditorDialog::Cancelled)
        return {};
    // An earlier object of that address may have left its pictures behind.
    m_runtime.Pictures().m_a_ObjPict_DeleteAll(record->m_Addr, false);
    const bool goesOn = outcome == CObjectEditorDialog::Applied && CheckRights(m_runtime.State(), Action::EditObject);
    return goesOn ? Edit(record->m_Addr) : record->m_Addr;
}

s_ObjAddr ObjectCommands::Edit(s_ObjAddr address)
{
    while (Exists(address) && May(Action::EditObject)) {
        s_ObjEditRequest record(m_runtime.Data().m_Objects, address, address, ObjectCardMode::Edit, Rights());
        const int outcome = RunCard(record);
        if (outcome == CObjectEditorDialog::Cancelled)
            break;
        address = record.m_Addr;
        if (outcome == CObjectEditorDialog::AppliedAndClosed)
            break;
    }
    return address;
}

void ObjectCommands::View(s_ObjAddr address)
{
    if (!Exists(address))
        return;
    s_ObjEditRequest record(m_runtime.Data().m_Objects, address, address, ObjectCardMode::View, Rights());
    try {
        RunCard(record);
    } catch (const std::exception& error) {
        qWarning("An object card could not be opened: %s", error.what());
        ShowError(&m_window, "Ошибка при открытии карточки");
    }
}

void ObjectCommands::Delete(s_ObjAddr address)
{
    if (address.IsNull() || !May(Action::DeleteObject))
        return;
    const CZV3ObjectsList& objects = m_runtime.Data().m_Objects;
    const QString name = GetDisplayText(address, objects);
    if (!Exists(address)) {
        ShowWarning(&m_window, QString("объекта с таким номером %1 нет в базе данных").arg(name));
        return;
    }
    s_ObjEditRequest record(objects, address, address, ObjectCardMode::Edit, Rights());
    record.m_Operation = ObjectEditOperation::Delete;
    if (!Confirm(QString("Вы действительно хотите удалить объект %1 ?").arg(name), "УДАЛЕНИЕ ОБЪЕКТА", true))
        return;
    if (Save(record) && !m_runtime.Pictures().m_a_ObjPict_DeleteAll(address, true))
        ShowWarning(&m_window, "Не удалось удалить КАРТИНКУ объекта на сервере");
}

void ObjectCommands::EditAll()
{
    CMultiEditObj_DIALOG dialog(&m_window, m_runtime.State());
    dialog.exec();
    if (dialog.Changed())
        m_runtime.Refresh().ReloadNow();
}

void ObjectCommands::EditContactIdSignals()
{
    CEditListDlg_POINTID_ALT(&m_window, m_runtime.State(), m_runtime.Data(), 0, kLastDeviceType,
                             m_cardMemory.contactIdType)
        .exec();
    m_windows.RedrawMainWindow();
}

void ObjectCommands::ExportAll()
{
    if (Confirm("Вы действительно хотите экспортировать объекты?(сохранить в файл)", "Подтвердите ЭКСПОРТ объектов"))
        m_ExportObjects(&m_window, m_runtime.Data(), m_runtime.State().Workstation());
}

void ObjectCommands::Import()
{
    if (!Confirm("Вы действительно хотите импортировать объекты?(загрузить из файла)\r\n\r\n"
                 "Все объекты, которые есть в файле, станут такими, какими были при экспорте.",
                 "Подтвердите ИМПОРТ объектов"))
        return;

    const auto chooseFile = [this](const QString& offeredPath) {
        const FileFilter filter{"файл экспорта объектов *.obj_json", "*.obj_json"};
        const auto path = ChooseFileToOpen(&m_window, "Импорт объектов", offeredPath, {filter});
        m_window.setVisible(!path);
        return path.value_or(QString());
    };
    const auto reload = [this](Progress&) { m_runtime.Refresh().ReloadNow(); };
    if (CZorvanNView_MakeImport_new_FrJson(m_runtime.Data(), m_runtime.State(), m_runtime.Ui(), {chooseFile, reload}))
        AnnounceImport();
    m_window.show();
}

/// Has every workstation read all tables again.
void ObjectCommands::AnnounceImport()
{
    auto progress =
        m_runtime.Ui().StartProgress({.caption = "Инициализация таблиц после импорта объектов", .stopEnabled = false});
    progress->Show(true);
    progress->SetPercent(0);
    // Not given the progress window: alarms are being taken in again, and must not be written inside this transaction.
    const Status touched = DB_InitTables_TouchAll(m_runtime.State().m_db);
    progress.reset();
    if (!touched)
        ShowError(&m_window, "Не удалось инициализировать таблицы после импорта.\r\n\r\n" + touched.Reason());
    m_runtime.Refresh().ReloadNow();
    m_windows.RedrawMainWindow();
}

bool ObjectCommands::HasFireMonitoring() const
{
    return m_runtime.Options().fireMonitoring;
}

void ObjectCommands::SetLampPanelHidden(bool hidden)
{
    m_windows.SetLampPanelHidden(hidden);
}

void ObjectCommands::RequestCoordinates(s_ObjAddr address)
{
    m_runtime.Companion().AskCoordinates(address);
}

void ObjectCommands::ExportObject(QWidget* parent, s_ObjAddr address)
{
    m_ExportObjects(parent, m_runtime.Data(), m_runtime.State().Workstation(), address);
}

quint32 ObjectCommands::Rights() const
{
    return m_runtime.State().m_configuratorOperator.rights;
}

bool ObjectCommands::May(Action action) const
{
    return CheckRights(m_runtime.State(), action).OrTell(m_runtime.Ui());
}

bool ObjectCommands::Exists(s_ObjAddr address) const
{
    return m_runtime.Data().m_Objects.m_a_ConditionsNP_contains(address);
}

bool ObjectCommands::Confirm(const QString& question, const QString& title, bool grave)
{
    m_windows.SetLampPanelHidden(true);
    const auto answer = ShowMessageBox(&m_window, grave ? QMessageBox::Critical : QMessageBox::Question, question,
                                       title, QMessageBox::Yes | QMessageBox::No, QMessageBox::No);
    m_windows.SetLampPanelHidden(false);
    return answer == QMessageBox::Yes;
}

int ObjectCommands::RunCard(s_ObjEditRequest& record)
{
    const ObjectCardContext context{m_runtime.State(), m_runtime.Data(), m_runtime.Pictures(), *this, m_cardMemory};
    return CObjectEditorDialog(&m_window, context, record).exec();
}

bool ObjectCommands::Save(const s_ObjEditRequest& record)
{
    if (!SaveObjectEdit(m_runtime.Context(), m_runtime.Pictures(), record))
        return false;
    // A deleted object leaves the list only with a reload.
    m_runtime.Refresh().ReloadNow();
    m_windows.RedrawMainWindow();
    return true;
}
