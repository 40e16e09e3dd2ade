#include "station/core/records/event_code_forms.h"

#include "station/core/json.h"
#include "station/core/text/text_helpers.h"
#include "station/core/xml/xml_document.h"

namespace {

constexpr quint8 kXmlDefaultColor = 4;

s_EventCodeEntry EntryFromJson(const Json::Value& json)
{
    return {.key = s_CidCode::FromValue(json["_CID"].asUInt()),
            .text = QString::fromStdString(json["t"].asString()).left(s_EventCodeEntry::kTextLength),
            .action = quint16(json["act"].asUInt()),
            .needQuit = json["quit"].asUInt() != 0,
            .soundOn = json["snd"].asUInt() != 0,
            .colorIndex = quint8(json["colinx"].asUInt())};
}

/// Reads the current element, "work".
void ReadWorkingValue(CXmlDocument& xml, s_EventCodeEntry& entry)
{
    entry.action = quint16(TextToInt64(xml.GetAttrib("a")));
    entry.needQuit = TextToInt64(xml.GetAttrib("q")) != 0;
    entry.soundOn = TextToInt64(xml.GetAttrib("s")) != 0;
    entry.colorIndex = quint8(TextToInt64(xml.GetAttrib("c")));
    if (!xml.EnterChildLevel())
        return;
    if (xml.FindNextElement("t"))
        entry.text = xml.GetData().left(s_EventCodeEntry::kTextLength);
    xml.LeaveChildLevel();
}

/// Reads the current element, "signal". Its factory value, "dflt", is of no use to the station.
s_EventCodeEntry ReadSignal(CXmlDocument& xml)
{
    s_EventCodeEntry entry{.text = "?", .colorIndex = kXmlDefaultColor};
    entry.key.Set(quint32(TextToInt64(xml.GetAttrib("dwdTagPID"))));
    if (xml.EnterChildLevel()) {
        if (xml.FindNextElement("work"))
            ReadWorkingValue(xml, entry);
        xml.LeaveChildLevel();
    }
    return entry;
}

} // namespace

Json::Value EventCodeMap_ToJson(const EventCodeMap& table)
{
    Json::Value array(Json::arrayValue);
    for (const auto& [key, entry] : table) {
        Json::Value& json = array.append(Json::Value());
        json["_CID"] = Json::UInt{key.GetValue()};
        json["t"] = JsonString(entry.text);
        const std::pair<const char*, Json::UInt> numbers[] = {
            {"act", entry.action}, {"quit", entry.needQuit}, {"snd", entry.soundOn}, {"colinx", entry.colorIndex}};
        for (const auto& [name, number] : numbers) {
            if (number != 0)
                json[name] = number;
        }
    }
    return array;
}

std::optional<EventCodeMap> EventCodeMap_FromJson(const Json::Value& array)
{
    EventCodeMap table;
    try {
        for (const Json::Value& element : array) {
            const s_EventCodeEntry entry = EntryFromJson(element);
            table[entry.key] = entry;
        }
    } catch (const Json::Exception&) {
        return std::nullopt;
    }
    return table;
}

std::optional<EventCodeMap> EventCodeMap_FromXml(CXmlDocument& xml)
{
    if (!xml.FindNextElement("signals") || !xml.EnterChildLevel())
        return std::nullopt;
    EventCodeMap table;
    while (xml.FindNextElement("signal")) {
        if (TextToInt64(xml.GetAttrib("bDeleted")) != 0)
            continue;
        const s_EventCodeEntry entry = ReadSignal(xml);
        table[entry.key] = entry;
    }
    xml.LeaveChildLevel();
    return table;
}
