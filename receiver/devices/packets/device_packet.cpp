#include "receiver/devices/packets/device_packet.h"

#include "receiver/devices/packets/packet24.h"
#include "receiver/devices/packets/packet26.h"
#include "receiver/devices/packets/packet28.h"
#include "receiver/devices/packets/packet29.h"

#include <algorithm>

namespace {

bool IsProtocolByte(char byte)
{
    return byte == kProtocol24 || byte == kProtocol26 || byte == kProtocol28 || byte == kProtocol29;
}

} // namespace

ParsedPacket ParseDevicePacket(const QByteArray& buffer, const PacketContext& context)
{
    if (buffer.isEmpty())
        return ParsedPacket::Incomplete();
    switch (buffer.front()) {
    case kProtocol24:
        return ParsePacket24(buffer, context);
    case kProtocol26:
        return ParsePacket26(buffer, context);
    case kProtocol28:
        return ParsePacket28(buffer, context);
    case kProtocol29:
        return ParsePacket29(buffer, context);
    default:
        const auto next = std::find_if(buffer.begin(), buffer.end(), IsProtocolByte);
        return ParsedPacket::Garbage(static_cast<int>(next - buffer.begin()));
    }
}
