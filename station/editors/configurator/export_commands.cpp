#include "station/editors/configurator/export_commands.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/objects/exchange/object_export.h"
#include "station/widgets/prompts.h"
#include "station/widgets/widget_tools.h"

#include <QFileInfo>

#include <functional>

namespace {

Status UnderWaitCursor(const std::function<Status()>& write)
{
    const WaitCursor wait;
    return write();
}

/// A file that is there and cannot be opened has a text of its own; a full disk, say, gets the general one.
void TellFailure(QWidget* parent, const QString& path, const Status& failure, const QString& noAccess,
                 const QString& general)
{
    if (QFileInfo::exists(path) && !QFile(path).open(QIODevice::ReadWrite))
        ShowWarning(parent, noAccess + "\r\n\r\n" + failure.Reason());
    else
        ShowError(parent, general + "\r\n\r\n" + failure.Reason());
}

} // namespace

void m_ExportObjects(QWidget* parent, const ReferenceData& data, quint8 workstation,
                     std::optional<s_ObjAddr> onlyObject)
{
    const QString path = ObjectExportPath(onlyObject);
    const Status written = UnderWaitCursor(
        [&] { return ExportObjectsToFile(data, {.workstation = workstation, .onlyObject = onlyObject}, path); });
    if (written)
        ShowInfo(parent, "Файл успешно создан:\r\n\r\n" + path);
    else
        TellFailure(parent, path, written, "Нет доступа к файлу экспорта (возможно файл открыт)",
                    "При создании файла возникла ошибка.");
}

void ShowObjectsSpreadsheet(QWidget* parent, const ReferenceData& data, OperatorInterface& ui)
{
    const QString path = platform::PathBesideOpenFile(platform::InstallationPath("obj.xls"));
    if (const Status written = UnderWaitCursor([&] { return ExportSpreadsheetToFile(data, path); }); !written)
        TellFailure(parent, path, written, "Нет доступа к файлу просмотра (возможно файл открыт)",
                    "При работе с файлом Excel возникла ошибка.");
    else
        ui.Open(path);
}
