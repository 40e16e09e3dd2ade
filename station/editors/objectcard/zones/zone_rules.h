#pragma once

#include "station/objects/record/object_config.h"
#include "station/objects/reference/device_types.h"

enum class ZoneKind { NotSet = 0, Ordinary = 1, Entry = 2, AlarmButton = 3, Fire = 4, Passage = 5 };

/// One of the first 16 zones as the card shows it.
struct ZoneSetting {
    ZoneKind kind = ZoneKind::NotSet;
    bool switchedOff = true;
    bool obligatory = false; ///< Must be closed for disarming.
    bool readOnly = true;

    bool operator==(const ZoneSetting&) const = default;
};
using ZoneSettings = std::array<ZoneSetting, kMaskZoneCount>;

/// The object's zone masks as far as its device allows them. A zone that the device fixes is read-only, and one that it
/// lacks is also switched off.
ZoneSettings ZonesOfObject(const s_DeviceTypeItem& device, const s_ObjSimplVars& object, bool editable);
/// What the zones become when the operator picks this device.
ZoneSettings DefaultZones(const s_DeviceTypeItem& device, bool editable);
/// Sets the object's seven zone masks. The device's fixed kinds win, so no zone ever has two kinds.
void StoreZones(const ZoneSettings& zones, const s_DeviceTypeItem& device, s_ObjSimplVars& object);
