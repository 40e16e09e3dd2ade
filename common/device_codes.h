#pragma once

#include <cstdint>
#include <span>

/// The devices' message codes that the programs themselves act upon. The table in device_codes.cpp has all codes.
enum DeviceMessageCode : std::uint16_t {
    kMessLinkOnly = 0,
    kMessAccess = 5,
    kMessArmed = 6,
    kMessArmingRequest = 9,
    kMessZoneNotArmed = 10,
    kMessRepeatedZoneAlarm = 18,
    kMessFireAttention = 19,
    kMessParameter = 23,
    kMessThermostatMode = 45,
    kMessBusTamper = 52,
    kMessUserAlarm = 55,
    kMessZoneFault = 56,
    kMessFireZoneFault = 57,
    kMessPanicButtonFault = 58,
    kMessBusDeviceLost = 61,
    kMessBusLogicError = 62,
    kMessBusRestored = 63,
    kMessDisarmed = 64,
    kMessFirstTemperature = 76,
    kMessLastTemperature = 79,
    kMessZoneAlarm = 80,
    kMessZoneRestored = 81,
    kMessFire2 = 82,
    kMessFireZoneRestored = 83,
    kMessHiddenAlarm = 84,
    kMessFire1 = 85,
    kMessFireButton = 86,
    kMessKeypadAlarm = 87,
    kMessKeyFobPanic = 89,
    kMessPanicButtonRestored = 90,
    kMessPanicButton = 91,
    kMessCode4p2 = 92,
    kMessContactId = 93,
    kMessTechZoneAlarm = 94,
    kMessTechZoneRestored = 95,
    kMessProtectionPeriodic = 96,
    kMessTestPeriodic = 97,
    kMessAccessControl = 98,
    kMessUndecoded = 99,
    kMessAlarmMask = 100,
    kMessProtectionLostByPanel = 101,
    kMessEntryDelay = 108,
    kMessMainsLost = 112,
    kMessMainsRestored = 113,
    kMessBatteryLow = 114,
    kMessBatteryCharged = 115,
    kMessProcessorReset = 117,
    kMessAuxiliary = 118,
    kMessEntryDelayByKeyFob = 119,
    kMessBusMessage = 125,
    kMessBusError = 126,
    kMessFuel = 129,
};

/// What the data of a message says, and so what its text is filled with.
enum class CodeData {
    Unknown,
    AsItStands, ///< No data, and the text may be no pattern.
    Nothing,
    Number,
    SignedByte,
    Access,
    ZonesAndUser,
    Disarming,
    Zones,
    User,
    ByteAndUser,
    ZoneNumber,
    ZoneViolation,
    ZoneRestoral,
    BusDevice,
    // The device on the object's bus or radio channel that reports, or the number of an event there.
    TamperSource,
    KeypadLineSource,
    RadioSource,
    Information,
    Error,
    Code4p2,
    ContactId,
    AccessControl,
    Parameter,
    Thermostat,
};

constexpr bool NamesSource(CodeData data)
{
    return data >= CodeData::TamperSource && data <= CodeData::Error;
}

/// Keys of the station's table of colours.
enum class CodeColor { Red = 1, Blue, Green, Black };

enum CodeTrait : std::uint32_t {
    kNeedsQuit = 1 << 0, ///< Waits for acknowledgement, unless the operators decide otherwise.
    kZoneEvent = 1 << 1, ///< The data is one zone.
    kZoneMask = 1 << 2,  ///< The data is a mask of zones or partitions.
    // Devices do not agree on whether zones, outputs and bus devices are counted from 0 or from 1.
    kFromZero = 1 << 3,             ///< In every packet.
    kFromZeroOnBus = 1 << 4,        ///< In the six bytes of the bus.
    kFromZeroInOldRecords = 1 << 5, ///< In their older form.
    kFromZeroInLetterE = 1 << 6,
    kBusNumber = 1 << 7, ///< A bus device, which some packets count one too high.
    kIgnorable = 1 << 8, ///< An alarm that operators can have ignored for a while.
    kRadioBattery = 1 << 9,
    kTamper = 1 << 10,
    kPeriodic = 1 << 11, ///< Only says that the device is there.
    kZone = kZoneEvent | kFromZeroOnBus | kFromZeroInOldRecords | kFromZeroInLetterE,
};

enum FilterGroup : unsigned {
    kFilterAlarms = 4,
    kFilterFaults = 8,
    kFilterAccess = 16,
    kFilterOther = 32,
    kFilterAllGroups = kFilterAlarms | kFilterFaults | kFilterAccess | kFilterOther,
};

/// All that is true of one message code, whichever device sends it. What the station does about it is in
/// station/events/actions.
struct DeviceCode {
    struct Emergency {
        const char* heading = nullptr; ///< Of the text for the emergency service, which hears of no other codes.
        bool isFire = false;
    };
    /// Cells such as "E130" or "R137" for the Contact ID relay; an empty one relays nothing.
    struct Relayed {
        const char* inTime = "";
        const char* late = "";
    };
    /// The box that lets the code through a message filter.
    struct FilterBox {
        unsigned groups = 0; ///< FilterGroup bits; a code without any has no box.
        const char* caption = nullptr;
    };

    std::uint16_t code = 0;
    std::uint16_t endedBy = 0;  ///< The code that takes back what this one reports, for the same zone or device.
    const char* name = nullptr; ///< Without placeholders.
    const char* pattern = name; ///< To be filled with `FormatText`.
    CodeData data = CodeData::Unknown;
    CodeColor color = CodeColor::Black;
    std::uint32_t traits = 0; ///< CodeTrait bits.
    Emergency emergency = {};
    Relayed contactId = {};
    FilterBox filter = {};

    constexpr bool Has(CodeTrait trait) const { return (traits & trait) != 0; }
};

/// In the order of their numbers.
std::span<const DeviceCode> DeviceCodes();

/// A row without a name or any trait when the code is not in the table.
const DeviceCode& DeviceCodeOf(std::uint32_t code);
