#pragma once

#include "receiver/devices/packets/device_packet.h"

/// Reads the '&' frame that starts `buffer`. A command frame gives one element with `m_skip_mark` and the address
/// of its device; its body stays encrypted. A damaged frame costs only its first byte.
ParsedPacket ParsePacket26(const QByteArray& buffer, const PacketContext& context);
