#include "station/objects/record/item_list_forms.h"

#include "station/core/json.h"
#include "station/core/text/text_helpers.h"
#include "station/database/schema/conversions/old_text_forms.h"

namespace {

constexpr std::size_t kMaxImeisInDocument = 100;
constexpr std::array kPhoneKeys = {"PH1", "PH2", "PH3", "PH4", "PH5"};

/// Unlike JsonText, takes a number as its digits and throws for an array or an object.
QString TextMember(const Json::Value& json, const char* name)
{
    return QString::fromStdString(json[name].asString());
}

void PutText(Json::Value& json, const char* name, const QString& text)
{
    if (!text.isEmpty())
        json[name] = JsonString(text);
}

void PutNumber(Json::Value& json, const char* name, int number)
{
    if (number != 0)
        json[name] = number;
}

Json::Value PartToJson(const s_ObjAddEventPart& part)
{
    Json::Value json;
    PutText(json, "t", part.text);
    PutNumber(json, "c", part.color);
    json["q"] = part.quit != 0 ? 1 : 0;
    return json;
}

s_ObjAddEventPart PartFromJson(const Json::Value& json)
{
    try {
        return {TextMember(json, "t"), quint8(json["c"].asUInt()), json["q"].asUInt() != 0};
    } catch (const Json::Exception&) {
        return {};
    }
}

Json::Value PersonToJson(const s_ResponsiblePersonItem& person)
{
    Json::Value json;
    json["UID"] = int{person.UID_IN_DEVICE};
    PutText(json, "NAME", person.NAME);
    for (std::size_t i = 0; i < kPhoneKeys.size(); ++i)
        PutText(json, kPhoneKeys[i], person.phones[i]);
    PutNumber(json, "NUM", person.USERNUM_FORDEV);
    PutNumber(json, "SER_MAB", person.SER_MOBILE_ALARM_BUT);
    return json;
}

s_ResponsiblePersonItem PersonFromJson(const Json::Value& json)
{
    s_ResponsiblePersonItem person;
    person.UID_IN_DEVICE = quint8(json["UID"].asUInt());
    person.NAME = TextMember(json, "NAME");
    for (std::size_t i = 0; i < kPhoneKeys.size(); ++i)
        person.phones[i] = TextMember(json, kPhoneKeys[i]);
    person.USERNUM_FORDEV = quint8(json["NUM"].asUInt());
    person.SER_MOBILE_ALARM_BUT = json["SER_MAB"].asUInt() != 0;
    return person;
}

} // namespace

Json::Value ObjAddEventsList_ToJson(const ObjAddEventsList& list)
{
    Json::Value json;
    for (const auto& [zone, item] : list) {
        Json::Value& entry = json[std::to_string(zone)];
        entry["b"] = PartToJson(item.onBreak);
        entry["r"] = PartToJson(item.onRestore);
    }
    return json;
}

ObjAddEventsList ObjAddEventsList_FromJson(const Json::Value& json)
{
    ObjAddEventsList list;
    for (const std::string& name : json.getMemberNames()) {
        const auto zone = quint8(TextToInt64(QString::fromStdString(name)));
        if (zone != 0)
            ItemsMap_PutIfKeyed(list, {zone, PartFromJson(json[name]["b"]), PartFromJson(json[name]["r"])});
    }
    return list;
}

Json::Value ObjUsersList_ToJson(const s_RespPersonList& list)
{
    Json::Value json;
    for (const auto& [id, person] : list)
        json.append(PersonToJson(person));
    return json;
}

s_RespPersonList ObjUsersList_FromJson(const Json::Value& json)
{
    s_RespPersonList list;
    for (const Json::Value& element : json) {
        if (list.size() == s_RespPersonList::kMaxPersons)
            break;
        if (!element["UID"].isNull())
            ItemsMap32_Put(list, PersonFromJson(element));
    }
    return list;
}

Json::Value ObjImeiList_ToJson(const ObjImeiList& list)
{
    Json::Value json;
    for (const auto& [imei, item] : list) {
        Json::Value& entry = json.append(Json::Value());
        entry["IMEI"] = Json::UInt64{imei};
        PutNumber(entry, "IN_USE", item.IN_USE);
    }
    return json;
}

ObjImeiList ObjImeiList_FromJson(const Json::Value& json)
{
    ObjImeiList list;
    for (const Json::Value& element : json) {
        if (list.size() == kMaxImeisInDocument)
            break;
        if (!element["IMEI"].isNull())
            ObjItemsMap_Put4(list, {element["IMEI"].asUInt64(), element["IN_USE"].asUInt() != 0});
    }
    return list;
}

s_RespPersonList ObjUsersList_FromOldText(const QString& text)
{
    s_RespPersonList list;
    for (const OldObjectUser& user : ParseOldObjectUsers(text))
        ItemsMap32_Put(
            list,
            {.UID_IN_DEVICE = quint8(list.size()), .NAME = user.name, .USERNUM_FORDEV = quint8(user.numberInDevice)});
    return list;
}
