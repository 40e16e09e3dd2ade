#include "station/objects/storage/send_ways_storage.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/guid.h"
#include "station/core/json.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/connection.h"
#include "station/objects/reload/change_list.h"

#include <set>

namespace {

constexpr qint32 kUnusedKind = -100;

void WriteUserWay(Database& db, const s_SendWay& way)
{
    const s_SmsProviderSetts& sms = way.m_sms_setts;
    const s_MailSetts& mail = way.m_mail_setts;
    const QString guid = GuidToText(way.m_GUID);
    db.Execute("update SMSWAYS_LIST set M_WAY_CAPTION = ?, M_SENDTYPE = ?, M_SMS_SETTS__M_PROVIDER = ?, "
               "M_SMS_SETTS__M_HOST_ADDR = ?, M_SMS_SETTS__M_HOST_PORT = ?, M_SMS_SETTS__M_NAMING = ?, "
               "M_SMS_SETTS__M_USER = ?, M_SMS_SETTS__M_USERPASS = ?, M_MAILSETS_SMTP_SECURITY_TYPE = ?, "
               "M_MAILSETS_M_MAILSERVER = ?, M_MAILSETS_M_MAILPORT = ?, M_MAILSETS_M_MAILLOGIN = ?, "
               "M_MAILSETS_M_MAILSUBJECT = ?, M_MAILSETS_M_BUSETRANSLIT = ?, M_MAILSETS_CELLLOGON = ? where M_GUID = ?",
               {SqlCut(way.m_way_caption, 255), way.m_sendtype, sms.m_provider, SqlCut(sms.m_host_addr, 1024),
                sms.m_host_port, SqlCut(sms.m_Naming, 1024), SqlCut(sms.m_user, 512), SqlCut(sms.m_userpass, 1024),
                mail.m_mailsets_SMTP_SECURITY_TYPE, SqlCut(mail.m_MailServer, 1024), mail.m_MailPort,
                SqlCut(mail.m_MailLogin, 512), SqlCut(mail.m_MailSubject, 512), mail.m_bUseTranslit, mail.m_CellLogon,
                guid});
    if (!mail.m_mailsets_Password______.isEmpty()) {
        db.Execute("update SMSWAYS_LIST set M_MAILSETS_PASSWORDARCHIV = ? where M_GUID = ?",
                   {mail.m_mailsets_Password______, guid});
    }
}

void WriteWay(Database& db, const s_SendWay& way, TimeKey now)
{
    db.Execute("update SMSWAYS_LIST set M_DEFAULTNESS = ?, M_ISON = ?, M_GUID_REFERENT_ = ?, LASTCHANGETIME_UTC = ?, "
               "DELETED_MARK = 0 where M_GUID = ?",
               {way.m_defaultness, way.m_ison, GuidToText(way.GetReferentGuid()), now, GuidToText(way.m_GUID)});
    if (way.IsUserWay())
        WriteUserWay(db, way);
}

void InsertDeletedRow(Database& db, const QUuid& guid, TimeKey now, qint32 order)
{
    db.Execute("insert into SMSWAYS_LIST (DELETED_MARK, LASTCHANGETIME_UTC, M_GUID, M_WEAK_ORDER) values (1, ?, ?, ?)",
               {now, GuidToText(guid), order});
}

/// Leaves a deletion row for every way of `known` that the list lacks, and returns the other stored ones.
std::set<QUuid> DeleteWaysNotIn(Database& db, const s_SendWaysSetts& list, const s_SendWaysSetts& known, TimeKey now)
{
    std::set<QUuid> kept;
    for (const Row& row : db.Query("select M_GUID from SMSWAYS_LIST")) {
        const QUuid guid = GuidFromText(row.Text(0));
        if (list.contains(guid) || !known.contains(guid)) {
            kept.insert(guid);
            continue;
        }
        db.Execute("delete from SMSWAYS_LIST where M_GUID = ?", {row.Text(0)});
        InsertDeletedRow(db, guid, now, 0);
    }
    return kept;
}

void ReadUserWayRow(const Row& row, s_SendWay& way)
{
    way.m_way_caption = row.Text("M_WAY_CAPTION");
    way.m_sendtype = SendType(row.Int("M_SENDTYPE"));

    s_SmsProviderSetts& sms = way.m_sms_setts;
    sms.m_provider = row.Int("M_SMS_SETTS__M_PROVIDER");
    sms.m_host_addr = row.Text("M_SMS_SETTS__M_HOST_ADDR");
    sms.m_host_port = quint16(row.Int("M_SMS_SETTS__M_HOST_PORT", sms.m_host_port));
    sms.m_Naming = row.Text("M_SMS_SETTS__M_NAMING");
    sms.m_user = row.Text("M_SMS_SETTS__M_USER");
    sms.m_userpass = row.Text("M_SMS_SETTS__M_USERPASS");

    s_MailSetts& mail = way.m_mail_setts;
    mail.m_mailsets_SMTP_SECURITY_TYPE =
        SmtpSecurity(row.Int("M_MAILSETS_SMTP_SECURITY_TYPE", int(mail.m_mailsets_SMTP_SECURITY_TYPE)));
    mail.m_MailServer = row.Text("M_MAILSETS_M_MAILSERVER");
    mail.m_MailPort = quint16(row.Int("M_MAILSETS_M_MAILPORT"));
    mail.m_MailLogin = row.Text("M_MAILSETS_M_MAILLOGIN");
    mail.m_MailSubject = row.Text("M_MAILSETS_M_MAILSUBJECT");
    mail.m_bUseTranslit = row.Bool("M_MAILSETS_M_BUSETRANSLIT");
    mail.m_CellLogon = row.Bool("M_MAILSETS_CELLLOGON");
    mail.m_mailsets_Password______ = row.Bytes("M_MAILSETS_PASSWORDARCHIV");
}

// The old files. Their readers throw Json::Exception for a value of the wrong type.

s_SmsProviderSetts m_a_SendWays_ReadProviderSetts(const Json::Value& json)
{
    try {
        s_SmsProviderSetts sms;
        sms.m_provider = json["m_provider"].asInt();
        sms.m_host_addr = JsonText(json["m_host_addr"]);
        sms.m_host_port = quint16(json["m_host_port"].asUInt());
        sms.m_Naming = JsonText(json["m_Naming"]);
        sms.m_user = JsonText(json["m_user"]);
        return sms;
    } catch (const Json::Exception&) {
        return {};
    }
}

s_MailSetts m_a_SendWays_ReadMailSetts(const Json::Value& json)
{
    s_MailSetts mail;
    mail.m_mailsets_SMTP_SECURITY_TYPE = SmtpSecurity(json["m_mailsets_SMTP_SECURITY_TYPE"].asInt());
    mail.m_MailServer = JsonText(json["m_MailServer"]);
    mail.m_MailPort = quint16(json["m_MailPort"].asUInt());
    mail.m_MailLogin = JsonText(json["m_MailLogin"]);
    mail.m_MailSubject = JsonText(json["m_MailSubject"]);
    return mail;
}

s_SendWay m_a_SendWays_ReadWay(const Json::Value& json)
{
    s_SendWay way;
    way.m_GUID = GuidFromText(JsonText(json["m_GUID"]));
    way.m_defaultness = e_defaultness(json["m_defaultness"].asInt());
    way.SetIsOn(json["m_ison"].asUInt() != 0);
    way.SetReferentGuidFromText(JsonText(json["m_GUID_referent"]));
    way.M_WEAK_ORDER = json["M_WEAK_ORDER"].asInt();
    if (way.IsUserWay()) {
        way.SetCaption(JsonText(json["m_way_caption"]));
        way.m_sendtype = SendType(json["m_sendtype"].asInt());
        way.m_sms_setts = m_a_SendWays_ReadProviderSetts(json["m_sms_setts"]["m_ProviderSetts"]);
        way.m_mail_setts = m_a_SendWays_ReadMailSetts(json["m_mail_setts"]);
    }
    return way;
}

void m_a_SendWays_ReadWayArray(const Json::Value& array, s_SendWaysSetts& list, e_defaultness kind)
{
    const Json::ArrayIndex most = kind == e_defaultness_UserSet ? kMaxUserSendWays : 1;
    for (Json::ArrayIndex i = 0; i < std::min(array.size(), most); ++i) {
        const s_SendWay way = m_a_SendWays_ReadWay(array[i]);
        if (way.m_defaultness == kind && !way.m_GUID.isNull())
            list[way.m_GUID] = way;
    }
}

/// Nothing for a file that is missing or empty; null for one that is not JSON.
std::optional<Json::Value> ReadDocument(const QString& name)
{
    const auto text = platform::ReadFile(platform::InstallationPath(name));
    if (!text || text->isEmpty())
        return std::nullopt;
    return ReadJson(*text).value_or(Json::Value());
}

} // namespace

Status m_a_SendWays_SaveToBase(Database& db, s_SendWaysSetts& list, const s_SendWaysSetts& known)
{
    s_SendWaysSetts saved = list;
    const Status status = TryTransaction(db, [&] {
        const TimeKey now = NextChangeTimeInBase(db, WatchedTable::SendWays);
        auto lastOrder = qint32(db.QueryInt("select max(M_WEAK_ORDER) from SMSWAYS_LIST"));
        const std::set<QUuid> stored = DeleteWaysNotIn(db, saved, known, now);
        for (auto& [guid, way] : saved) {
            const bool isStored = stored.contains(guid);
            const auto before = known.find(guid);
            if (guid.isNull() || (isStored && before != known.end() && before->second == way))
                continue;
            if (!isStored) {
                way.M_WEAK_ORDER = ++lastOrder;
                InsertDeletedRow(db, guid, now, way.M_WEAK_ORDER);
            }
            if (way.IsRule() || way.IsUserWay())
                WriteWay(db, way, now);
        }
    });
    if (status)
        list = std::move(saved);
    return status;
}

std::optional<s_SendWay> ReadSendWayRow(const Row& row)
{
    s_SendWay way;
    way.m_GUID = GuidFromText(row.Text("M_GUID"));
    way.m_defaultness = e_defaultness(row.Int("M_DEFAULTNESS"));
    if (way.m_GUID.isNull() || way.m_defaultness == e_defaultness_None || way.m_defaultness == kUnusedKind)
        return std::nullopt;
    way.SetIsOn(row.Bool("M_ISON"));
    way.M_WEAK_ORDER = row.Int("M_WEAK_ORDER");
    way.SetReferentGuidFromText(row.Text("M_GUID_REFERENT_"));
    if (way.IsUserWay())
        ReadUserWayRow(row, way);
    return way;
}

s_SendWaysSetts m_a_SendWays_LoadFromFile()
{
    constexpr std::pair<const char*, e_defaultness> kMembers[] = {
        {"e_defaultness_byAddress", e_defaultness_byAddress}, {"e_defaultness_ForSms", e_defaultness_ForSms},
        {"e_defaultness_ForGBR", e_defaultness_ForGBR},       {"e_defaultness_ForTechnic", e_defaultness_ForTechnic},
        {"e_defaultness_ForMail", e_defaultness_ForMail},     {"e_defaultness_UserSet", e_defaultness_UserSet},
    };

    s_SendWaysSetts list;
    const Json::Value document = ReadDocument("SMSMAILsetts.json").value_or(Json::Value());
    try {
        for (const auto& [member, kind] : kMembers)
            m_a_SendWays_ReadWayArray(document[member], list, kind);
    } catch (const Json::Exception&) {
        // Harmless: the ways before the damage are still worth having.
    }
    m_a_SendWays_CheckAndFixDefaults(list);
    return list;
}

s_SendWaysSetts SendWaysFromOldSettings()
{
    constexpr std::pair<const char*, e_defaultness> kReferents[] = {
        {"m_GBR_SmsWayGuid", e_defaultness_ForGBR},
        {"Technics_GetWayGuid", e_defaultness_ForTechnic},
    };

    s_SendWaysSetts list = m_a_SendWays_LoadFromFile();
    const auto common = ReadDocument(kCommonSettingsFile);
    if (common && (common->isObject() || common->isNull())) {
        for (const auto& [member, kind] : kReferents) {
            if (const QUuid way = GuidFromText(JsonText((*common)[member])); !way.isNull())
                list.at(m_a_SendWays_GetGuidOfDefaultWay(list, kind)).SetReferentGuid(way);
        }
    }
    m_a_SendWays_CheckAndFixDefaults(list);
    return list;
}
