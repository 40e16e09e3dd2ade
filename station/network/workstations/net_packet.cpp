/*
 * Turns packets into bytes and back, and finds them in a stream that may hold garbage between
 * them. NetPacketReader looks for a sync byte and has Parse examine what begins there. Parse
 * judges the header before it asks for the rest, then checks the CRC of the whole and leaves the
 * payload to Unpack. The status decides how the reader goes on: it delivers a packet, waits for
 * more bytes, or searches again one byte further on.
 */
#include "station/network/workstations/net_packet.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/codec/lz.h"
#include "station/core/rights/workstation_number.h"

namespace {

using Kind = s_netpacket::Kind;
using enum NetPacketStatus;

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
        // Initialisers in braces are evaluated from left to right, so the reads follow the order
        // of the fields.
        return {in.U8(), in.U16(), in.U16(), quint8(in.U16()), Kind{in.U16()}, in.U32(), in.U16(), in.U16(), in.U32()};
    }

    std::optional<NetPacketStatus> Fault(quint32 maxSize) const
    {
        if (command == 0)
            return NoCommand;
        if (header_len != s_netpacket::kHeaderSize)
            return BadHeaderLength;
        if (!WsNum_IsServerOrClient(sender_ws))
            return BadSender;
        // Checked while the lengths are still unsigned, so that their later conversion to int
        // cannot turn them negative.
        if (total_len < s_netpacket::kOverhead || total_len > maxSize || orig_len > maxSize)
            return BadTotalLength;
        return std::nullopt;
    }
};

ParsedNetPacket Unpack(const Header& header, QByteArray payload, int maxSize)
{
    if (header.kind == Kind::Packed) {
        // The padding is still on the unpacked bytes, so the limit leaves room for it.
        const auto unpacked = ARCH::LZ::DecompressVector(payload, maxSize + header.pad_len);
        if (!unpacked)
            return {CannotUnpack};
        payload = *unpacked;
    } else if (header.kind != Kind::Plain && header.kind != Kind::Copied) {
        return {UnknownKind};
    }
    if (payload.size() < header.pad_len)
        return {BadPadding};
    payload.chop(header.pad_len);
    if (payload.size() != int(header.orig_len))
        return {BadPayloadLength};
    if (Crc16Ccitt(payload) != header.payload_crc)
        return {BadPayloadCrc};
    return {Complete, {e_netcmd{header.command}, header.sender_ws, payload}, int(header.total_len)};
}

} // namespace

QByteArray s_netpacket::Build(Kind kind) const
{
    constexpr quint16 kNoPadding = 0;
    const QByteArray transmitted =
        kind == Kind::Packed ? ARCH::LZ::Compress(payload, ARCH::LZ::Mode::Alphabet) : payload;
    ByteWriter out;
    out.U8(kSync).U16(kHeaderSize).U16(command).U16(sender_ws).U16(quint16(kind));
    // Length and CRC describe the payload before packing; total_len below counts what is really
    // transmitted.
    out.U32(quint32(payload.size())).U16(kNoPadding).U16(Crc16Ccitt(payload));
    out.U32(quint32(transmitted.size() + kOverhead)).Bytes(transmitted);
    return WithCrc16(out.Data());
}

ParsedNetPacket s_netpacket::Parse(const QByteArray& bytes, int offset, int maxSize)
{
    ByteReader in(bytes, offset);
    const Header header = Header::Read(in);
    if (offset < bytes.size() && header.sync != kSync)
        return {NoSync};
    if (!in.Ok())
        return {ShortHeader};
    if (const auto fault = header.Fault(quint32(maxSize)))
        return {*fault};
    const int length = int(header.total_len);
    // Of 30 announced bytes, 27 present leave 3 missing, so payload is lacking; 29 leave 1, which
    // belongs to the trailer of 2.
    if (const int missing = length - (bytes.size() - offset); missing > 0)
        return {missing > kOverhead - kHeaderSize ? ShortPayload : ShortTrailer};
    // With its trailer included, the CRC of an intact packet is 0.
    if (Crc16Update(0, bytes.constData() + offset, std::size_t(length)) != 0)
        return {.status = BadCrc, .cost = length};
    ParsedNetPacket parsed = Unpack(header, in.Bytes(length - kOverhead), maxSize);
    // A damaged packet may have unpacked to far more than it announced.
    parsed.cost = qint64{length} + header.pad_len + (parsed.Failed() ? maxSize : int(header.orig_len));
    return parsed;
}

std::optional<s_netpacket> NetPacketReader::Next(const Limits& limits)
{
    // Tested before each attempt, so the last one may overshoot. The sum is not reset: once it has
    // reached the limit, a call with that limit only discards bytes.
    while (!limits.cost || m_cost < *limits.cost) {
        const int start = m_bytes.indexOf(s_netpacket::kSync, m_position);
        if (start < 0)
            break;
        const ParsedNetPacket parsed = s_netpacket::Parse(m_bytes, start, limits.packetSize);
        if (limits.cost)
            m_cost += parsed.cost;
        if (parsed.status == Complete) {
            m_position = start + parsed.total_len;
            return parsed.packet;
        }
        if (!parsed.Failed()) {
            m_bytes.remove(0, start);
            m_position = 0;
            return std::nullopt;
        }
        // The sync byte may have been chance and the announced length worthless, so a real packet
        // could begin at the very next byte.
        m_position = start + 1;
    }
    m_bytes.clear();
    m_position = 0;
    return std::nullopt;
}
