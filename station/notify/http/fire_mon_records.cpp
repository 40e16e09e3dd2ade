#include "station/notify/http/fire_mon_records.h"

#include "station/core/json.h"

namespace {

/// Unix time to the nearest second.
Json::Value SecondsText(TimeKey key)
{
    constexpr qint64 kHalfSecondMs = 500;
    return JsonString(TimeKeyToUnixTimeText(SystemTimeToTimeKey(TimeKeyToSystemTime(key).addMSecs(kHalfSecondMs))));
}

Json::Value AccountJson(const s_FireMonConnSetts& setts)
{
    Json::Value json;
    json["username"] = JsonString(setts.parUser);
    json["password"] = JsonString(setts.parPassword);
    json["server"] = JsonString(setts.parHost);
    json["port"] = JsonString(setts.parPort);
    return json;
}

Json::Value m_a_FireMon_ObjectJson(const s_FireMonObjectDescribe& object, const s_FireMonConnSetts& setts)
{
    Json::Value json = AccountJson(setts);
    json["object_num"] = Json::UInt{object.object.NOMER};
    json["update_date"] = SecondsText(object.time);
    json["isdeleted"] = !object.on;
    json["name"] = JsonString(object.name);
    json["addr"] = JsonString(object.address);
    json["type"] = JsonString(object.typeName);
    json["description"] = JsonString(object.description);
    json["latitude"] = JsonString(object.latitude);
    json["longitude"] = JsonString(object.longitude);
    return json;
}

Json::Value m_a_FireMon_EventJson(const s_FireMonObjectEvent& event, const s_FireMonConnSetts& setts)
{
    Json::Value json = AccountJson(setts);
    json["object_num"] = Json::UInt{event.object.NOMER};
    json["update_date"] = SecondsText(event.objectChangeTime);
    json["event_date"] = SecondsText(event.time);
    if (event.messageId != 0)
        json["inc_counter"] = JsonString(QString::number(event.messageId));
    if (event.status != 0)
        json["status"] = int{event.status};
    if (event.alarm != 0)
        json["alarm"] = int{event.alarm};
    return json;
}

Json::Value m_a_FireMon_PingJson(const s_FireMonConnSetts& setts)
{
    Json::Value json = AccountJson(setts);
    json["status"] = "PING";
    return json;
}

template <typename Item, typename ToJson>
QByteArray ArrayBody(const std::vector<Item>& items, ToJson toJson)
{
    Json::Value array(Json::arrayValue);
    for (const Item& item : items)
        array.append(toJson(item));
    return WriteJson(array, JsonLayout::Compact, JsonEncoding::Utf8);
}

constexpr std::pair<const char*, QString s_FireMonObjectDescribe::*> kStoredTexts[] = {
    {"latitude", &s_FireMonObjectDescribe::latitude}, {"longitude", &s_FireMonObjectDescribe::longitude},
    {"name", &s_FireMonObjectDescribe::name},         {"address", &s_FireMonObjectDescribe::address},
    {"type", &s_FireMonObjectDescribe::typeName},     {"description", &s_FireMonObjectDescribe::description},
};

Json::Value StoredHead(s_ObjAddr object, TimeKey time)
{
    Json::Value json;
    json["number"] = Json::UInt{object.NOMER};
    json["partition"] = Json::UInt{object.RAZDEL};
    json["time"] = Json::Int64{time};
    return json;
}

s_ObjAddr StoredAddress(const Json::Value& json)
{
    return {quint16(json["number"].asUInt()), quint8(json["partition"].asUInt())};
}

} // namespace

QByteArray FireMonRequestBody(const std::vector<s_FireMonObjectDescribe>& objects, const s_FireMonConnSetts& setts)
{
    return ArrayBody(objects, [&](const auto& object) { return m_a_FireMon_ObjectJson(object, setts); });
}

QByteArray FireMonRequestBody(const std::vector<s_FireMonObjectEvent>& events, const s_FireMonConnSetts& setts)
{
    return ArrayBody(events, [&](const auto& event) { return m_a_FireMon_EventJson(event, setts); });
}

QByteArray FireMonPingBody(const s_FireMonConnSetts& setts)
{
    return ArrayBody(std::vector{setts}, m_a_FireMon_PingJson);
}

Json::Value ToStoredJson(const s_FireMonObjectDescribe& object)
{
    Json::Value json = StoredHead(object.object, object.time);
    json["on"] = object.on;
    for (const auto& [key, text] : kStoredTexts)
        json[key] = JsonString(object.*text);
    return json;
}

Json::Value ToStoredJson(const s_FireMonObjectEvent& event)
{
    Json::Value json = StoredHead(event.object, event.time);
    json["id"] = Json::Int64{event.messageId};
    json["objectTime"] = Json::Int64{event.objectChangeTime};
    json["status"] = Json::UInt{event.status};
    json["alarm"] = Json::UInt{event.alarm};
    return json;
}

void FromStoredJson(const Json::Value& json, s_FireMonObjectDescribe& object)
{
    object = {.object = StoredAddress(json), .on = json["on"].asBool(), .time = json["time"].asInt64()};
    for (const auto& [key, text] : kStoredTexts)
        object.*text = JsonText(json[key]);
}

void FromStoredJson(const Json::Value& json, s_FireMonObjectEvent& event)
{
    event = {.object = StoredAddress(json),
             .messageId = json["id"].asInt64(),
             .time = json["time"].asInt64(),
             .objectChangeTime = json["objectTime"].asInt64(),
             .status = quint16(json["status"].asUInt()),
             .alarm = quint16(json["alarm"].asUInt())};
}
