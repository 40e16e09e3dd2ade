#pragma once

#include "station/objects/event_codes.h"

#include <algorithm>
#include <span>

// The sets of message codes that both the actions and the texts ask about.

constexpr bool IsAmong(quint16 value, std::span<const quint16> values)
{
    return std::ranges::find(values, value) != values.end();
}

/// Their data is one zone.
constexpr quint16 kZoneEventCodes[] = {kMessRepeatedZoneAlarm,
                                       kMessZoneFault,
                                       kMessFireZoneFault,
                                       kMessPanicButtonFault,
                                       kMessZoneAlarm,
                                       kMessZoneRestored,
                                       kMessFire2,
                                       kMessFireZoneRestored,
                                       kMessFire1,
                                       kMessKeyFobPanic,
                                       kMessPanicButton,
                                       kMessPanicButtonRestored,
                                       kMessTechZoneAlarm,
                                       kMessTechZoneRestored,
                                       kMessEntryDelay};

/// Their data is a mask of zones or partitions.
constexpr quint16 kCodesWithMask[] = {kMessAccess,       kMessArmed,    kMessDisarmed, kMessProtectionPeriodic,
                                      kMessTestPeriodic, kMessAlarmMask};
