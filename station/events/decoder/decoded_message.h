#pragma once

#include "common/device_codes.h"
#include "common/obj_addr.h"
#include "station/objects/record/object_condition.h"

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <compare>
#include <optional>

struct s_decoded_six_bytes;

/// "No channel" in the journal's two channel columns.
constexpr quint8 kNoPrimaryChannel = 255;
constexpr quint8 kNoTransmitChannel = 127;
/// The transmit channel of the control panel's own messages.
constexpr quint8 kOwnPanelChannel = 126;

struct GpsAngle {
    quint8 degrees = 0;
    quint8 minutes = 0;
    quint8 hundredths = 0;
    bool negative = false; ///< South or west.
};

struct GpsRecord {
    GpsAngle latitude;
    GpsAngle longitude;
    quint16 altitude = 0;
    bool belowSeaLevel = false;
    quint8 speed = 0;
    bool formatError = false;
    quint16 status = 0; ///< Of a timed packet: the bits 0x8000, 0x1C00 and 0x0200.
};

struct FuelReading {
    quint16 sensor = 0;
    quint8 kind = 0; ///< 1 consumption counter, 2 consumption rate, 3 tank level.
    qint64 value = 0;
};

/// What a device says of itself when its processor is reset.
struct DeviceVersion {
    quint8 type = 0;
    quint8 versionMajor = 0;
    quint8 versionMinor = 0;
};

/// A device's own clock as its packet shows it; the year has two digits.
struct DeviceClock {
    quint8 year = 0;
    quint8 month = 0;
    quint8 day = 0;
    quint8 hour = 0;
    quint8 minute = 0;
    quint8 second = 0;
    quint8 hourTopBits = 0; ///< The three that share a byte with the hour.
};

/// When a message happened by its device's clock.
struct s_DevTimeStamp {
    QDateTime utc; ///< Invalid when the device's fields form no date.
    bool noTime = false;
    bool tooOld = false;
};

/// What makes two messages the same event.
struct RepeatKey {
    quint16 number = 0;
    quint8 partition = 0;
    quint16 code = 0;
    quint16 dataWord = 0;
    quint32 contactId = 0;
    quint8 user = 0;

    auto operator<=>(const RepeatKey&) const = default;
};

/// One device message, whether it came as a control panel's packet or as the receiver's alarm record.
struct DecodedMessage {
    bool decoded = false; ///< Without it the code means nothing.
    quint8 packetKind = 0;
    s_ObjAddr address;
    quint16 code = 0;

    quint16 data = 0; ///< A zone, a zone mask or a value; for Contact ID the group (high) and the user or zone (low).
    bool hasData = false;
    bool dataIs16Bits = false;
    bool dataIsZoneNumber = true;
    quint32 contactId = 0; ///< TAGPOINTID32: the code, plus 1000 for a restoral.
    quint8 user = 0;       ///< From 1.
    bool hasUser = false;
    std::optional<quint8> busSubAddress;   ///< BISLEVEL_FORRD and BYLEVEL__FORRD.
    std::optional<DeviceVersion> cpuReset; ///< With code 117.

    bool routed = false; ///< The new coding ("Shser"), whose objects are numbered without partitions.
    LinkBlock link{.channelPri = kNoPrimaryChannel, .channelPer = kNoTransmitChannel, .sender = {}};
    quint64 imei = 0; ///< A 16-bit device number in the control panel's packets.

    // GR_ID__REAL_NOMER, GR_ID__REGION____ and GR_ID__REGGROUPID.
    quint32 realNumber = 0; ///< The device's own object number, before the region's shift.
    quint32 region = 0;     ///< The alarm record's district, or the name of the region.
    quint32 regionGroup = 0;
    quint32 adminCode = 0; ///< Never shown or logged.

    s_DevTimeStamp stamp; ///< For the repeat filter and the journal.
    DeviceClock clock;
    bool offline = false; ///< The device kept the message while it had no link.

    std::optional<GpsRecord> gps;
    FuelReading fuel;                   ///< With code 129.
    std::optional<QByteArray> zoneList; ///< The first byte of every item.
    bool auxiliary = false;             ///< Telemetry: shown in the Loader, never journaled.
    bool linkOnly = false;              ///< Code 0: the device only shows where it is. Goes to the Loader alone.
    QString rawHexText;                 ///< Of a bus message that did not decode.

    /// Positions and zone lists are never repeats.
    bool IsPosition() const { return gps || zoneList; }
    /// The 8 or 16 bits of data that the message carries; 0 when it has none.
    quint16 DataValue() const { return !hasData ? 0 : dataIs16Bits ? data : data & 0xFF; }
    bool IsZoneEventCode() const;
    /// A zone event, or the entry delay that a key fob starts: key fobs are numbered like zones.
    bool NamesZone() const { return IsZoneEventCode() || code == kMessEntryDelayByKeyFob; }
    /// What to add to the data to get the number of the zone, output or bus device as operators count it.
    /// The zones of lettered packets are left to the caller.
    int NumberCorrection() const;
    /// The zones 1..16 that a zone event names, for the notification filters.
    quint32 GetZoneMask() const;
    RepeatKey KeyForRepeats() const;
};

/// Not decoded when the record is not correct or names no valid object.
DecodedMessage DecodeAlarmRecord(const s_decoded_six_bytes& record);
