#pragma once

#include <QHash>
#include <QPair>
#include <QString>

using DeviceAddressTexts = QHash<QPair<quint32, quint32>, QString>;

/// Texts by (native code, data value 0..255) for the nine codes whose data value names a device or an event.
const DeviceAddressTexts& DeviceAddressNames();
