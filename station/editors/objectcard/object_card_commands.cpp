// The card's buttons that open other windows.

#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/pictures/picture_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/station_state.h"
#include "station/editors/lists/codes_4p2_editor.h"
#include "station/editors/lists/contact_id_editor.h"
#include "station/editors/lists/obx_editor.h"
#include "station/editors/lists/persons_editor.h"
#include "station/editors/lists/zone_events_editor.h"
#include "station/editors/objectcard/feedback/feedback_dialog.h"
#include "station/editors/objectcard/feedback/recipients_dialog.h"
#include "station/editors/objectcard/object_card.h"
#include "station/objects/reference_data.h"
#include "station/widgets/prompts.h"
#include "station/widgets/widget_tools.h"

#include <QFileInfo>

namespace {

constexpr int kMainPicture = 0;

std::unique_ptr<QDialog> MakeListEditor(QWidget* parent, const ObjectCardContext& context, s_ObjEditRequest& record,
                                        ObjectList list)
{
    const quint16 deviceType = record.m_Object.DEVICE_TYPE;
    switch (list) {
    case ObjectList::Codes4p2:
        return std::make_unique<CEditListDlg_OBJZ_4P2>(parent, context.data, record);
    case ObjectList::ContactId:
        return std::make_unique<CEditListDlg_POINTID_ALT>(parent, context.state, context.data, deviceType, deviceType,
                                                          context.memory.contactIdType);
    case ObjectList::ObxMessages:
        return std::make_unique<CEditListDlg_OBX_MESS_ACTIONS>(parent, context.data, record);
    case ObjectList::ZoneEvents:
        return std::make_unique<CEditListDlg_OBJZ_ADD_EVE_NEW>(parent, context.data, record);
    case ObjectList::Persons:
        return std::make_unique<CEditListDlg_RESPONSIBLE_PERSON>(parent, context.data, record);
    case ObjectList::Feedback:
        return std::make_unique<CEditListDlg_OBJZ_FEEDBACK>(
            parent, record.m_Object.m_FeedBackProps, record.m_OldAddr.NOMER,
            context.state.m_settings.m_25server_listener_udp_port_of_obxetherdet_ForZorlink);
    case ObjectList::Notifications:
        break;
    }
    return std::make_unique<CEditListDlg_SMSHTTPSERV>(parent, record.m_Object.m_FeedBackProps,
                                                      context.data.m_a_SendWays);
}

/// Starts in the folder of the picture that was chosen last.
std::optional<QString> ChoosePictureFile(QWidget* parent)
{
    const platform::s_RegistryKey variables(kSettingsStoreVarsKey);
    const QString lastPictureValue = "defaultLoadPictureFromPath";
    const QString last = variables.ReadString(lastPictureValue).value_or(QString());
    const QString folder =
        last.isEmpty() ? platform::InstallationFolder() : QFileInfo(platform::MapStoredPath(last)).path();
    auto path = ChooseFileToOpen(parent, "Выберите файл с изображением", folder,
                                 {{"Все разрешённые файлы", "*.bmp;*.jpg;*.jpeg;*.png;*.gif"},
                                  {"файл BMP (*.bmp)", "*.bmp"},
                                  {"файл JPG (*.jpg)", "*.jpg"},
                                  {"файл GIF (*.gif)", "*.gif"},
                                  {"все файлы(*.*)", "*.*"}});
    if (path)
        variables.WriteString(lastPictureValue, *path);
    return path;
}

} // namespace

void CObjectEditorDialog::OpenList(ObjectList list)
{
    if (const Status allowed = CheckListOpening(Objects(), m_record, list, m_deviceTypeChanged))
        MakeListEditor(this, m_context, m_record, list)->exec();
    else
        ShowInfo(this, allowed.Reason());
}

void CObjectEditorDialog::ShowPicture()
{
    if (TypedAddress() == m_record.m_OldAddr)
        m_context.host.ShowPicture(m_record.m_OldAddr);
    else
        ShowInfo(this, "Был изменён номер объекта. Нажмите \"Применить\"");
}

void CObjectEditorDialog::AttachPicture()
{
    const auto path = ChoosePictureFile(this);
    if (!path)
        return;
    if (const Status saved = CheckObjectIsSaved(Objects(), m_record); !saved)
        return ShowInfo(this, saved.Reason());
    if (!LoadPictureFromFile(*path))
        return ShowWarning(this, "Не удалось загрузить\nЭтот файл не читается как изображение.");
    const Status stored =
        m_context.pictures.m_a_ObjPict_SetPictureFromFile(m_record.m_OldAddr, kMainPicture, *path, true);
    if (!stored)
        return ShowWarning(this, "Не удалось загрузить\n" + stored.Reason());
    ShowInfo(this, "Загружено");
    m_context.host.ShowPicture(m_record.m_OldAddr);
}
