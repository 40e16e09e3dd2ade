/*
 * Gives arbitrary content to the station's importers of objects, device types, message types, 4p2
 * codes and filters. Importers that need a path get the bytes through FileWith, while the JSON
 * ones get the parsed value, or a null value if the text does not parse. Device types that were
 * read also have their signals formatted. An accepted object has to meet one more demand: its
 * export must be accepted again.
 */
#include "station/core/json.h"
#include "station/core/xml/xml_document.h"
#include "station/events/reports/filter_file.h"
#include "station/objects/exchange/mess_type_file.h"
#include "station/objects/exchange/object_json.h"
#include "station/objects/reference/device_type_file.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/codes_4p2_file.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/fuzz/station_texts.h"
#include "tests/station/objects/sample_object.h"

namespace {

enum class Way { Object, DeviceType, OlderDeviceType, MessageTypes, Codes4p2, Filter, Count };

void ReadObject(const QByteArray& text)
{
    const s_SendWaysSetts& ways = SampleStation().m_a_SendWays;
    const auto document = m_a_ConditionsNP_LoadFrJson(ReadJson(text).value_or(Json::Value()), ways);
    // Refused documents and those marked as deleted take no part in the round trip.
    if (!document || document->deleted)
        return;
    ObjCond_DescriptionText(document->object);
    // An object that came in must be able to go on to the next station.
    const auto exported = ReadJson(WriteJson(ObjectToJson(*document), JsonLayout::Compact));
    // The exported text must parse before it is dereferenced. Only its acceptance is checked, not
    // whether the second object equals the first.
    Require(exported && m_a_ConditionsNP_LoadFrJson(*exported, ways));
}

void ShowSignals(const std::optional<DeviceTypeFile>& file)
{
    // Without a file the loop runs over an empty map. The conditional makes a temporary map, which
    // the range-based loop keeps alive.
    for (const auto& [key, entry] : file ? file->codes : EventCodeMap())
        entry.FormatText(0x0102);
}

void ReadOlderDeviceType(const QString& path)
{
    CXmlDocument xml;
    xml.LoadFromFile(path);
    ShowSignals(DevTypes_ReadFromXml(xml));
}

} // namespace

QByteArrayList Seeds()
{
    const ReferenceData& station = SampleStation();
    ObjectConfig object = SampleObject(station.m_a_SendWays);
    ObjCond_ObxMessInsert(object.OBX, {"Котёл", 2, 4}, true);
    object.JOINED_OBJECTZ = "101,102";
    const Json::Value objectJson = ObjectToJson({{12, 3}, object, kSampleIntervals});

    s_DeviceTypeItem device;
    device.DEVICE_TYPE = 100;
    // FileWith serves here to get a path. Both savers write to it, so the 4p2 text must be read
    // out before the filter file replaces it.
    const QString file = FileWith({});
    Require(bool(Write4p2Template(file, object.F_4P2)));
    const QByteArray codes4p2 = ContentOf(file);
    Require(bool(SaveFilterFile(file, object.m_FeedBackProps.recipients[0].filter)));

    QByteArrayList seeds{
        Seed(Way::Object, WriteJson(objectJson, JsonLayout::Compact)),
        Seed(Way::Object, R"({"N":1,"P":1,"UserName":"1|5|Ivanov|","TTb":{"Delt":5,"BUD":{"o":1,"H1":9,"M2":30}}})"),
        Seed(Way::DeviceType, WriteJson(DevTypeRec_ToJson(device, station.m_EventCodes), JsonLayout::Compact)),
        Seed(Way::OlderDeviceType,
             R"(<device name="A" subtype="1" zoneznum="8"><signals><signal dwdTagPID="130">)"
             R"(<work a="1" q="1" s="1" c="2"><t>Zone %1</t></work></signal></signals></device>)"),
        Seed(Way::MessageTypes, MessTypesFileContent(station)),
        Seed(Way::Codes4p2, codes4p2),
        Seed(Way::Filter, ContentOf(file)),
        Seed(Way::Filter, "01F1#<-N,L->#0101 11R 130, 300-310"),
    };
    // Small documents are searched much faster than the whole one.
    for (const std::string& key : objectJson.getMemberNames()) {
        Json::Value one;
        // The member under test is set after these two, so when the key is N or P itself, the
        // object's own value replaces the 1.
        one["N"] = one["P"] = 1;
        one[key] = objectJson[key];
        seeds << Seed(Way::Object, WriteJson(one, JsonLayout::Compact));
    }
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    // The binding follows the order of the members in Choice. An empty input gives the first way,
    // Object, with no bytes.
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Object)
        ReadObject(bytes);
    else if (way == Way::DeviceType)
        ShowSignals(DevTypes_ReadFromJson(ReadJson(bytes).value_or(Json::Value())));
    else if (way == Way::OlderDeviceType)
        ReadOlderDeviceType(FileWith(bytes));
    else if (way == Way::MessageTypes)
        std::ignore = ReadMessTypesFile(FileWith(bytes), SampleStation());
    else if (way == Way::Codes4p2)
        std::ignore = Read4p2Template(FileWith(bytes));
    else
        std::ignore = LoadFilterFile(FileWith(bytes));
}
