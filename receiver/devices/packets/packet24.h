#pragma once

#include "receiver/devices/packets/device_packet.h"

/// Reads an intact '$' packet.
ParsedPacket ParsePacket24(const QByteArray& packet, const PacketContext& context);

/// The nine-byte acknowledgement of a message that came in a '$' or '&' packet; empty for any other message.
QByteArray MakeAnswer2426(quint32 adminpass, const s_decoded_six_bytes& record);
