#include "receiver/devices/packets/packet_head.h"

#include "common/bytes/aes.h"
#include "common/bytes/crc16.h"
#include "receiver/devices/packets/record_scrambler.h"

#include <QtEndian>

namespace {

/// Between the head and the CRC stand the fixed fields and at least one unit: an entry, or a cipher block.
struct PacketShape {
    quint8 protocol;
    quint8 type;
    std::size_t fixedSize;
    std::size_t unitSize;
    bool crcCoversPassword;
};

constexpr quint8 kNoType = 0;

constexpr PacketShape kShapes[] = {
    {kProtocol24, kScrambled24, 12, kScrambledRecordSize, false},
    {kProtocol24, kScrambledWithImei24, 16, kScrambledRecordSize, false},
    {kProtocol24, kMasked24, 16, 7, true},
    {kProtocol24, kMaskedWithGroupBits24, 16, 8, true},
    {kProtocol26, kMessages26, 22, kAesBlockSize, true},
    {kProtocol26, kCommandFrame26, 9, 1, true}, // Only its first ten bytes are read.
    {kProtocol28, kMessages28, 40, kAesBlockSize, true},
    {kProtocol28, kRawDataFromDevice28, 40, kAesBlockSize, true},
    {kProtocol29, kNoType, 0, kAesBlockSize, false},
};

bool IsProtocolByte(char byte)
{
    return byte == kProtocol24 || byte == kProtocol26 || byte == kProtocol28 || byte == kProtocol29;
}

struct HeadFields {
    quint8 type;
    std::size_t length;
};

HeadFields ReadFields(quint8 protocol, std::string_view head)
{
    const auto second = quint8(head[1]);
    if (protocol == kProtocol24)
        return {second, quint8(head[2])};
    if (protocol == kProtocol29)
        return {kNoType, qFromLittleEndian<quint16>(&head[1])};
    return {protocol == kProtocol28 ? quint8(second & kTypeBits28) : second, qFromLittleEndian<quint16>(&head[2])};
}

} // namespace

bool PacketHead::IsIntact(std::string_view buffer, std::size_t start, quint32 adminpass, Crc16Spans& crcs) const
{
    if (size > buffer.size() - start)
        return false;
    const std::size_t covered = size - kCrcSize;
    quint16 crc = crcs.Of(buffer, start, covered);
    if (const quint32 lowByteFirst = qToLittleEndian(adminpass); crcCoversPassword)
        crc = Crc16Update(crc, &lowByteFirst, sizeof lowByteFirst);
    return crc == qFromBigEndian<quint16>(&buffer[start + covered]);
}

std::optional<PacketHead> ReadPacketHead(std::string_view bytes)
{
    if (bytes.empty() || !IsProtocolByte(bytes.front()))
        return std::nullopt;
    const auto protocol = quint8(bytes.front());
    const std::size_t headSize = protocol == kProtocol24 ? kShortHeadSize : kLongHeadSize;
    if (bytes.size() < headSize)
        return PacketHead{.size = kLongestDevicePacket, .readable = true};

    const auto [type, length] = ReadFields(protocol, bytes);
    const std::size_t size = headSize + length + kCrcSize;
    for (const PacketShape& shape : kShapes) {
        if (shape.protocol == protocol && shape.type == type)
            return PacketHead{size, shape.crcCoversPassword,
                              length > shape.fixedSize && (length - shape.fixedSize) % shape.unitSize == 0};
    }
    return PacketHead{size};
}
