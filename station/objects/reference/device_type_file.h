#pragma once

#include "station/core/records/event_code_forms.h"
#include "station/objects/reference/device_types.h"

/// One Contact ID device type as a *.kyr_cid file, or an older XML file, holds it.
/// The file has no type number, and its name may be taken: the editor settles both.
struct DeviceTypeFile {
    s_DeviceTypeItem device;
    EventCodeMap codes;

    bool operator==(const DeviceTypeFile&) const = default;
};

Json::Value DevTypeRec_ToJson(const s_DeviceTypeItem& device, const CEventCodeDict& dictionary);

// Nothing when the document is not a device type's.
std::optional<DeviceTypeFile> DevTypes_ReadFromJson(const Json::Value& root);
/// Reads the next element "device" of the document's current level.
std::optional<DeviceTypeFile> DevTypes_ReadFromXml(CXmlDocument& xml);
