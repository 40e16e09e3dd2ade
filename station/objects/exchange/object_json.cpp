#include "station/objects/exchange/object_json.h"

#include "station/core/guid.h"
#include "station/core/json.h"
#include "station/objects/objects_list.h"
#include "station/objects/record/item_list_forms.h"

#include <QtEndian>

#include <cmath>
#include <limits>

namespace {

template <typename Owner, typename T>
struct Member {
    const char* key;
    T Owner::*field;
};

// The members that are simply a field's value.

constexpr std::pair<const char*, ObjectOption> kOptions[] = {
    {"UseTech", ObjectOption::UseTechnician},
    {"RepPerAlarms", ObjectOption::RepeatPeriodicAlarms},
    {"HardMin", ObjectOption::HardMin},
    {"HardTst", ObjectOption::HardTest},
    {"DOLZHNIK", ObjectOption::Debtor},
    {"m_AutoOffByTest_objprop", ObjectOption::AutoOffByTest},
    {"m_AutoOffByAccs_objprop", ObjectOption::AutoOffByAccess},
    {"m_DontStandByOhrnSignal", ObjectOption::DontWaitForArmSignal},
    {"m_bIs_Kommerce", ObjectOption::Commercial},
    {"m_SENDSMSIF_TT_BR_ONLY", ObjectOption::SmsOnlyIfScheduleBroken},
    {"m_bCalmDownTempers", ObjectOption::CalmTampers},
    {"m_bCalmBattRDnKeyrings", ObjectOption::CalmRadioBatteries},
};

/// Inside "Fl1".
constexpr std::pair<const char*, ObjectOption> kLampOptions[] = {
    {"DontShowOffedP", ObjectOption::DontShowOffedPeriodics},
    {"HideSpecSym", ObjectOption::HideSpecialSymbols},
};

constexpr Member<ObjectConfig, quint8> kBytes[] = {
    {"ChanCtrlOn", &ObjectConfig::CHANCTRL_ON},
    {"WS", &ObjectConfig::WORKSTATION},
    {"TechNum", &ObjectConfig::TECHNIC_NUM},
    {"m_PartsCount", &ObjectConfig::M_PARTSCOUNT},
};

constexpr Member<ObjectConfig, bool> kFlags[] = {
    {"bObjectIsIgnored", &ObjectConfig::bObjectIsIgnored},
    {"m_bIs_J_series", &ObjectConfig::M_BIS_J_SERIES},
    {"m_PartsIsUsed", &ObjectConfig::M_PARTSISUSED},
};

constexpr Member<ObjectConfig, QString> kTexts[] = {
    {"CutName", &ObjectConfig::NAME},
    {"Address", &ObjectConfig::ADDRESS},
    {"Describe", &ObjectConfig::DESCRIBE_},
};

/// Inside "msk".
constexpr Member<ObjectConfig, quint32> kZoneMasks[] = {
    {"BZ", &ObjectConfig::ZONE_BEING_MASK},         {"EZ", &ObjectConfig::ZONE_ENTER_MASK},
    {"SZ", &ObjectConfig::ZONE_SHUTDOWN_MASK},      {"FZ", &ObjectConfig::ZONE_FIRE_MASK},
    {"ABZ", &ObjectConfig::ZONE_ALARM_BUTTON_MASK}, {"PZ", &ObjectConfig::ZONE_PASSAGE_MASK},
    {"ODS", &ObjectConfig::ZONE_ODS_MASK},
};

// Inside "FIREMON".
constexpr Member<ObjectConfig, QString> kFireMonTexts[] = {
    {"lat", &ObjectConfig::FIREMON_LATITUDE},
    {"lon", &ObjectConfig::FIREMON_LONGITUDE},
};

// Inside "SMSR5T".
constexpr Member<ObjectConfig, bool> kClientMessageFlags[] = {
    {"O", &ObjectConfig::SMSR5T_ON},
    {"A_ON", &ObjectConfig::SMSR5T_A_ON},
    {"F_ON", &ObjectConfig::SMSR5T_F_ON},
};
constexpr Member<ObjectConfig, QString> kClientMessageTexts[] = {
    {"A_T", &ObjectConfig::SMSR5T_A_TEXT},
    {"F_T", &ObjectConfig::SMSR5T_F_TEXT},
};

// Inside "FB".
constexpr Member<s_ObjFeedbackProps, QString> kFeedbackTexts[] = {
    {"SMS_noAutoAskPeriod", &s_ObjFeedbackProps::FBCK_SMS_NOAUTOASKPERIOD},
    {"SMS_postNaOhrSPulta", &s_ObjFeedbackProps::FBCK_SMS_POSTNAOHRSPULTA},
    {"SMS_outletsDirr", &s_ObjFeedbackProps::FBCK_SMS_OUTLETSDIRR},
};

// Inside its "x14".
constexpr Member<s_ObjFeedbackProps, bool> kRouteFlags[] = {
    {"bIP1_CN0", &s_ObjFeedbackProps::fixedIpAddress},   {"bPassOBXnum", &s_ObjFeedbackProps::passObxNumber},
    {"bThruOBX", &s_ObjFeedbackProps::throughObx},       {"bThruCAN", &s_ObjFeedbackProps::throughCan},
    {"bThruINT", &s_ObjFeedbackProps::throughInternet},  {"bThrDrv0", &s_ObjFeedbackProps::throughDriver},
    {"AllowCalling", &s_ObjFeedbackProps::allowCalling},
};
constexpr Member<s_ObjFeedbackProps, quint8> kRouteBytes[] = {
    {"bySYSnumOBX", &s_ObjFeedbackProps::obxSystemNumber},
    {"bySYSnumCAN", &s_ObjFeedbackProps::canSystemNumber},
};
constexpr const char* kAllowSmsKeys[] = {"AllowSMS1", "AllowSMS2", "AllowSMS3"};
/// The address with its first octet in the low byte.
constexpr auto kIpAddressKey = "FEEDB_IP_PORT.m_fb14_dwdObjIP";

constexpr const char* kRecipientKeys[kRecipientCount] = {"1", "2", "3", "4"};
constexpr const char* kDayKeys[kDayTypeCount] = {"01", "02", "03", "04", "05", "06", "07", "HD"};

// Writing. What is zero or empty is left out, and so is a nested object that stays without members.

using Path = std::initializer_list<const char*>;

void Put(Json::Value& json, Path path, const Json::Value& value)
{
    if (value.isNull())
        return;
    Json::Value* place = &json;
    for (const char* key : path)
        place = &(*place)[key];
    *place = value;
}

Json::Value Of(quint32 number)
{
    return number == 0 ? Json::Value() : Json::Value(number);
}

Json::Value Of(const QString& text)
{
    return text.isEmpty() ? Json::Value() : JsonString(text);
}

template <typename Owner, typename T, std::size_t N>
void Put(Json::Value& json, const Owner& owner, const Member<Owner, T> (&members)[N])
{
    for (const auto& [key, field] : members)
        Put(json, {key}, Of(owner.*field));
}

void PutGeneral(Json::Value& json, const ObjectConfig& object)
{
    Put(json, object, kBytes);
    Put(json, object, kFlags);
    Put(json, object, kTexts);
    Put(json, {"DevType"}, Of(object.DEVICE_TYPE));
    Put(json, {"ObjType"}, Of(quint16(object.OBJECT_TYPE)));
    for (const auto& [key, option] : kOptions)
        Put(json, {key}, Of(object.Has(option)));
    for (const auto& [key, option] : kLampOptions)
        Put(json, {"Fl1", key}, Of(object.Has(option)));
    if (object.CRD_LAT != 0 || object.CRD_LON != 0) {
        json["Lati"] = object.CRD_LAT;
        json["Long"] = object.CRD_LON;
    }
}

void PutZonesAndLists(Json::Value& json, const ObjectConfig& object)
{
    for (const auto& [key, field] : kZoneMasks)
        Put(json, {"msk", key}, Of(object.*field));
    Put(json, {"BlackChannel", "dir"}, Of(object.BLACK_CHANNZ_DIR & 0xFFFE));
    Put(json, {"BlackChannel", "ret"}, Of(object.BLACK_CHANNZ_RET & 0xFFFE));
    Put(json, {"Decoder4p2"}, Of(ObjCond_Codes4p2Text(object.F_4P2)));
    Put(json, {"OBXObjs"}, Of(ObjCond_ObxMessText(object.OBX)));
    Put(json, {"AddEve"}, ObjAddEventsList_ToJson(object.m_CItemsList_OBJZ_ADD_EVE_NEW));
    Put(json, {"RESPONSIBLE_PERSON"}, ObjUsersList_ToJson(object.m_CItemsList_RESPONSIBLE_PERSON));
    Put(json, {"IMEI_OF_OBJECT"}, ObjImeiList_ToJson(object.m_CItemsList_IMEI_OF_OBJECT));
    Put(json, {"CommZn", "Zonez"}, Of(ObjCond_JoinedZonesText(object)));
    Put(json, {"CommZn", "Objectz"}, Of(object.JOINED_OBJECTZ));
    Put(json, {"BlackUser"}, Of(ObjCond_UsersBlackListBits(object)));
    Put(json, {"EnterZonez17more"}, Of(ObjCond_EnterZones17Bits(object)));
}

void PutTimes(Json::Value& json, const ObjectIntervals& intervals, const s_WeekTimeTable& schedule)
{
    const auto putInterval = [&json](const char* key, qint64 value, bool on) {
        Put(json, {"alar", key, "v"}, Of(quint32(value)));
        Put(json, {"alar", key, "o"}, Of(on));
    };
    putInterval("T", intervals.testMinutes, intervals.testOn);
    putInterval("G", intervals.protectionSeconds, intervals.protectionOn);
    putInterval("A", intervals.accessSeconds, true);

    const QString emptyDay = s_SecurityScheduleDay().ToPackedText();
    for (int day = 0; day < kDayTypeCount; ++day) {
        if (const QString text = schedule.days[day].ToPackedText(); text != emptyDay)
            Put(json, {"TT2", kDayKeys[day]}, Of(text));
    }
}

void PutServices(Json::Value& json, const ObjectConfig& object)
{
    if (!object.m_bFireMonAbsent) {
        Json::Value& fireMon = json["FIREMON"];
        Put(fireMon, {"on"}, Of(object.FIREMON_ISON));
        Put(fireMon, object, kFireMonTexts);
    }
    Json::Value& messages = json["SMSR5T"];
    messages["W"] = JsonString(GuidToText(object.SMSR5T_SENDWAY));
    Put(messages, object, kClientMessageFlags);
    Put(messages, object, kClientMessageTexts);
}

void PutRecipient(Json::Value& json, const char* key, const AutoSendRecipient& recipient)
{
    Put(json, {"SMSuser", key}, Of(quint32(recipient.userNumber)));
    Put(json, {"ASTM", key}, Of(recipient.address));
    if (!recipient.wayGuid.isNull())
        Put(json, {"WAYGUID", key}, Of(GuidToText(recipient.wayGuid)));

    const MessFilterTexts filter = MessFilter_BuildTexts(recipient.filter);
    Put(json, {"FltMl", key, "N"}, Of(filter.classes));
    Put(json, {"FltMl", key, "L"}, Of(filter.kinds));
    Put(json, {"FltMl", key, "Z_N"}, Of(filter.zones));
    Put(json, {"FltMl", key, "FPID"}, Of(recipient.filter.cidCodesText));
    Put(json, {"FltMl", key, "CIDparts"}, Of(recipient.filter.cidPartsText));
}

Json::Value FeedbackToJson(const s_ObjFeedbackProps& props)
{
    Json::Value route;
    Put(route, props, kRouteFlags);
    Put(route, props, kRouteBytes);
    for (std::size_t i = 0; i < props.allowSms.size(); ++i)
        Put(route, {kAllowSmsKeys[i]}, Of(props.allowSms[i]));
    Put(route, {kIpAddressKey}, Of(qbswap(props.ipAddress)));
    Put(route, {"Cell"}, Of(props.cellNumber));

    Json::Value json;
    Put(json, {"x14"}, route);
    Put(json, props, kFeedbackTexts);
    Put(json, {"Fl2"}, Of(props.FBCK_FLAGS32));
    Put(json, {"OBXoutl"}, Of(props.FBCK_OBX_OUTLETS));
    Put(json, {"BL_Stan"}, Of(FbckProps_UserBlackListBits(props, FeedbackBlackList::Arming)));
    Put(json, {"BL_Unst"}, Of(FbckProps_UserBlackListBits(props, FeedbackBlackList::Disarming)));
    for (int i = 0; i < kRecipientCount; ++i)
        PutRecipient(json, kRecipientKeys[i], props.recipients[i]);
    return json;
}

// Reading. A missing member is null, which reads as zero or empty; a value of the wrong type throws Json::Exception.

QString TextOf(const Json::Value& value)
{
    return QString::fromStdString(value.asString());
}

/// A number is cut to the width of its field, and a flag is a byte.
template <typename T>
void Take(const Json::Value& value, T& field)
{
    if constexpr (std::is_same_v<T, QString>)
        field = TextOf(value);
    else if constexpr (std::is_same_v<T, bool>)
        field = quint8(value.asUInt()) != 0;
    else
        field = T(value.asUInt());
}

template <typename Owner, typename T, std::size_t N>
void Take(const Json::Value& json, Owner& owner, const Member<Owner, T> (&members)[N])
{
    for (const auto& [key, field] : members)
        Take(json[key], owner.*field);
}

/// A larger number would become an infinity, and an export that holds one cannot be read back at all.
float CoordinateOf(const Json::Value& value)
{
    const double number = value.asDouble();
    if (std::abs(number) > std::numeric_limits<float>::max())
        throw Json::RuntimeError("The coordinate is out of range");
    return float(number);
}

void TakeGeneral(const Json::Value& json, ObjectConfig& object)
{
    Take(json, object, kBytes);
    Take(json, object, kFlags);
    Take(json, object, kTexts);
    Take(json["DevType"], object.DEVICE_TYPE);
    Take(json["ObjType"], object.OBJECT_TYPE);
    for (const auto& [key, option] : kOptions)
        object.Set(option, json[key].asUInt() != 0);
    for (const auto& [key, option] : kLampOptions)
        object.Set(option, json["Fl1"][key].asUInt() != 0);
    if (json.isMember("Lati") && json.isMember("Long")) {
        object.CRD_LAT = CoordinateOf(json["Lati"]);
        object.CRD_LON = CoordinateOf(json["Long"]);
    }
}

void TakeZonesAndLists(const Json::Value& json, ObjectConfig& object)
{
    Take(json["msk"], object, kZoneMasks);
    ObjCond_SetBlackChannels(object, json["BlackChannel"]["dir"].asUInt(), ChannelDirection::Direct);
    ObjCond_SetBlackChannels(object, json["BlackChannel"]["ret"].asUInt(), ChannelDirection::Return);
    object.F_4P2 = ObjCond_Codes4p2FromText(TextOf(json["Decoder4p2"]));
    object.OBX = ObjCond_ObxMessFromText(TextOf(json["OBXObjs"]));
    object.m_CItemsList_OBJZ_ADD_EVE_NEW = ObjAddEventsList_FromJson(json["AddEve"]);
    object.m_CItemsList_RESPONSIBLE_PERSON = json.isMember("UserName")
                                                 ? ObjUsersList_FromOldText(TextOf(json["UserName"]))
                                                 : ObjUsersList_FromJson(json["RESPONSIBLE_PERSON"]);
    object.m_CItemsList_IMEI_OF_OBJECT = ObjImeiList_FromJson(json["IMEI_OF_OBJECT"]);
    ObjCond_ParseZoneList16(object, TextOf(json["CommZn"]["Zonez"]));
    object.JOINED_OBJECTZ = NormalizeJoinedObjects(TextOf(json["CommZn"]["Objectz"]));
    ObjCond_SetUsersBlackListFromBits(object, TextOf(json["BlackUser"]));
    ObjCond_SetEnterZones17FromBits(object, TextOf(json["EnterZonez17more"]));
}

ObjectIntervals ReadIntervals(const Json::Value& json)
{
    if (json.isNull())
        return {};
    const auto on = [&json](const char* key) { return json[key]["o"].asUInt() != 0; };
    const auto value = [&json](const char* key) {
        return std::clamp<qint64>(json[key]["v"].asUInt(), kMinIntervalValue, kMaxIntervalValue);
    };
    return {on("T"), value("T"), on("G"), value("G"), value("A")};
}

/// Older documents have one window for all working days, and one grace period for the whole week.
s_WeekTimeTable ReadOldSchedule(const Json::Value& json)
{
    constexpr const char* kOldDayKeys[kDayTypeCount] = {"BUD", "BUD", "BUD", "BUD", "BUD", "SUB", "VOS", "PRA"};
    s_WeekTimeTable schedule;
    for (int day = 0; day < kDayTypeCount; ++day) {
        const Json::Value& window = json[kOldDayKeys[day]];
        const auto byte = [&window](const char* key) { return quint8(window[key].asUInt()); };
        schedule.days[day].Set(window["o"].asUInt() != 0, byte("H1"), byte("M1"), byte("H2"), byte("M2"),
                               quint8(json["Delt"].asUInt()));
    }
    return schedule;
}

void TakeSchedule(const Json::Value& json, s_WeekTimeTable& schedule)
{
    if (json.isMember("TTb"))
        schedule = ReadOldSchedule(json["TTb"]);
    if (json.isMember("TT2")) {
        for (int day = 0; day < kDayTypeCount; ++day)
            schedule.days[day] = s_SecurityScheduleDay::FromPackedText(TextOf(json["TT2"][kDayKeys[day]]));
    }
}

void TakeServices(const Json::Value& json, ObjectConfig& object)
{
    object.m_bFireMonAbsent = false;
    object.FIREMON_ISON = json["FIREMON"]["on"].asUInt() != 0;
    Take(json["FIREMON"], object, kFireMonTexts);

    if (const Json::Value& messages = json["SMSR5T"]; messages.isObject()) {
        object.SMSR5T_SENDWAY = GuidFromText(TextOf(messages["W"]));
        Take(messages, object, kClientMessageFlags);
        Take(messages, object, kClientMessageTexts);
    }
}

AutoSendRecipient ReadRecipient(const Json::Value& json, const char* key, const s_SendWaysSetts& ways)
{
    AutoSendRecipient recipient;
    Take(json["SMSuser"][key], recipient.userNumber);
    recipient.SetAddress(TextOf(json["ASTM"][key]));
    recipient.SetKnownWay(GuidFromText(TextOf(json["WAYGUID"][key])), ways);

    const Json::Value& filter = json["FltMl"][key];
    recipient.filter = MessFilter_ParseTexts({TextOf(filter["N"]), TextOf(filter["L"]), TextOf(filter["Z_N"])});
    MessFilter_SetCidTexts(recipient.filter, TextOf(filter["FPID"]), TextOf(filter["CIDparts"]));
    return recipient;
}

void TakeFeedback(const Json::Value& json, const s_SendWaysSetts& ways, s_ObjFeedbackProps& props)
{
    const Json::Value& route = json["x14"];
    Take(route, props, kRouteFlags);
    Take(route, props, kRouteBytes);
    for (std::size_t i = 0; i < props.allowSms.size(); ++i)
        Take(route[kAllowSmsKeys[i]], props.allowSms[i]);
    props.ipAddress = qbswap(route[kIpAddressKey].asUInt());
    props.SetCellNumber(TextOf(route["Cell"]));

    Take(json, props, kFeedbackTexts);
    Take(json["Fl2"], props.FBCK_FLAGS32);
    Take(json["OBXoutl"], props.FBCK_OBX_OUTLETS);
    FbckProps_SetUserBlackListFromBits(props, FeedbackBlackList::Arming, TextOf(json["BL_Stan"]));
    FbckProps_SetUserBlackListFromBits(props, FeedbackBlackList::Disarming, TextOf(json["BL_Unst"]));
    for (int i = 0; i < kRecipientCount; ++i)
        props.recipients[i] = ReadRecipient(json, kRecipientKeys[i], ways);
}

} // namespace

Json::Value ObjectToJson(const ObjectDocument& document, bool withoutDescription)
{
    Json::Value json;
    json["N"] = document.address.NOMER;
    json["P"] = document.address.RAZDEL;
    PutGeneral(json, document.object);
    PutZonesAndLists(json, document.object);
    PutTimes(json, document.intervals, document.object.m_TimeTable);
    PutServices(json, document.object);
    Put(json, {"FB"}, FeedbackToJson(document.object.m_FeedBackProps));
    if (withoutDescription)
        json.removeMember("Describe");
    return json;
}

std::optional<ObjectDocument> m_a_ConditionsNP_LoadFrJson(const Json::Value& json, const s_SendWaysSetts& ways)
{
    try {
        ObjectDocument document;
        Take(json["N"], document.address.NOMER);
        Take(json["P"], document.address.RAZDEL);
        if (!document.address.IsValid())
            return std::nullopt;
        document.deleted = json["bIdDeleted"].asUInt() != 0;
        if (document.deleted)
            return document;

        TakeGeneral(json, document.object);
        TakeZonesAndLists(json, document.object);
        document.intervals = ReadIntervals(json["alar"]);
        TakeSchedule(json, document.object.m_TimeTable);
        TakeServices(json, document.object);
        TakeFeedback(json["FB"], ways, document.object.m_FeedBackProps);
        return document;
    } catch (const Json::Exception&) {
        return std::nullopt;
    }
}

std::optional<ObjectDocument> m_a_ConditionsNP_LoadFrJson(const Json::Value& json, const s_SendWaysSetts& ways,
                                                          CZV3ObjectsList& objects, s_ObjAddr key)
{
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    auto document = object ? m_a_ConditionsNP_LoadFrJson(json, ways) : std::nullopt;
    if (!document || document->deleted)
        return document;
    object->Config() = document->object;
    objects.m_a_ObjTimers_GetRawPtr(key)->SetIntervals(document->intervals, true);
    objects.ResolveJoinedObjects();
    return document;
}
