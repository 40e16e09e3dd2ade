#include "station/network/workstations/net_packet.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/codec/lz.h"
#include "station/core/rights/workstation_number.h"

namespace {

using Kind = s_netpacket::Kind;

struct Header {
    quint8 sync;
    quint16 header_len;
    quint16 command;
    quint8 sender_ws; ///< The low byte of a word.
    Kind kind;
    quint32 orig_len;
    quint16 pad_len;
    quint16 payload_crc;
    quint32 total_len;

    static Header Read(ByteReader& in)
    {
        return {in.U8(), in.U16(), in.U16(), quint8(in.U16()), Kind{in.U16()}, in.U32(), in.U16(), in.U16(), in.U32()};
    }

    bool IsSound(quint32 maxSize) const
    {
        return sync == s_netpacket::kSync && header_len == s_netpacket::kHeaderSize && command != 0 &&
               WsNum_IsServerOrClient(sender_ws) && total_len >= s_netpacket::kOverhead && total_len <= maxSize &&
               orig_len <= maxSize;
    }
};

std::optional<QByteArray> UnpackPayload(const Header& header, const QByteArray& transmitted)
{
    const int paddedLength = int(header.orig_len) + header.pad_len;
    std::optional<QByteArray> payload;
    if (header.kind == Kind::Plain || header.kind == Kind::Copied)
        payload = transmitted;
    else if (header.kind == Kind::Packed)
        payload = ARCH::LZ::DecompressVector(transmitted, paddedLength);
    if (!payload || payload->size() != paddedLength)
        return std::nullopt;
    payload->chop(header.pad_len);
    return Crc16Ccitt(*payload) == header.payload_crc ? payload : std::nullopt;
}

} // namespace

QByteArray s_netpacket::Build(Kind kind) const
{
    constexpr quint16 kNoPadding = 0;
    const QByteArray transmitted =
        kind == Kind::Packed ? ARCH::LZ::Compress(payload, ARCH::LZ::Mode::Alphabet) : payload;
    ByteWriter out;
    out.U8(kSync).U16(kHeaderSize).U16(command).U16(sender_ws).U16(quint16(kind));
    out.U32(quint32(payload.size())).U16(kNoPadding).U16(Crc16Ccitt(payload));
    out.U32(quint32(transmitted.size() + kOverhead)).Bytes(transmitted);
    return WithCrc16(out.Data());
}

ParsedNetPacket s_netpacket::Parse(const QByteArray& bytes, int offset, int maxSize)
{
    ByteReader in(bytes, offset);
    const Header header = Header::Read(in);
    if (!in.Ok())
        return {NetPacketStatus::Incomplete};
    if (!header.IsSound(quint32(maxSize)))
        return {NetPacketStatus::BadHeader};
    const int length = int(header.total_len);
    if (bytes.size() - offset < length)
        return {NetPacketStatus::Incomplete};
    // With its trailer included, the CRC of an intact packet is 0.
    if (Crc16Update(0, bytes.constData() + offset, std::size_t(length)) != 0)
        return {NetPacketStatus::BadCrc};
    const auto payload = UnpackPayload(header, in.Bytes(length - kOverhead));
    if (!payload)
        return {NetPacketStatus::BadPayload};
    return {NetPacketStatus::Complete, {e_netcmd{header.command}, header.sender_ws, *payload}, length};
}

std::optional<s_netpacket> NetPacketReader::Next(const Limits& limits)
{
    while (!limits.damagedPackets || m_damagedPackets < *limits.damagedPackets) {
        const int start = m_bytes.indexOf(s_netpacket::kSync, m_position);
        if (start < 0)
            break;
        const ParsedNetPacket parsed = s_netpacket::Parse(m_bytes, start, limits.packetSize);
        if (parsed.status == NetPacketStatus::Complete) {
            m_position = start + parsed.total_len;
            return parsed.packet;
        }
        if (parsed.status == NetPacketStatus::Incomplete) {
            m_bytes.remove(0, start);
            m_position = 0;
            return std::nullopt;
        }
        if (parsed.status != NetPacketStatus::BadHeader)
            ++m_damagedPackets;
        m_position = start + 1;
    }
    m_bytes.clear();
    m_position = 0;
    return std::nullopt;
}
