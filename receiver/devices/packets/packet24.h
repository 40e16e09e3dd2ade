#pragma once

#include "receiver/devices/packets/device_packet.h"

/// Reads the '$' packet that starts `buffer`. A damaged one costs only its first byte, since a real packet may begin
/// inside it.
ParsedPacket ParsePacket24(const QByteArray& buffer, const PacketContext& context);

/// The nine-byte acknowledgement of a message that came in a '$' or '&' packet; empty for any other message.
QByteArray MakeAnswer2426(quint32 adminpass, const s_decoded_six_bytes& record);
