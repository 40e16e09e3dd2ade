#include "station/core/settings/settings_documents.h"

#include "common/bytes/aes.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/guid.h"
#include "station/core/json.h"
#include "station/core/settings/stored_secrets.h"
#include "station/core/text/text_helpers.h"

#include <QRegularExpression>

#include <variant>
#include <vector>

namespace {

using platform::s_RegistryKey;

constexpr auto kPortNameKey = "LastComPortName_new";
constexpr auto kPortSpeedKey = "LastComPortSpeed_new";
constexpr auto kAutoSaveKey = "m_dwdLogAutoSaveValue";
constexpr auto kLogFolderKey = "m_csLogSavePath__";
constexpr auto kLogRemainderKey = "m_dwdLogRemainderValue";
constexpr auto kServerAddressKey = "m_CThread_client_of_ZV2plus->m_props_mutexed.addr";
constexpr auto kTunnelKey = "zebedee";
constexpr qint64 kMaxDocumentSize = 16 << 20;

/// Whether older versions kept the value in the settings store.
enum class InStore { Yes, No };

struct Field {
    const char* key;
    std::variant<QString*, bool*, quint8*, quint16*, quint32*, qint32*> value;
    InStore inStore = InStore::Yes;
};
using Fields = std::vector<Field>;

template <typename... Handlers>
struct Overloaded : Handlers... {
    using Handlers::operator()...;
};
template <typename... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;

// The key of most members is their own name.
#define MEMBER(name) #name, &settings.name

/// In reading order, which matters: reading stops at a mistyped number. The secrets come first, or such a slip
/// would bring back the default keys and the next save would store them.
Fields CommonFields(s_ProgramSettings& settings, MessFilterTexts& technicsFilter)
{
    return {
        {MEMBER(m_databasePassword), InStore::No},
        {MEMBER(m_chiefPassword), InStore::No},
        {MEMBER(m_linkKey), InStore::No},
        {MEMBER(m_deviceKey), InStore::No},
        {MEMBER(m_programmingPassword), InStore::No},
        {MEMBER(m_databaseUser), InStore::No},
        {MEMBER(m_databasePort), InStore::No},
        {kPortNameKey, &settings.m_panelPortName, InStore::No},
        {kPortSpeedKey, &settings.m_panelPortSpeed, InStore::No},
        {MEMBER(m_AutoAskBalansInfo.m_Address)},
        {MEMBER(m_AutoAskBalansInfo.m_period)},
        {"m_CThread_server_of_Cabinet->m_server_port", &settings.m_cabinetPort},
        {MEMBER(m_Cabinet_ison)},
        {MEMBER(m_Cabinet_send_unreg_obj)},
        {MEMBER(m_comport_xxxx)},
        {MEMBER(m_ModemsList.m_Modem_N0_COM), InStore::No},
        {MEMBER(m_ModemsList.m_UssdAdr_N0)},
        {MEMBER(m_bUseBlackChannelsLists)},
        {MEMBER(m_bShowGPSInLoaderLog)},
        {MEMBER(m_bShowTestInWatcherAndBaseLog)},
        {MEMBER(m_bShowMinInWatcherAndBaseLog)},
        {MEMBER(m_bSEND_UNREGISTRED_OBJ_TO_BASE)},
        {MEMBER(m_bDontShowTrevozhIfEmptyMask)},
        {MEMBER(m_bDontShowShutedDownZonezMessages)},
        {MEMBER(m_bAutoOffFromZorvan_byTest)},
        {MEMBER(m_bAutoOffFromZorvan_byAccess)},
        {MEMBER(m_wChopNum)},
        {MEMBER(m_wTMF_4p2_TimeOut)},
        {MEMBER(m_wTMF_kyr_TimeOut)},
        {MEMBER(m_wTMF_ITS_TimeOut)},
        {MEMBER(m_ModemDisappMessage)},
        {MEMBER(m_IPRecieverDisappMessage), InStore::No},
        {MEMBER(m_bCounterOfEfirIsOn)},
        {MEMBER(m_wCounterOfEfirTriggerValue)},
        {MEMBER(m_bAutoSetWatcherCursorOnTop_byNewMess)},
        {MEMBER(m_bLogAutoSave)},
        {"Technics_GetMail", &settings.m_technicsAddress},
        {"Technics_GetMailFilter", &technicsFilter.classes},
        {"Technics_GetMailFilter_L", &technicsFilter.kinds},
        {"Technics_GetMailFilter_Z_N", &technicsFilter.zones},
        {MEMBER(m_bOnceObjectQuiting)},
        {MEMBER(m_rescopy_bOn)},
        {MEMBER(m_rescopy_byHours)},
        {MEMBER(m_rescopy_byMaxNumOfFiles)},
        {MEMBER(m_rescopy_csPathTo__)},
        {MEMBER(m_calltoProgrammString)},
        {MEMBER(m_bDoQuitingForTemperatureSensor)},
        {MEMBER(m_bQuitPeriodikaRepeatings)},
        {MEMBER(m_IPReceiv_On)},
        {MEMBER(m_25server_TCP_port)},
        {MEMBER(m_25server_listener_udp_port_of_obxetherdet_ForZorlink)},
        {MEMBER(m_bDontSiren_MinLost)},
        {MEMBER(m_bSoundOff)},
        {MEMBER(m_bSoundOff_Siren)},
        {MEMBER(m_bSoundOff_SirenIfHasOwnSound)},
        {MEMBER(m_bSoundOff_Remind)},
        {MEMBER(m_bSoundOff_MAttach)},
        {MEMBER(m_AutoRemoveFromBottomWhenNoAlarms)},
        {MEMBER(m_bAlienWSsoundOff)},
        {MEMBER(m_bDontShowMaskIn_DOSTUP_POSTANOVKA)},
        {MEMBER(m_bDontShow_PULT_NE_PODKLU4EN)},
        {MEMBER(m_wVPUlost_whenSayFirstTO)},
        {MEMBER(m_bEdiObjectsOnly_dntshow__log_Nmessz)},
        {MEMBER(m_bDontSiren_Technic)},
        {MEMBER(m_bInternetIsPriorityFroFB14)},
        {MEMBER(m_bServer1_forFB14)},
        {MEMBER(m_bServer2_forFB14)},
        {MEMBER(m_byModemPodkluchenK_comp0_PKP1)},
        {kLogFolderKey, &settings.m_csLogSavePath__},
        {kLogRemainderKey, &settings.m_dwdLogRemainderValue, InStore::No},
        {MEMBER(m_SMSforR5T.m_CELL), InStore::No},
        {MEMBER(m_SMSforR5T.m_ON), InStore::No},
    };
}

/// The only number comes last, so that a slip in it costs nothing else.
Fields NetworkFields(s_ProgramSettings& settings)
{
    return {
        {"m_CThread_server_of_ZV2plus->m_props_mutexed.server_port__", &settings.m_netServerPort},
        {kServerAddressKey, &settings.m_netClientAddress},
        {"m_CThread_client_of_ZV2plus->m_props_mutexed.port", &settings.m_netClientPort},
        {"_Login_", &settings.m_netLogin},
        {"_Pass_", &settings.m_netPassword},
        {MEMBER(m_byWorkStation)},
    };
}

Fields TunnelFields(s_ProgramSettings& settings)
{
    return {{MEMBER(m_tonnel_port)}, {MEMBER(m_client_port)}};
}

#undef MEMBER

void WriteFields(Json::Value& document, const Fields& fields)
{
    for (const Field& field : fields) {
        Json::Value& member = document[field.key];
        std::visit(Overloaded{[&](QString* text) { member = JsonString(*text); },
                              [&](auto* number) { member = Json::Int64{*number}; }},
                   field.value);
    }
}

/// Returns the key of the mistyped number that stopped the reading, if any.
std::optional<QString> ReadFields(const Json::Value& document, const Fields& fields)
{
    for (const Field& field : fields) {
        const char* key = field.key;
        try {
            std::visit(Overloaded{[&](QString* text) { Json_GetString_Def(document, key, *text, *text); },
                                  [&](bool* flag) { Json_GetUnsigned_Def_D(document, key, *flag, *flag); },
                                  [&](quint8* number) { Json_GetUnsigned_Def_C(document, key, *number, *number); },
                                  [&](quint16* number) { Json_GetUnsigned_Def_B(document, key, *number, *number); },
                                  [&](quint32* number) { Json_GetUnsigned_Def_A(document, key, *number, *number); },
                                  [&](qint32* number) { Json_GetInt_Def(document, key, *number, *number); }},
                       field.value);
        } catch (const Json::Exception&) {
            return key;
        }
    }
    return {};
}

void ReadStoredFields(const s_RegistryKey& store, const Fields& fields)
{
    for (const Field& field : fields) {
        if (field.inStore == InStore::No)
            continue;
        const QString key = field.key;
        std::visit(Overloaded{[&](QString* text) { *text = store.ReadString(key).value_or(*text); },
                              [&](bool* flag) { *flag = store.ReadBool(key).value_or(*flag); },
                              [&](quint8* number) { *number = store.ReadByte(key).value_or(*number); },
                              [&]<typename T>(T* number) {
                                  if (const auto stored = store.ReadDword(key))
                                      *number = static_cast<T>(*stored);
                              }},
                   field.value);
    }
}

Result<QByteArray> ReadText(const char* fileName)
{
    return platform::ReadFile(platform::InstallationPath(fileName), kMaxDocumentSize);
}

Result<Json::Value> ParseDocument(const QByteArray& text)
{
    static const QRegularExpression place("Line (\\d+)");
    if (text.isEmpty())
        return Failure{"файл пуст"};
    if (text.startsWith("\xEF\xBB\xBF"))
        return Failure{"он сохранён в UTF-8, а нужна кодировка Windows-1251"};
    auto document = ParseJson(text);
    if (document && document->isObject())
        return document;
    const auto line = place.match(document.Reason());
    return Failure{line.hasMatch() ? "ошибка в строке " + line.captured(1) : "это не файл настроек"};
}

/// What to do about a document of which there is no copy. Deleting the common one would let the receiver in under the
/// public key: it would hand over its alarms, and the station could not read them.
QString AdviceWithoutCopy(const QString& fileName)
{
    return fileName == kCommonSettingsFile
               ? R"(оставьте в нём только ключ связи, {"m_linkKey" : "ключ, как в приёмнике"}, а прочее задайте заново)"
               : "удалите его и задайте его настройки заново";
}

/// Nothing when the document cannot be read, which is noted in `faults`.
std::optional<Json::Value> ReadDocument(const char* fileName, DocumentFaults& faults)
{
    const auto text = ReadText(fileName);
    const auto document = text ? ParseDocument(*text) : Failure{text.Reason()};
    if (document)
        return *document;
    const QString place = text ? platform::InstallationPath(fileName) + ": " : QString();
    faults.unread[fileName] =
        QString("Файл настроек не читается: %1.\n\nДо его исправления действуют настройки по умолчанию, и в этот файл "
                "ничего не записывается. Исправьте его или верните из копии и перезапустите программу. Если копии нет, "
                "%2.")
            .arg(place + document.Reason(), AdviceWithoutCopy(fileName));
    return {};
}

void NoteMistyped(const char* fileName, const std::optional<QString>& key, DocumentFaults& faults)
{
    const QString path = platform::InstallationPath(fileName);
    if (key)
        faults.mistyped[fileName] =
            QString("Файл настроек прочитан не до конца: %1 (%2 - не число).\n\nНепрочитанные настройки действуют по "
                    "умолчанию. Прежний текст останется в файле %3: закройте программу, исправьте его и верните ему "
                    "прежнее имя.")
                .arg(path, *key, platform::DamagedCopyPath(path));
}

/// False when part of the text is lost on the reader: it is not JSON, or holds a mistyped number.
bool IsReadToItsEnd(const QByteArray& text)
{
    // The keys of the two documents differ, so one trial of all fields serves both.
    const auto document = ParseDocument(text);
    s_ProgramSettings trial;
    MessFilterTexts technicsFilter;
    return document && !ReadFields(*document, CommonFields(trial, technicsFilter)) &&
           !ReadFields(*document, NetworkFields(trial)) && !ReadFields((*document)[kTunnelKey], TunnelFields(trial));
}

/// One stray comma or quotation mark must not cost the station its settings and keys for good.
Status CopyAsideIfDamaged(const char* fileName)
{
    const auto text = ReadText(fileName);
    if (!text || text->isEmpty() || IsReadToItsEnd(*text))
        return {};
    const QString copy = platform::DamagedCopyPath(platform::InstallationPath(fileName));
    qWarning("%s is damaged; its text is kept as %s", fileName, qUtf8Printable(copy));
    return platform::ReplaceFile(copy, *text, platform::FileAccess::OwnerOnly);
}

Status SaveDocument(const s_ProgramSettings& settings, const char* fileName, Json::Value document, const Fields& fields)
{
    if (IsUnread(settings, fileName))
        return Failure{QString("Файл %1 при запуске не прочитан, поэтому и не перезаписан.").arg(fileName)};
    WriteFields(document, fields);
    if (Status kept = CopyAsideIfDamaged(fileName); !kept)
        return kept;
    return platform::ReplaceFile(platform::InstallationPath(fileName), WriteJson(document),
                                 platform::FileAccess::OwnerOnly);
}

void WarnOfKeyLength(const s_ProgramSettings& settings, const char* name, const QString& key)
{
    if (key.size() != kAesKeySize && !settings.IsLocked(key))
        qWarning("%s: \"%s\" must have %d characters; it is cut or filled with blanks", kCommonSettingsFile, name,
                 kAesKeySize);
}

void KeepSomeReserveCopies(s_ProgramSettings& settings)
{
    constexpr quint8 kFewestCopies = 3;
    if (settings.m_rescopy_byMaxNumOfFiles == 0)
        settings.m_rescopy_byMaxNumOfFiles = kFewestCopies;
}

/// Empty when the file cannot be read.
Json::Value StoredCommonDocument()
{
    const auto text = ReadText(kCommonSettingsFile);
    const auto document = text ? ParseDocument(*text) : Failure{text.Reason()};
    return document ? *document : Json::Value(Json::objectValue);
}

Status SaveCommon(s_ProgramSettings& settings, const s_SendWaysSetts& ways)
{
    Json::Value document;
    document["BaseLastFullPath"] = R"(C:\ZORVAN2\BASE\Zorvan2.fdb)";
    document[kAutoSaveKey] = settings.m_dwdLogAutoSaveValue;

    const QUuid responseTeamRule = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForGBR);
    const auto responseTeamWay = m_a_SendWays_ResolveWayForAddress(ways, responseTeamRule, {});
    const std::pair<const char*, QUuid> chosenWays[] = {
        {"Technics_GetWayGuid", settings.GetTechnicsWayGuid(ways)},
        {"m_GBR_SmsWayGuid", responseTeamWay ? responseTeamWay->m_GUID : QUuid()},
    };
    const Json::Value stored = StoredCommonDocument();
    for (const auto& [key, way] : chosenWays) {
        // A station that moves in brings this file before its database, which may take the ways from here.
        document[key] = way.isNull() ? stored.get(key, "") : JsonString(GuidToText(way));
    }

    MessFilterTexts technicsFilter = MessFilter_BuildTexts(settings.m_technicsFilter);
    return SaveDocument(settings, kCommonSettingsFile, document, CommonFields(settings, technicsFilter));
}

Status SaveNetwork(s_ProgramSettings& settings)
{
    Json::Value document;
    WriteFields(document[kTunnelKey], TunnelFields(settings));
    return SaveDocument(settings, kNetworkSettingsFile, document, NetworkFields(settings));
}

void ReadCommonFromStore(s_ProgramSettings& settings, const Fields& fields)
{
    const s_RegistryKey vars(kSettingsStoreVarsKey);
    if (!vars.Exists())
        return;
    ReadStoredFields(s_RegistryKey(kSettingsStoreKey),
                     {{kPortNameKey, &settings.m_panelPortName}, {kPortSpeedKey, &settings.m_panelPortSpeed}});
    ReadStoredFields(vars, fields);
    if (vars.ReadString(kLogFolderKey))
        ReadStoredFields(vars, {{kLogRemainderKey, &settings.m_dwdLogRemainderValue}});
}

void LoadCommon(s_ProgramSettings& settings, DocumentFaults& faults)
{
    MessFilterTexts technicsFilter = MessFilter_BuildTexts(settings.m_technicsFilter);
    const Fields fields = CommonFields(settings, technicsFilter);
    if (!platform::IsNameTaken(platform::InstallationPath(kCommonSettingsFile))) {
        ReadCommonFromStore(settings, fields);
    } else if (const auto document = ReadDocument(kCommonSettingsFile, faults)) {
        const s_ProgramSettings defaults;
        settings.m_panelPortName = defaults.m_panelPortName;
        settings.m_panelPortSpeed = defaults.m_panelPortSpeed;
        settings.m_AutoAskBalansInfo = {};
        NoteMistyped(kCommonSettingsFile, ReadFields(*document, fields), faults);
    }

    settings.m_technicsFilter = MessFilter_ParseTexts(technicsFilter);
    settings.SetBalancePeriod(settings.m_AutoAskBalansInfo.m_period);
    settings.Set4p2Timeout(settings.m_wTMF_4p2_TimeOut);
    settings.SetKyrTimeout(settings.m_wTMF_kyr_TimeOut);
    settings.SetItsTimeout(settings.m_wTMF_ITS_TimeOut);
    settings.UpdateLogAutoSave(settings.m_dwdLogRemainderValue);
    KeepSomeReserveCopies(settings);
    if (!faults.mistyped.contains(kCommonSettingsFile))
        settings.m_OwnWsRecord.SetName("empty");
}

void ReadNetworkFromStore(s_ProgramSettings& settings)
{
    const s_RegistryKey vars(kSettingsStoreVarsKey);
    if (const auto address = vars.ReadDword("m_dwdIP_server"))
        settings.m_netClientAddress = IpTextNormalize(QString::number(*address), false);
    ReadStoredFields(vars, NetworkFields(settings));
}

/// A client that started as a server would show its operator no alarm.
std::optional<int> FindWorkstationInDamagedText()
{
    static const QRegularExpression member(R"("m_byWorkStation"\s*:\s*"?(\d+))");
    const auto text = ReadText(kNetworkSettingsFile);
    const auto match = text ? member.match(QString::fromLatin1(*text)) : QRegularExpressionMatch();
    return match.hasMatch() ? std::optional(match.captured(1).toInt()) : std::nullopt;
}

void LoadNetwork(s_ProgramSettings& settings, DocumentFaults& faults)
{
    if (!platform::IsNameTaken(platform::InstallationPath(kNetworkSettingsFile))) {
        ReadNetworkFromStore(settings);
    } else if (const auto document = ReadDocument(kNetworkSettingsFile, faults)) {
        settings.m_netServerPort = settings.m_netClientPort = s_ProgramSettings::kDefaultNetworkPort;
        settings.SetTunnelDefaults();
        NoteMistyped(kNetworkSettingsFile, ReadFields((*document)[kTunnelKey], TunnelFields(settings)), faults);
        NoteMistyped(kNetworkSettingsFile, ReadFields(*document, NetworkFields(settings)), faults);
    }

    const bool isDamaged =
        faults.unread.contains(kNetworkSettingsFile) || faults.mistyped.contains(kNetworkSettingsFile);
    const std::optional<int> workstation = isDamaged ? FindWorkstationInDamagedText() : settings.m_byWorkStation;
    settings.SetWorkStation(workstation.value_or(settings.m_byWorkStation));
    faults.isWorkstationLost = !workstation || WsNum_IsStandalone(settings.GetWorkStation());
    if (faults.isWorkstationLost && !isDamaged)
        faults.mistyped[kNetworkSettingsFile] =
            QString(
                "Неверен номер рабочей станции (m_byWorkStation) в файле настроек %1. Он должен быть 1 у сервера, от "
                "2 до %2 у клиента.")
                .arg(platform::InstallationPath(kNetworkSettingsFile))
                .arg(kLastWorkstation);
}

} // namespace

Status SaveSettingsDocuments(s_ProgramSettings& settings, const s_SendWaysSetts& ways)
{
    if (settings.m_csLogSavePath__.isEmpty())
        settings.m_csLogSavePath__ = s_ProgramSettings::GetDefaultLogFolder();
    KeepSomeReserveCopies(settings);

    auto stored = WithSealedSecrets(settings);
    if (!stored)
        return Failure{stored.Reason()};
    const Status common = SaveCommon(*stored, ways);
    const Status network = SaveNetwork(*stored);
    return common ? network : common;
}

DocumentFaults LoadSettingsDocuments(s_ProgramSettings& settings)
{
    DocumentFaults faults;
    LoadCommon(settings, faults);
    LoadNetwork(settings, faults);
    OpenSecrets(settings, faults.unread);
    settings.SetNetAccount(settings.GetNetLogin(), settings.GetNetPassword());
    WarnOfKeyLength(settings, "m_linkKey", settings.m_linkKey);
    WarnOfKeyLength(settings, "m_deviceKey", settings.m_deviceKey);
    return faults;
}

std::optional<quint32> ReadEarlierRowsLimit()
{
    const Json::Value limit = StoredCommonDocument()[kAutoSaveKey];
    if (!limit.isUInt())
        return {};
    const s_ProgramSettings defaults;
    return limit.asUInt() + defaults.m_dwdRowsInWatcherGrid - defaults.m_dwdLogAutoSaveValue;
}
