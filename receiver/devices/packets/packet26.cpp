#include "receiver/devices/packets/packet26.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/packet_fields.h"

namespace {

constexpr quint8 kMessagePacket = 0x0F;
constexpr int kEntrySize = 8;
constexpr int kUnusedTailSize = 2;

ParsedPacket ReadMessages(const QByteArray& packet, s_decoded_six_bytes record, const PacketContext& context)
{
    ByteReader reader(packet.chopped(kCrcSize), kLongHeadSize);
    ReadSender(reader, record);
    if (record.CHAN.CanPER == kEthernetChannel)
        record.CHAN.SigLvlGSM = 0;
    record.CHAN.PackID = reader.U16();
    QByteArray entries = reader.Bytes(reader.Remaining() - kUnusedTailSize);
    if (!reader.Ok())
        return ParsedPacket::Garbage(1);

    auto result = ParsedPacket::Whole(packet.size());
    if (!AesDecryptVector(entries, context.deviceKey, AesKeyStep::PerBlock))
        return result;
    for (int index = 0; index < entries.size() / kEntrySize; ++index) {
        s_parsed_message message{.m_record = record, .m_raw26 = entries.mid(index * kEntrySize, kEntrySize)};
        message.m_record.PackMesIndex = static_cast<quint8>(index);
        ByteReader entry(message.m_raw26);
        if (ReadCountedMessage(entry, message.m_record))
            result.messages.push_back(std::move(message));
    }
    return result;
}

ParsedPacket ReadCommand(const QByteArray& packet, s_decoded_six_bytes record)
{
    ByteReader reader(packet.chopped(kCrcSize), kLongHeadSize);
    auto& address = record.CONT.atr.uniqnum.address;
    address.d = reader.U16();
    address.n = reader.U16();
    address.gr = reader.U32();
    record.CHAN.PackID = reader.U16();
    if (!reader.Ok())
        return ParsedPacket::Garbage(1);

    auto result = ParsedPacket::Whole(packet.size());
    result.messages.push_back({.m_record = record, .m_skip_mark = true});
    return result;
}

} // namespace

ParsedPacket ParsePacket26(const QByteArray& buffer, const PacketContext& context)
{
    const auto packet = TakeLongPacket(buffer, 2);
    if (!packet)
        return ParsedPacket::Incomplete();
    s_decoded_six_bytes record;
    record.HDR = kProtocol26;
    record.PackVariant = ByteReader(*packet, 1).U8();
    if (record.PackVariant != kMessagePacket && record.PackVariant != kCommandFrame26)
        return ParsedPacket::Whole(packet->size());
    if (!EndsWithCrc16(*packet, context.adminpass))
        return ParsedPacket::Garbage(1);
    return record.PackVariant == kMessagePacket ? ReadMessages(*packet, record, context) : ReadCommand(*packet, record);
}
