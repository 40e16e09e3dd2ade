#include "station/objects/exchange/object_import.h"

#include "common/text/utf8_mark.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/database/maintenance.h"
#include "station/database/message_hold.h"
#include "station/database/station_state.h"
#include "station/objects/exchange/object_export.h"
#include "station/objects/exchange/object_json.h"
#include "station/objects/group_warnings.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

#include <QFileInfo>

namespace {

using namespace std::chrono_literals;

constexpr auto kRule = "---------------------------------------------------\r\n\r\n";
constexpr auto kErrorsHeading = "*** Ошибки при импорте объектов ***\r\n"
                                "Некоторые параметры по нижеперечисленным объектам\r\n"
                                "могли быть изменены на заводские значения.\r\n"
                                "(Обратите на эти объекты внимание)\r\n\r\n";
constexpr auto kRemarksHeading = "*** Замечания при импорте объектов ***\r\n"
                                 "Нижеперечисленные объекты были добавлены после создания\r\n"
                                 "файла экспорта, то есть в файле нет информации о них.\r\n"
                                 "Поэтому эти объекты оставлены без изменений\r\n\r\n";

constexpr auto kNoTypeHeading = "*** Неизвестные типы приборов ***\r\n"
                                "На этой станции нет типов приборов нижеперечисленных объектов,\r\n"
                                "поэтому их сигналы Contact ID остаются без расшифровки.\r\n"
                                "Добавьте эти типы или выберите другие в карточках объектов\r\n\r\n";

enum class ImportFlag { Written, NotInFile, Refused };
using ImportFlags = std::map<s_ObjAddr, ImportFlag>;

Result<Json::Value> ReadExportFile(const QString& path)
{
    const QFileInfo file(path);
    if (!file.isFile() || !file.isReadable() || file.size() == 0)
        return Failure{"Не удалось открыть файл"};
    const auto text = platform::ReadFile(path);
    if (!text)
        return Failure{"Не удалось чтение из файла"};
    // An editor may have saved it as UTF-8, which would otherwise garble every name.
    auto root = ParseJson(*text, text->isValidUtf8() ? JsonEncoding::Utf8 : JsonEncoding::Cp1251);
    if (root)
        return root;
    return Failure{root.Reason().isEmpty() ? "Не удалось разобрать json из файла (2)"
                                           : "Не удалось разобрать json из файла (1)\r\n\r\n" + root.Reason()};
}

/// Many an object is called "Дача", so the name decides only where an address is missing.
bool IsSameCustomer(const ObjectConfig& left, const ObjectConfig& right)
{
    const bool haveAddresses = !left.ADDRESS.isEmpty() && !right.ADDRESS.isEmpty();
    return haveAddresses ? left.ADDRESS == right.ADDRESS : left.NAME == right.NAME;
}

/// The file of another station has its own customers under the same numbers.
QStringList ReplacedCustomers(const ReferenceData& data, const Json::Value& root)
{
    QStringList replaced;
    for (const Json::Value& element : root) {
        const auto document = m_a_ConditionsNP_LoadFrJson(element, data.m_a_SendWays);
        const CObjectCondition* present =
            document && !document->deleted ? data.m_Objects.m_a_ConditionsNP_GetRawPtr(document->address) : nullptr;
        if (!present || IsSameCustomer(*present, document->object))
            continue;
        const auto difference = present->NAME != document->object.NAME ? &ObjectConfig::NAME : &ObjectConfig::ADDRESS;
        replaced << QString("%1 %2 → %3")
                        .arg(GetDisplayTextForRec(document->address, *present), present->*difference,
                             document->object.*difference);
    }
    return replaced;
}

bool ConfirmReplacement(QStringList replaced, OperatorInterface& ui)
{
    constexpr int kLinesOnScreen = 10;
    if (replaced.isEmpty())
        return true;
    if (const int others = replaced.size() - kLinesOnScreen; others > 0)
        replaced = replaced.mid(0, kLinesOnScreen) << QString("и ещё %1").arg(others);
    return ui.Ask({.text = "Под этими номерами в файле другие объекты:\n\n" + replaced.join("\n") +
                           "\n\nИмпорт заменит ими прежние. Продолжить?",
                   .severity = Severity::Warning}) == Answer::Yes;
}

struct ChangeTimes {
    TimeKey forWorkstations;
    TimeKey forFireMonitoring; ///< At the least.
};

ImportFlag WriteDocument(Database& db, const ReferenceData& data, ObjectDocument& document, const ChangeTimes& times)
{
    const CObjectCondition* before = data.m_Objects.m_a_ConditionsNP_GetRawPtr(document.address);
    if (document.object.FIREMON_ISON || (before && before->FIREMON_ISON))
        document.object.FIREMON_LASTSENT_SERV_UTC = std::max(GetUtcNowTimeKey(), times.forFireMonitoring);
    // An object that is being supervised keeps its intervals.
    const s_ObjTimers* timers = data.m_Objects.m_a_ObjTimers_GetRawPtr(document.address);
    try {
        WriteObjectToBase(db, document.address, document.object, timers ? timers->Intervals() : document.intervals,
                          times.forWorkstations);
        return ImportFlag::Written;
    } catch (const DatabaseError& error) {
        if (error.IsConnectionLost())
            throw;
        return ImportFlag::Refused;
    }
}

/// Nothing when the operator has stopped the import. Throws DatabaseError when all of it is rolled back.
std::optional<ImportFlags> WriteDocuments(const ReferenceData& data, const StationState& state, const Json::Value& root,
                                          Progress& progress)
{
    // The station's timers go on under the progress window. What they write must not share this transaction's fate.
    Database db;
    db.Open(state.m_db.Location(), state.Account());
    Transaction transaction(db);
    // Taken before the newest row is overwritten: a client may have counted up to it.
    const ChangeTimes times{NextChangeTimeInBase(db, WatchedTable::Objects),
                            FireMonitoringChangeTime(db, GetUtcNowTimeKey())};

    ImportFlags flags;
    for (const s_ObjAddr key : data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast())
        flags[key] = ImportFlag::NotInFile;

    qint64 done = 0;
    for (const Json::Value& element : root) {
        progress.SetPercent(int(++done * 100 / root.size()));
        if (progress.PumpAndIsStopped())
            return std::nullopt;
        auto document = m_a_ConditionsNP_LoadFrJson(element, data.m_a_SendWays);
        if (document && !document->deleted)
            flags[document->address] = WriteDocument(db, data, *document, times);
    }
    transaction.Commit();
    return flags;
}

/// `verdictOf` gives nothing for an object that is no part of the section, which is empty without any.
QString ReportSection(const CZV3ObjectsList& objects, const ImportFlags& flags, const QString& heading,
                      const std::function<QString(s_ObjAddr, ImportFlag)>& verdictOf)
{
    std::vector<std::pair<s_ObjAddr, ImportFlag>> sorted(flags.begin(), flags.end());
    std::ranges::stable_sort(sorted, {}, [](const auto& entry) { return entry.first.RAZDEL; });

    QString lines;
    for (const auto& [key, flag] : sorted) {
        if (const QString verdict = verdictOf(key, flag); !verdict.isEmpty())
            lines += QString("объект %1 \t%2\r\n").arg(GetDisplayText(key, objects), verdict);
    }
    return lines.isEmpty() ? lines : kRule + heading + lines;
}

void Report(const ReferenceData& data, const ImportFlags& flags, OperatorInterface& ui)
{
    const auto verdictFor = [](ImportFlag wanted, const QString& verdict) {
        return [=](s_ObjAddr, ImportFlag flag) { return flag == wanted ? verdict : QString(); };
    };
    const auto unknownType = [&data](s_ObjAddr address, ImportFlag flag) {
        const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
        const bool isUnknown =
            flag == ImportFlag::Written && object && !data.m_DevTypes.DevTypes_GetByType(object->DEVICE_TYPE);
        return isUnknown ? QString("тип %1").arg(object->DEVICE_TYPE) : QString();
    };
    const CZV3ObjectsList& objects = data.m_Objects;
    const QString sections =
        ReportSection(objects, flags, kErrorsHeading, verdictFor(ImportFlag::Refused, "ошибка")) +
        ReportSection(objects, flags, kNoTypeHeading, unknownType) +
        ReportSection(objects, flags, kRemarksHeading, verdictFor(ImportFlag::NotInFile, "оставлен без изменения"));
    const QString text = sections.isEmpty() ? QString() : "ОТЧЁТ произведённого импорта объектов\r\n" + sections;
    const Status written =
        platform::ReplaceFile(ImportReportPath(), text.isEmpty() ? QByteArray() : kUtf8Mark + text.toUtf8());
    if (text.isEmpty())
        return;
    if (!written)
        ui.Notify({"Не удалось записать отчёт об импорте.\r\n" + written.Reason()});
    else
        ui.Open(ImportReportPath());
}

QString WarnOfImportedGroups(const ReferenceData& data, const StationState& state, const ImportFlags& flags)
{
    std::set<int> groups;
    for (const auto& [key, flag] : flags) {
        if (const auto* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(key); object && flag == ImportFlag::Written)
            groups.insert(object->WORKSTATION);
    }
    return WarnOfGroups(data, state, groups);
}

bool Import(ReferenceData& data, StationState& state, OperatorInterface& ui, const ObjectImportHost& host,
            const Json::Value& root)
{
    const MessageHold hold(state);

    const auto progress = ui.StartProgress({.caption = "Импорт объектов из файла", .delay = 1s});
    std::optional<ImportFlags> flags;
    if (const Status stored = TryDatabase([&] { flags = WriteDocuments(data, state, root, *progress); }); !stored)
        ui.Notify(
            {.text = "Импорт не выполнен, изменения отменены.\r\n\r\n" + stored.Reason(), .severity = Severity::Error});
    if (!flags)
        return false;

    host.reload(*progress);
    Report(data, *flags, ui);
    if (const QString warning = WarnOfImportedGroups(data, state, *flags); !warning.isEmpty())
        ui.Notify({warning});
    return std::ranges::count(*flags, ImportFlag::Written, &ImportFlags::value_type::second) > 0;
}

} // namespace

bool CZorvanNView_MakeImport_new_FrJson(ReferenceData& data, StationState& state, OperatorInterface& ui,
                                        const ObjectImportHost& host)
{
    if (!state.IsServer() || !CheckEdit(state, Action::ImportObjects)) {
        ui.Notify({state.IsServer() ? "Нет прав на изменение базы" : "Импорт можно производить только на сервере!"});
        return false;
    }
    const QString path = host.chooseFile(ObjectExportPath());
    if (path.isEmpty())
        return false;
    const auto root = ReadExportFile(path);
    if (!root) {
        ui.Notify({root.Reason()});
        return false;
    }
    return ConfirmReplacement(ReplacedCustomers(data, *root), ui) && Import(data, state, ui, host, *root);
}

QString ImportReportPath()
{
    return platform::InstallationPath("отчёт.txt");
}
