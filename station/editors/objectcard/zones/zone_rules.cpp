#include "station/editors/objectcard/zones/zone_rules.h"

namespace {

quint32 FixedZones(const s_DeviceTypeItem& device)
{
    return device.DEV_ALW_EZ_MASK | device.DEV_ALW_SZ_MASK | device.DEV_ALW_FZ_MASK | device.DEV_ALW_ABZ_MASK |
           device.DEV_ALW_UZ_MASK;
}

void FitMasksToDevice(s_ObjSimplVars& object, const s_DeviceTypeItem& device)
{
    const quint32 existing = device.DEV_BZ_MASK;
    const quint32 entry = device.DEV_ALW_EZ_MASK;
    const quint32 fire = device.DEV_ALW_FZ_MASK;
    const quint32 button = device.DEV_ALW_ABZ_MASK;
    const quint32 mayHaveKind = existing & ~device.DEV_ALW_SZ_MASK & ~device.DEV_ALW_UZ_MASK;

    object.ZONE_BEING_MASK = existing;
    object.ZONE_SHUTDOWN_MASK = (object.ZONE_SHUTDOWN_MASK | device.DEV_ALW_SZ_MASK) & existing;
    object.ZONE_ENTER_MASK = (object.ZONE_ENTER_MASK | entry) & mayHaveKind & ~(fire | button);
    object.ZONE_FIRE_MASK = (object.ZONE_FIRE_MASK | fire) & mayHaveKind & ~(entry | button);
    object.ZONE_ALARM_BUTTON_MASK = (object.ZONE_ALARM_BUTTON_MASK | button) & mayHaveKind & ~(entry | fire);
    object.ZONE_PASSAGE_MASK &= existing & ~FixedZones(device);
    object.ZONE_ODS_MASK &= existing;
}

/// In order of precedence.
constexpr std::pair<ZoneKind, quint32 s_ObjSimplVars::*> kKindMasks[] = {
    {ZoneKind::Entry, &s_ObjSimplVars::ZONE_ENTER_MASK},
    {ZoneKind::Fire, &s_ObjSimplVars::ZONE_FIRE_MASK},
    {ZoneKind::AlarmButton, &s_ObjSimplVars::ZONE_ALARM_BUTTON_MASK},
    {ZoneKind::Passage, &s_ObjSimplVars::ZONE_PASSAGE_MASK},
};

ZoneKind KindOf(const s_ObjSimplVars& object, quint32 zoneBit)
{
    for (const auto& [kind, mask] : kKindMasks) {
        if ((object.*mask & zoneBit) != 0)
            return kind;
    }
    return ZoneKind::Ordinary;
}

quint32 MaskOf(const ZoneSettings& zones, const auto& belongs)
{
    quint32 mask = 0;
    for (int index = 0; index < kMaskZoneCount; ++index)
        mask |= quint32{belongs(zones[index])} << index;
    return mask;
}

} // namespace

ZoneSettings ZonesOfObject(const s_DeviceTypeItem& device, const s_ObjSimplVars& object, bool editable)
{
    s_ObjSimplVars masks = object;
    FitMasksToDevice(masks, device);
    ZoneSettings zones;
    for (int index = 0; index < kMaskZoneCount; ++index) {
        const quint32 bit = 1u << index;
        if ((device.DEV_BZ_MASK & ~device.DEV_ALW_SZ_MASK & bit) == 0)
            continue;
        zones[index] = {.kind = KindOf(masks, bit),
                        .switchedOff = (masks.ZONE_SHUTDOWN_MASK & bit) != 0,
                        .obligatory = (masks.ZONE_ODS_MASK & bit) != 0,
                        .readOnly = !editable || (FixedZones(device) & bit) != 0};
    }
    return zones;
}

ZoneSettings DefaultZones(const s_DeviceTypeItem& device, bool editable)
{
    switch (device.DEVICE_SUB_TYPE) {
    case kSubTypePanel:
    case kSubType4p2:
    case kSubTypeContactId:
    case kSubTypeOtherPanel:
        return ZonesOfObject(device, {}, editable);
    default:
        return {};
    }
}

void StoreZones(const ZoneSettings& zones, const s_DeviceTypeItem& device, s_ObjSimplVars& object)
{
    for (const auto& entry : kKindMasks)
        object.*entry.second = MaskOf(zones, [&](const ZoneSetting& zone) { return zone.kind == entry.first; });
    object.ZONE_SHUTDOWN_MASK = MaskOf(zones, [](const ZoneSetting& zone) { return zone.switchedOff; });
    object.ZONE_ODS_MASK = MaskOf(zones, [](const ZoneSetting& zone) { return zone.obligatory; });
    FitMasksToDevice(object, device);
}
