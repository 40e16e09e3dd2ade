#include "station/objects/exchange/object_export.h"

#include "common/text/utf8_mark.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/core/rights/workstation_number.h"
#include "station/objects/exchange/object_json.h"
#include "station/objects/reference_data.h"

namespace {

QStringList SpreadsheetCells(const ReferenceData& data, s_ObjAddr key, const CObjectCondition& object,
                             const SpreadsheetFormat& format)
{
    const auto text = [&format](QString value) { return value.replace(format.from, format.to); };
    const auto objectType = data.m_a_ObjectTypes.find(object.OBJECT_TYPE);
    const auto deviceType = data.m_DevTypes.DevTypes_GetByType(object.DEVICE_TYPE);
    return {
        QString::number(key.NOMER),
        QString::number(key.RAZDEL),
        object.bObjectIsIgnored ? "Откл." : "",
        objectType != data.m_a_ObjectTypes.end() ? text(objectType->second) : QString(),
        text(ObjCond_ImportanceText(object)),
        text(object.NAME),
        text(object.ADDRESS),
        deviceType ? text(deviceType->DEVICE_DESC) : QString(),
        QString::number(object.WORKSTATION),
        "??",
        "??",
        text(object.DESCRIBE_),
    };
}

} // namespace

Json::Value m_a_ConditionsNP_CPConfDialog_objectToJson__whenNOTdeleting_1(const ReferenceData& data,
                                                                          const ObjectExportOptions& options)
{
    Json::Value array(Json::arrayValue);
    data.m_Objects.ForEach([&](s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers& timers) {
        if (options.onlyObject && key != *options.onlyObject)
            return;
        if (WsNum_IsClient(options.workstation) && !data.IsObjectOfWorkstation(key, options.workstation))
            return;
        ObjectDocument document{key, object.Config(), timers.Intervals()};
        document.object.JOINED_OBJECTZ = ObjCond_JoinedObjectsText(object);
        array.append(ObjectToJson(document, options.withoutDescription));
    });
    return array;
}

Status ExportObjectsToFile(const ReferenceData& data, const ObjectExportOptions& options, const QString& path)
{
    return platform::ReplaceFile(
        path, WriteJson(m_a_ConditionsNP_CPConfDialog_objectToJson__whenNOTdeleting_1(data, options)));
}

QString m_a_ConditionsNP_CPConfDialog_PutToExcel(const ReferenceData& data, const SpreadsheetFormat& format)
{
    QString rows;
    data.m_Objects.ForEach([&](s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers&) {
        for (const QString& cell : SpreadsheetCells(data, key, object, format))
            rows += format.quote + cell + format.quote + format.separator;
        rows += format.rowEnd;
    });
    return rows;
}

QString ObjectExportPath(std::optional<s_ObjAddr> onlyObject)
{
    const QString name =
        onlyObject ? QString::asprintf("N%05u_R%02u", unsigned{onlyObject->NOMER}, unsigned{onlyObject->RAZDEL})
                   : "objects";
    return platform::InstallationPath(name + ".obj_json");
}

Status ExportSpreadsheetToFile(const ReferenceData& data, const QString& path)
{
    const QStringList captions = {
        "Номер", "Раздел",    "Отключен",       "Тип объекта",      "Важность",       "Краткое наименование",
        "Адрес", "Охр.устр.", "Рабочая группа", "Время охр(будни)", "Время охр(вых)", "Описание",
    };
    const SpreadsheetFormat format;
    const QString heading = format.quote + captions.join(format.quote + format.separator + format.quote) + format.quote;
    return platform::ReplaceFile(
        path, kUtf8Mark + (heading + format.rowEnd + m_a_ConditionsNP_CPConfDialog_PutToExcel(data, format)).toUtf8());
}
