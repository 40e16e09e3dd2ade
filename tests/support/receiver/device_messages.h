#pragma once

#include <QByteArray>
#include <QDateTime>

/// One message as a device encodes it. The functions below make the usual ones.
struct DeviceMessage {
    QByteArray sixBytes;
    quint8 series = 1; ///< 0 for the older format.
    quint8 bits = 0;   ///< Group bits and random value, interleaved.
    // Only '(' packets carry these.
    quint8 refusal = 0;
    quint8 relaySource = 0;
    QDateTime time; ///< None when null.
};

constexpr quint8 kZoneViolated = 80;
constexpr quint8 kZoneRestored = 81;

/// A message without data, such as 112, "mains lost".
DeviceMessage PlainEvent(quint16 object, quint8 code);
/// A message with one byte of data, sent as it is.
DeviceMessage DataEvent(quint16 object, quint8 code, quint8 data);
/// A message of a code that names a zone (1..256).
DeviceMessage ZoneEvent(quint16 object, quint8 code, int zone);
/// The same in the older format, which has partitions (1..16) and objects up to 2048.
DeviceMessage OlderZoneEvent(quint16 object, int partition, quint8 code, int zone);
/// Arming (code 6) or disarming (code 64) by a user (1..32).
DeviceMessage ArmingEvent(quint16 object, bool armed, int user, quint16 zoneMask);
DeviceMessage ContactIdEvent(quint16 object, bool restore, quint16 code, quint8 group, quint8 userOrZone);
/// Bytes that are no message in either format.
DeviceMessage UndecodableMessage();
