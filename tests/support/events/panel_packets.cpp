/*
 * Builds packets as a control panel sends them. SealPanelPacket chooses by the first byte where
 * the scrambled part starts and which checksum closes the packet; a container gets only its
 * checksum. The checksum comes last because it covers the bytes as they are sent.
 */
#include "tests/support/events/panel_packets.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/decoder/scrambling.h"

#include <numeric>

namespace {

void Scramble(QByteArray& packet, int start)
{
    // The two bytes after the payload are the keys: the first also feeds the mask, and the low two
    // bits of the second choose the swaps.
    const quint8 keys[] = {quint8(packet.at(start + kScrambledPayloadSize)),
                           quint8(packet.at(start + kScrambledPayloadSize + 1))};
    for (int i = 0; i < kScrambledPayloadSize; ++i)
        packet[start + i] = char((packet.at(start + i) + keys[i % 2]) ^ ScrambleMask(keys[0], i));
    const BitSwapRow& variant = a_codeL()[keys[1] & 3];
    for (const BitSwap& swap : variant.data)
        SwapBits(packet, start, swap);
    for (const BitSwap& swap : variant.tail)
        SwapBits(packet, start, swap);
}

QByteArray WithB509(const QByteArray& packet, int from)
{
    return ByteWriter().Bytes(packet).U16Be(DevPacketCrcB509(packet.mid(from))).Data();
}

} // namespace

QByteArray SealPanelPacket(QByteArray plain)
{
    switch (plain.at(0)) {
    case kPacketContainer:
        return WithCrc16(plain);
    case kPacketRadio:
        Scramble(plain, 2);
        return WithB509(plain, 2);
    case kPacketRadioShort:
        Scramble(plain, 1);
        return WithB509(plain, 1);
    case kPacketTimed:
        // Makes the first 17 bytes add up to 0 modulo 256: a sum of 0x1F0 gives 0x10. It has to
        // precede Scramble, which changes bytes from 12 on.
        plain[16] = char(-std::accumulate(plain.cbegin(), plain.cbegin() + 16, 0));
        Scramble(plain, 12);
        return WithB509(plain, 0);
    default:
        Scramble(plain, 2);
        return WithCrc16(plain);
    }
}

QByteArray PanelZoneEvent(s_ObjAddr address, quint8 code, quint8 zone)
{
    constexpr quint8 kEventWithZoneNumber = 0x2C;
    ByteWriter packet;
    // RAZDEL less one goes into the high four bits, so 1 to 16 fit; 3 gives 0x29.
    packet.U8(kPacketRadio).U8(1).U8(0).U8(quint8((address.RAZDEL - 1) << 4 | 9)).U16(address.NOMER);
    packet.U8(kEventWithZoneNumber).U8(code).U8(zone).U16(0).U16(0xC35A);
    return SealPanelPacket(packet.Data());
}
