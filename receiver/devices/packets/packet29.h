#pragma once

#include "receiver/devices/packets/device_packet.h"

/// The ')' packet that passes `records` on to another receiver. `instList` names the receivers that they have been
/// through; `instanceId` joins it, which keeps a message from circling. Empty when the records do not fit.
QByteArray MakePackToSend(const std::vector<s_decoded_six_bytes>& records, QStringList instList,
                          const QString& instanceId, const QByteArray& relayKey);

/// Reads an intact ')' packet.
ParsedPacket ParsePacket29(const QByteArray& packet, const PacketContext& context);
