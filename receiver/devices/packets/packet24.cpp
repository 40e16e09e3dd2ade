#include "receiver/devices/packets/packet24.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/command_frame.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/packet_fields.h"
#include "receiver/devices/packets/record_scrambler.h"
#include "receiver/devices/packets/six_bytes.h"

namespace {

constexpr quint8 kAcknowledgement = 3;

/// In types 1 and 4, what stands between the head and the packet identifier.
constexpr int kUnusedHeaderSize = 10;
constexpr int kUnusedAfterImeiSize = 6;

s_decoded_six_bytes CommonRecord(quint8 type)
{
    s_decoded_six_bytes record;
    record.HDR = kProtocol24;
    record.PackVariant = type;
    record.noFeedBack = true;
    record.CHAN.CanPRI = kDirectChannel;
    return record;
}

/// `entry` is the six message bytes, the series byte and, in type 11, the group bits.
void AddMessage(ParsedPacket& result, s_decoded_six_bytes record, const QByteArray& entry)
{
    ByteReader reader(entry);
    const SixBytes message = ReadSixBytes(reader);
    const bool series = reader.U8() != 0;
    record.CHAN.Low4BitsForPID = reader.AtEnd() ? 0 : GroupBits(reader.U8());
    record.PackMesIndex = static_cast<quint8>(result.messages.size());
    if (DecodeSixBytes(message, record, series, record.CHAN.Low4BitsForPID))
        result.messages.push_back({record});
}

ParsedPacket ReadScrambled(const QByteArray& packet, quint8 type, quint32 adminpass)
{
    auto record = CommonRecord(type);
    record.CHAN.CanPER = 1;
    record.CHAN.SigLvlGSM = 1;
    ByteReader reader(packet.chopped(kCrcSize), kShortHeadSize);
    if (type == kScrambledWithImei24) {
        record.CONT.atr.uniqnum.IMEIorMAC = DeviceIdFromBytes(reader.Bytes(kDeviceIdFieldSize), record.CHAN.CanPER);
        reader.Skip(kUnusedAfterImeiSize);
    } else {
        reader.Skip(kUnusedHeaderSize);
    }
    record.CHAN.PackID = reader.U16();

    ParsedPacket result{.end = packet.size()};
    while (!reader.AtEnd()) {
        if (const auto entry = DescrambleRecord(reader.Bytes(kScrambledRecordSize), adminpass))
            AddMessage(result, record, *entry);
    }
    return result;
}

ParsedPacket ReadMasked(const QByteArray& packet, quint8 type)
{
    ByteReader reader(packet.chopped(kCrcSize), kShortHeadSize);
    const QByteArray idField = reader.Bytes(kDeviceIdFieldSize);
    const quint32 group = reader.U32Be();
    const quint8 channelAndLevel = reader.U8();
    const quint16 packId = reader.U16();
    QByteArray entries = reader.Bytes(reader.Remaining() - 1);
    unsigned maskIndex = reader.U8();
    const int entrySize = type == kMasked24 ? 7 : 8;

    // The last byte on the wire of each header number joins the mask.
    const int headerMask = idField.back() ^ (group & 0xFF) ^ (packId >> 8);
    for (char& byte : entries)
        byte = static_cast<char>(byte ^ headerMask ^ EntryMask(maskIndex++));

    auto record = CommonRecord(type);
    record.CHAN.CanPER = channelAndLevel & 0x0F;
    if (record.CHAN.CanPER != kEthernetChannel)
        record.CHAN.SigLvlGSM = 2 * ((channelAndLevel >> 4) & 7) + 1;
    record.CHAN.PackID = packId;
    record.CONT.atr.uniqnum.IMEIorMAC = DeviceIdFromBytes(idField, record.CHAN.CanPER);
    record.CONT.atr.uniqnum.address.gr = group;

    ParsedPacket result{.end = packet.size()};
    for (int offset = 0; offset < entries.size(); offset += entrySize)
        AddMessage(result, record, entries.mid(offset, entrySize));
    return result;
}

} // namespace

ParsedPacket ParsePacket24(const QByteArray& packet, const PacketContext& context)
{
    const quint8 type = ByteReader(packet, 1).U8();
    const bool scrambled = type == kScrambled24 || type == kScrambledWithImei24;
    return scrambled ? ReadScrambled(packet, type, context.adminpass) : ReadMasked(packet, type);
}

QByteArray MakeAnswer2426(quint32 adminpass, const s_decoded_six_bytes& record)
{
    if (record.HDR != kProtocol24 && record.HDR != kProtocol26)
        return {};
    constexpr quint8 kLength = 4;
    const auto object = static_cast<quint16>(record.HDR == kProtocol26 ? record.CONT.atr.uniqnum.address.n : 0);
    const QByteArray answer =
        ByteWriter().U8(kProtocol24).U8(kAcknowledgement).U8(kLength).U16(object).U16(record.CHAN.PackID).Data();
    const bool plainCrc = record.HDR == kProtocol24 && record.PackVariant == kScrambled24;
    return plainCrc ? WithCrc16(answer) : WithCrc16(answer, adminpass);
}
