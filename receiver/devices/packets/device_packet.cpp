#include "receiver/devices/packets/device_packet.h"

#include "receiver/devices/packets/packet24.h"
#include "receiver/devices/packets/packet26.h"
#include "receiver/devices/packets/packet28.h"
#include "receiver/devices/packets/packet29.h"

ParsedPacket ParseDevicePacket(const QByteArray& buffer, const PacketContext& context)
{
    const std::string_view bytes(buffer.constData(), std::size_t(buffer.size()));
    const auto head = ReadPacketHead(bytes);
    Crc16Spans crcs;
    if (!head || !head->readable || !head->IsIntact(bytes, 0, context.adminpass, crcs))
        return {};
    return ParseIntactPacket(buffer.left(int(head->size)), context);
}

ParsedPacket ParseIntactPacket(const QByteArray& packet, const PacketContext& context, std::chrono::milliseconds waited)
{
    switch (packet.front()) {
    case kProtocol24:
        return ParsePacket24(packet, context);
    case kProtocol26:
        return ParsePacket26(packet, context);
    case kProtocol28:
        return ParsePacket28(packet, context, waited);
    default:
        return ParsePacket29(packet, context);
    }
}
