#include "common/bytes/crc16.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/decoder/packet_fields.h"
#include "station/events/decoder/scrambling.h"

#include <algorithm>
#include <array>

namespace {

/// Where a scrambled packet has what. Its checksum follows the bytes that it covers.
struct PacketFrame {
    quint8 kind;
    int size;
    bool mayBeLonger;
    int checkedFrom;
    quint16 (*checksum)(const QByteArray&);
    int payloadStart;
};

constexpr int kChecksumSize = 2;
constexpr std::array<PacketFrame, 6> kFrames = {{
    {kPacketRadio, 15, false, 2, DevPacketCrcB509, 2},
    {kPacketRadioShort, 15, false, 2, DevPacketCrcB509, 2}, // Once it has been given its channel byte.
    {kPacketTimed, 25, false, 0, DevPacketCrcB509, 12},
    {kPacketBus, 15, true, 0, Crc16Ccitt, 2},
    {kPacketBusWithSender, 23, true, 0, Crc16Ccitt, 2},
    {kPacketBusWithGroup, 27, true, 0, Crc16Ccitt, 2},
}};

PacketCheck CheckPacket(QByteArray& packet);

PacketCheck CheckScrambled(QByteArray& packet, const PacketFrame& frame)
{
    if (packet.size() < frame.size || (packet.size() > frame.size && !frame.mayBeLonger))
        return PacketCheck::NotCheckable;
    const int checksumAt = frame.size - kChecksumSize;
    const quint16 expected = PacketBytes(packet).Word(checksumAt, checksumAt + 1);
    if (frame.checksum(packet.mid(frame.checkedFrom, checksumAt - frame.checkedFrom)) != expected)
        return PacketCheck::ChecksumError;
    UnscramblePayload(packet, frame.payloadStart);
    return PacketCheck::Good;
}

PacketCheck CheckContainer(QByteArray& packet)
{
    constexpr int kMaxSize = 244;
    const PacketBytes bytes(packet);
    const int payloadSize = bytes[2];
    if (bytes.Size() != payloadSize + kContainerOverhead || bytes.Size() > kMaxSize)
        return PacketCheck::NotCheckable;
    if (!EndsWithCrc16(packet))
        return PacketCheck::ChecksumError;
    if (bytes[1] != kContainerOfPacket)
        return bytes[1] == kContainerOfZones ? PacketCheck::Good : PacketCheck::NotCheckable;

    QByteArray nested = bytes.Mid(kContainerPayloadStart, payloadSize);
    const PacketCheck result = CheckPacket(nested);
    packet.replace(kContainerPayloadStart, payloadSize, nested);
    return result;
}

PacketCheck CheckPacket(QByteArray& packet)
{
    const quint8 kind = PacketBytes(packet)[0];
    if (kind == kPacketContainer)
        return CheckContainer(packet);
    const auto frame = std::ranges::find(kFrames, kind, &PacketFrame::kind);
    if (frame == kFrames.end())
        return PacketCheck::NotCheckable;
    if (kind != kPacketRadioShort)
        return CheckScrambled(packet, *frame);

    QByteArray widened = QByteArray(packet).insert(1, '\0');
    const PacketCheck result = CheckScrambled(widened, *frame);
    if (result == PacketCheck::Good) {
        std::swap(widened.data()[1], widened.data()[2]);
        packet = widened;
    }
    return result;
}

} // namespace

quint16 DevPacketCrcB509(const QByteArray& bytes)
{
    constexpr quint32 kPolynomial = 0xB509 << 8;
    constexpr quint32 kTopBit = 1 << 23;

    // Two bytes of zeros push the last of the data through the register.
    quint32 shifter = 0;
    for (const char byte : bytes + QByteArray(kChecksumSize, '\0')) {
        shifter |= static_cast<quint8>(byte);
        for (int bit = 0; bit < 8; ++bit)
            shifter = (shifter & kTopBit) ? shifter << 1 ^ kPolynomial : shifter << 1;
    }
    return static_cast<quint16>(shifter >> 8);
}

PacketCheck s_DevPacketDecoder::CheckAndUnscramble()
{
    return CheckPacket(m_packet);
}
