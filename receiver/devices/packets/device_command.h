#pragma once

#include "common/device_identity.h"

#include <QByteArray>

// Command codes. Any other code is sent as it is, without parameters.
constexpr quint8 kCommandStateRequest = 1;
constexpr quint8 kCommandOutput = 5;
constexpr quint8 kCommandTemperature = 9;
constexpr quint8 kCommandArmByMask = 17;
constexpr quint8 kCommandDisarmByMask = 19;
constexpr quint8 kCommandCall = 22;

struct DeviceCommand {
    quint8 code = kCommandStateRequest;
    quint8 output = 0;
    quint8 sensor = 0;
    quint16 mask = 0; ///< Bit 15 is zone or partition 1, bit 0 is 16.
};

/// The '&' frame that carries a command to the device at `address`; empty when the key is unusable.
QByteArray MakeDeviceCommandPacket(quint32 adminpass, const DeviceCommand& command, const s_object_address& address,
                                   const QByteArray& deviceKey);
