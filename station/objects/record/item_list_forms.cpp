#include "station/objects/record/item_list_forms.h"

#include "station/core/json.h"
#include "station/core/text/delim_reader.h"
#include "station/core/text/text_helpers.h"

#include <QRegularExpression>

namespace {

constexpr std::size_t kMaxImeisInDocument = 100;
constexpr int kLastOldUserNumber = 30;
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

/// The groups of the match are the zone counted from 0, the quit flag, the colour and "break text~restore text".
s_ObjAddEventItem AddEventFromOldEntry(const QRegularExpressionMatch& entry)
{
    const auto digit = [&](int group) { return quint8(entry.captured(group).toInt()); };
    const QString texts = entry.captured(4);
    s_ObjAddEventItem item;
    item.ZONE = digit(1) + 1;
    item.onBreak = {texts.section('~', 0, 0), digit(3), digit(2)};
    item.onRestore.text = texts.section('~', 1).replace('~', '-');
    return item;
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

ObjAddEventsList ParseOldAddEventsLines(const QString& text)
{
    static const QRegularExpression kHead(R"(^\d\|)");
    static const QRegularExpression kEntry(R"((\d)\|(\d)\|(\d)\|([^\|]*)\|)");

    const auto head = kHead.match(text);
    if (!head.hasMatch())
        return {};
    ObjAddEventsList list;
    for (int position = head.capturedEnd(); position < text.size();) {
        const auto entry = kEntry.match(text, position);
        if (!entry.hasMatch())
            return {};
        ItemsMap_PutIfKeyed(list, AddEventFromOldEntry(entry));
        position = entry.capturedEnd();
    }
    return list;
}

s_RespPersonList ObjUsersList_FromOldText(const QString& text)
{
    s_RespPersonList list;
    s_DelimReader reader(text);
    if (!reader.ReadInt(s_RespPersonList::kMaxPersons))
        return list;
    const int fieldsPerUser = reader.Rows();
    if (fieldsPerUser < 2)
        return list;

    // Of a text with more than a number and a name for each user, only the first user can be trusted.
    const int users = fieldsPerUser == 2 ? reader.Columns() : 1;
    for (quint8 id = 0; id < users; ++id) {
        const qint64 number = TextToInt64(reader.ReadText(kItemTextLength));
        if (number < 0 || number > kLastOldUserNumber || !reader.NextField())
            break;
        ItemsMap32_Put(list, {.UID_IN_DEVICE = id,
                              .NAME = reader.ReadText(kItemTextLength).trimmed(),
                              .USERNUM_FORDEV = quint8(number)});
        reader.NextField();
    }
    return list;
}
