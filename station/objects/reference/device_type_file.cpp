#include "station/objects/reference/device_type_file.h"

#include "station/core/json.h"
#include "station/core/text/text_helpers.h"
#include "station/core/xml/xml_document.h"

namespace {

// JSON keys and XML attributes alike.
constexpr auto kName = "name";
constexpr auto kSubType = "subtype";
constexpr auto kZoneCount = "zoneznum";
constexpr auto kZoneMask = "BZmask";
constexpr auto kDecrement = "m_decr_zone_num";

/// `number` gives the value of a key.
s_DeviceTypeItem ReadDevice(const QString& name, const auto& number)
{
    s_DeviceTypeItem device;
    device.DEVICE_DESC = name.left(s_DeviceTypeItem::kNameLength);
    device.DEVICE_SUB_TYPE = quint8(number(kSubType));
    device.ZONES_NUM = quint8(number(kZoneCount));
    device.DEV_BZ_MASK = quint32(number(kZoneMask));
    device.M_DECR_ZONE_NUM = number(kDecrement) != 0 && device.DEVICE_SUB_TYPE == kSubTypeContactId;
    return device;
}

std::optional<DeviceTypeFile> WithCodes(const s_DeviceTypeItem& device, const std::optional<EventCodeMap>& codes)
{
    return codes ? std::optional(DeviceTypeFile{device, *codes}) : std::nullopt;
}

} // namespace

Json::Value DevTypeRec_ToJson(const s_DeviceTypeItem& device, const CEventCodeDict& dictionary)
{
    Json::Value json;
    json[kName] = JsonString(device.DEVICE_DESC);
    json[kSubType] = Json::UInt{device.DEVICE_SUB_TYPE};
    json[kZoneCount] = Json::UInt{device.ZONES_NUM};
    json[kZoneMask] = device.DEV_BZ_MASK;
    json[kDecrement] = Json::UInt{device.M_DECR_ZONE_NUM};
    json["signals"] = EventCodeMap_ToJson(dictionary.GetTable(device.DEVICE_TYPE));
    return json;
}

std::optional<DeviceTypeFile> DevTypes_ReadFromJson(const Json::Value& root)
{
    try {
        const auto number = [&](const char* key) { return root[key].asUInt(); };
        return WithCodes(ReadDevice(QString::fromStdString(root[kName].asString()), number),
                         EventCodeMap_FromJson(root["signals"]));
    } catch (const Json::Exception&) {
        return std::nullopt;
    }
}

std::optional<DeviceTypeFile> DevTypes_ReadFromXml(CXmlDocument& xml)
{
    if (!xml.FindNextElement("device"))
        return std::nullopt;
    const auto device =
        ReadDevice(xml.GetAttrib(kName), [&](const char* key) { return TextToInt64(xml.GetAttrib(key)); });
    if (!xml.EnterChildLevel())
        return std::nullopt;
    const auto codes = EventCodeMap_FromXml(xml);
    xml.LeaveChildLevel();
    return WithCodes(device, codes);
}
