#include "receiver/devices/packets/packet26.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/packet_fields.h"

namespace {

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

    ParsedPacket result{.end = packet.size()};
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
    return {.end = packet.size(), .messages = {{.m_record = record, .m_skip_mark = true}}};
}

} // namespace

ParsedPacket ParsePacket26(const QByteArray& packet, const PacketContext& context)
{
    s_decoded_six_bytes record;
    record.HDR = kProtocol26;
    record.PackVariant = ByteReader(packet, 1).U8();
    return record.PackVariant == kMessages26 ? ReadMessages(packet, record, context) : ReadCommand(packet, record);
}
