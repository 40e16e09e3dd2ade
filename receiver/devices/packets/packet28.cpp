#include "receiver/devices/packets/packet28.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "platform/time/clock.h"
#include "receiver/devices/packets/packet_fields.h"

namespace {

enum PacketType : quint8 {
    kAnswer = 0x16,
    kRawDataToDevice = 0x19,
};

constexpr quint8 kNoFeedbackBit = 0x80;
constexpr int kPackIdOffset = 42;
constexpr int kEntrySize = 16;
constexpr int kUnusedAfterClockSize = 6;
constexpr qint64 kClockToleranceSeconds = 5;

s_bcd_datetime ReadClock(ByteReader& reader)
{
    s_bcd_datetime clock;
    for (auto& byte : clock.bytes)
        byte = reader.U8();
    return clock;
}

bool IsClockRight(const s_bcd_datetime& clock, const QDateTime& arrival)
{
    const QDateTime time = BcdDateTimeToUtc(clock);
    return time.isValid() && std::abs(time.toSecsSinceEpoch() - arrival.toSecsSinceEpoch()) <= kClockToleranceSeconds;
}

/// A refused entry keeps the sender of its packet, so that the group filter judges it like its neighbours.
s_parsed_message ReadEntry(const QByteArray& entry, const s_decoded_six_bytes& header, int index)
{
    s_parsed_message message{.m_record = header, .m_raw28 = entry};
    auto& record = message.m_record;
    ByteReader reader(entry);
    const bool flagged = reader.U8() != 0;
    const quint8 relay = reader.U8();
    record.IsNewMes = relay == 0;
    const bool decoded = ReadCountedMessage(reader, record);
    message.m_not_message_mark = flagged || !decoded;
    if (!decoded)
        return message;

    record.PackMesIndex = static_cast<quint8>(index);
    record.CHAN.CanPRI = kDirectChannel;
    if (const AlarmRelaySource source{quint8(relay & 0x0F), quint8(relay >> 4)}; source.first && source.second) {
        record.CHAN.srcOrpu_ = source;
        record.CHAN.CanPRI = source.second;
    }
    // A message that came through a repeater counts from its arrival.
    if (!record.CHAN.srcRetr_ && !record.CHAN.srcOrpu_) {
        record.CONT.time_dev_utc = ReadClock(reader);
        record.CONT.time_dev_was_null = record.CONT.time_dev_utc.IsEmpty();
    }
    if (record.CONT.time_dev_utc.IsEmpty())
        record.CONT.time_dev_utc.FromDateTime(platform::UtcNow());
    return message;
}

void ReadMessageBody(ParsedPacket& result, const QByteArray& body, const s_decoded_six_bytes& header, quint32 adminpass,
                     const QDateTime& arrival)
{
    ByteReader reader(body);
    const int count = reader.U16() >> 4;
    ByteReader entries(reader.Bytes(count * kEntrySize));
    const s_bcd_datetime clock = ReadClock(reader);
    reader.Skip(kUnusedAfterClockSize + kCrcSize);
    if (!reader.Ok())
        return;

    const quint16 packId = header.CHAN.PackID;
    if (!EndsWithCrc16(body.left(reader.Position()), adminpass)) {
        result.answer28 = {Answer28Status::Refused, packId};
        return;
    }
    result.answer28 = {IsClockRight(clock, arrival) ? Answer28Status::Accepted : Answer28Status::ClockOff, packId};
    for (int index = 0; index < count; ++index)
        result.messages.push_back(ReadEntry(entries.Bytes(kEntrySize), header, index));
}

QByteArray MakePacket(PacketType type, const QByteArray& content, quint32 adminpass)
{
    if (content.size() > std::numeric_limits<quint16>::max())
        return {};
    const auto length = static_cast<quint16>(content.size());
    return WithCrc16(ByteWriter().U8(kProtocol28).U8(type).U16(length).Bytes(content).Data(), adminpass);
}

} // namespace

ParsedPacket ParsePacket28(const QByteArray& packet, const PacketContext& context, std::chrono::milliseconds waited)
{
    ByteReader reader(packet.chopped(kCrcSize));
    s_decoded_six_bytes header;
    header.HDR = reader.U8();
    const quint8 typeAndFlags = reader.U8();
    header.PackVariant = typeAndFlags & kTypeBits28;
    header.noFeedBack = typeAndFlags & kNoFeedbackBit;
    reader.Seek(kLongHeadSize);
    ReadSender(reader, header);
    reader.Seek(kPackIdOffset);
    header.CHAN.PackID = reader.U16();
    QByteArray body = reader.Rest();

    ParsedPacket result{.end = packet.size()};
    if (!AesDecryptVector(body, context.deviceKey, AesKeyStep::PerBlock))
        return result;
    if (header.PackVariant == kMessages28)
        ReadMessageBody(result, body, header, context.adminpass, platform::UtcNow().addMSecs(-waited.count()));
    else
        result.rawData = body;
    return result;
}

QByteArray MakeAnswerPacket28(quint32 adminpass, const s_answer28_state& answer, const QByteArray& deviceKey)
{
    s_bcd_datetime now;
    now.FromDateTime(platform::UtcNow());
    const QByteArray verdict = ByteWriter().U8(0).U8(static_cast<quint8>(answer.m_status)).Data();
    ByteWriter plain;
    plain.Bytes(verdict).Fill(6).U16(answer.m_pack_id);
    for (const auto byte : now.bytes)
        plain.U8(byte);

    // The check value inside the encrypted block also covers the verdict, which travels in the clear.
    QByteArray block = WithCrc16(plain.Data(), adminpass).right(kAesBlockSize);
    AesEncryptVector(block, deviceKey, AesKeyStep::PerBlock);
    return MakePacket(kAnswer, verdict + block, adminpass);
}

QByteArray MakeRawData28Packet(quint32 adminpass, QByteArray data, const QByteArray& deviceKey)
{
    constexpr int kBlankHeaderSize = 10;
    AesEncryptVector(data, deviceKey, AesKeyStep::PerBlock);
    return MakePacket(kRawDataToDevice, ByteWriter().Fill(kBlankHeaderSize).Bytes(data).Data(), adminpass);
}
