#pragma once

#include "common/default_keys.h"

#include <QVariantMap>

/// Section "Keys" of config.json. Never log them.
struct s_cipher_keys {
    QByteArray device = kDefaultDeviceKey; ///< Shared with the devices.
    QByteArray relay = kDefaultRelayKey;   ///< Shared with other receivers.
    QByteArray link = kDefaultLinkKey;     ///< Shared with the station.

    bool operator==(const s_cipher_keys&) const = default;
};

s_cipher_keys ReadCipherKeys(const QVariant& section);
/// Holds only the keys that differ from their defaults.
QVariantMap WriteCipherKeys(const s_cipher_keys& keys);
