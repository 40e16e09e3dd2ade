#pragma once

#include "receiver/devices/packets/device_packet.h"

/// Reads an intact '&' frame. A command frame gives one element with `m_skip_mark` and the address of its device; its
/// body stays encrypted.
ParsedPacket ParsePacket26(const QByteArray& packet, const PacketContext& context);
