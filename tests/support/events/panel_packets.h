#pragma once

#include "common/obj_addr.h"

#include <QByteArray>

// The control panel's side of the packets that the station decodes.

/// Scrambles a packet that is laid out in the clear, keys included, and appends its checksum. A timed packet also gets
/// the byte that completes its sum.
QByteArray SealPanelPacket(QByteArray plain);

/// A sealed radio packet of an event with a zone.
QByteArray PanelZoneEvent(s_ObjAddr address, quint8 code, quint8 zone);
