#pragma once

#include "receiver/devices/packets/device_packet.h"

/// Reads an intact '(' packet that arrived `waited` ago.
ParsedPacket ParsePacket28(const QByteArray& packet, const PacketContext& context, std::chrono::milliseconds waited);

/// The 24-byte answer to a message packet. It carries the receiver's time, from which the device sets its clock.
QByteArray MakeAnswerPacket28(quint32 adminpass, const s_answer28_state& answer, const QByteArray& deviceKey);

/// Wraps data of the programming tool for a device. Empty when the data does not fit into one packet.
QByteArray MakeRawData28Packet(quint32 adminpass, QByteArray data, const QByteArray& deviceKey);
