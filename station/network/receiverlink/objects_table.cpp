#include "station/network/receiverlink/objects_table.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"

namespace {

constexpr auto kListKey = "objects_list";
constexpr auto kAddressKey = "n";
constexpr auto kItemKey = "i";
constexpr quint16 kFirstPartition = 1;

constexpr std::pair<const char*, std::optional<quint8> s_objects_table_item::*> kAttributes[] = {
    {"HD", &s_objects_table_item::HD},
    {"RA", &s_objects_table_item::RA},
    {"TS", &s_objects_table_item::TS},
};

Json::Value AddressToJson(const s_object_address& address)
{
    Json::Value json;
    json["d"] = address.d;
    json["n"] = address.n;
    json["gr"] = address.gr;
    json["p"] = address.p;
    return json;
}

s_object_address AddressFromJson(const Json::Value& json)
{
    s_object_address address;
    Json_GetUnsigned_Def_B(json, "d", address.d, 0);
    Json_GetUnsigned_Def_A(json, "n", address.n, 0);
    Json_GetUnsigned_Def_A(json, "gr", address.gr, 0);
    Json_GetUnsigned_Def_B(json, "p", address.p, kFirstPartition);
    return address;
}

Json::Value ItemToJson(const s_objects_table_item& item)
{
    Json::Value json(Json::objectValue);
    for (const auto& [name, attribute] : kAttributes) {
        if (item.*attribute)
            json[name] = *(item.*attribute);
    }
    return json;
}

s_objects_table_item ItemFromJson(const Json::Value& json)
{
    s_objects_table_item item;
    for (const auto& [name, attribute] : kAttributes) {
        if (quint8 value = 0; Json_GetUnsigned_Def_C(json, name, value, 0))
            item.*attribute = value;
    }
    return item;
}

} // namespace

QString s_objects_table::StatisticsPath()
{
    return platform::InstallationPath("zv3_table_statistics.json");
}

bool s_objects_table::UpdateObject(s_ObjAddr address, const s_objects_table_item& item, quint16 eventCode,
                                   bool objectIsKnown)
{
    if (eventCode == 0 || !objectIsKnown)
        return false;
    const s_object_address key{.n = address.NOMER, .p = std::max<quint16>(address.RAZDEL, kFirstPartition)};
    m_entries.Update([&](Entries& entries) { entries[key] = Entry{item}; });
    return true;
}

void s_objects_table::PurgeExpired()
{
    m_entries.Update([](Entries& entries) {
        std::erase_if(entries, [](const auto& entry) { return entry.second.life.IsExpired(); });
    });
}

s_headers_table s_objects_table::HeadersStats() const
{
    // The texts are made from a copy: every alarm needs this lock.
    s_headers_table headers;
    for (const auto& [address, entry] : m_entries.Get())
        headers.Count(entry.item.HD, entry.item.RA.value_or(0) != 0, entry.item.TS.value_or(0) != 0);
    return headers;
}

Json::Value s_objects_table::ToJson() const
{
    Json::Value document;
    Json::Value& list = document[kListKey] = Json::arrayValue;
    for (const auto& [address, entry] : m_entries.Get()) {
        Json::Value& element = list.append(Json::objectValue);
        element[kAddressKey] = AddressToJson(address);
        element[kItemKey] = ItemToJson(entry.item);
    }
    return document;
}

bool s_objects_table::FromJson(const Json::Value& document)
{
    try {
        Entries entries;
        for (const Json::Value& element : document[kListKey])
            entries[AddressFromJson(element[kAddressKey])] = Entry{ItemFromJson(element[kItemKey])};
        m_entries.Set(std::move(entries));
        return true;
    } catch (const Json::Exception&) {
        Clear();
        return false;
    }
}

bool s_objects_table::LoadFromFile(const QString& path)
{
    Clear();
    const auto text = platform::ReadFile(path);
    const auto document = text ? ReadJson(*text) : std::nullopt;
    return document && FromJson(*document);
}

Status s_objects_table::SaveToFile(const QString& path) const
{
    return platform::ReplaceFile(path, WriteJson(ToJson()));
}
