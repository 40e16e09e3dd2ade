#include "station/editors/configurator/export_commands.h"

#include "platform/process.h"
#include "platform/storage/installation.h"
#include "station/objects/exchange/object_export.h"
#include "station/widgets/prompts.h"

#include <QGuiApplication>
#include <QScopeGuard>

#include <functional>

namespace {

constexpr auto kFileCreated = "Файл успешно создан:\r\n\r\n";

Status UnderWaitCursor(const std::function<Status()>& write)
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto restore = qScopeGuard(&QGuiApplication::restoreOverrideCursor);
    return write();
}

} // namespace

void m_ExportObjects(QWidget* parent, const ReferenceData& data, quint8 workstation,
                     std::optional<s_ObjAddr> onlyObject)
{
    const QString path = ObjectExportPath(onlyObject);
    const Status written = UnderWaitCursor(
        [&] { return ExportObjectsToFile(data, {.workstation = workstation, .onlyObject = onlyObject}, path); });
    if (written)
        ShowInfo(parent, kFileCreated + path);
    else
        ShowWarning(parent, "Нет доступа к файлу экспорта (возможно файл открыт)\r\n\r\n" + written.Reason());
}

void ShowObjectsSpreadsheet(QWidget* parent, const ReferenceData& data)
{
    const QString path = platform::InstallationPath("obj.xls");
    if (const Status written = UnderWaitCursor([&] { return ExportSpreadsheetToFile(data, path); }); !written)
        ShowWarning(parent, "Нет доступа к файлу просмотра (возможно файл открыт)\r\n\r\n" + written.Reason());
    else if (!platform::OpenWithDefaultProgram(path))
        ShowInfo(parent, kFileCreated + path);
}
