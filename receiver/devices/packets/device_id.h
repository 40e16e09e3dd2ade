#pragma once

#include <QByteArray>
#include <QString>

/// Channels 1..14 are GSM modems, which are known by their IMEI; every other channel has a MAC address.
constexpr bool IsGsmChannel(int channel)
{
    return channel >= 1 && channel <= 14;
}

constexpr int kDeviceIdFieldSize = 8;

/// The IMEI (15 BCD digits) or the MAC address (last six bytes) in the identity field of a packet.
quint64 DeviceIdFromBytes(const QByteArray& field, quint8 channel);

/// Added to a channel number to form the `kind` of DeviceIdText.
constexpr quint16 kChannelKnown = 256;

/// An IMEI as 15 digits, a MAC address as "0a:1b:2c:3d:4e:5f", id 0 as nothing.
/// `kind` is kChannelKnown + the channel; below that, the size of the id decides which of the two it is.
QString DeviceIdText(quint64 id, quint16 kind = 0);
