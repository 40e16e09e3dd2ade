/*
 * Runs panel traffic through the layers of its path: line frames, TCP blocks, and packets that
 * come bare, sealed or inside a container. Packets have ways of their own, so changed bytes reach
 * the decoder without passing the framing first. The messages found on a line must not depend on
 * how the stream was cut, while a decoded packet only has to be shown without a failure.
 */
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/comport_stat.h"
#include "station/devices/panelport/line_code.h"
#include "station/devices/panelport/tcp_blocks.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/decoder/packet_fields.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/fuzz/station_texts.h"
#include "tests/support/events/panel_packets.h"

namespace {

enum class Way { Line, TcpStream, Packet, SealedPacket, PacketInContainer, Count };

/// The sizes of the scrambled packets, without their checksum.
const std::map<quint8, int> kPlainSizes = {{kPacketRadio, 13}, {kPacketRadioShort, 12},    {kPacketTimed, 23},
                                           {kPacketBus, 13},   {kPacketBusWithSender, 21}, {kPacketBusWithGroup, 25}};

void DecodePacket(const QByteArray& packet)
{
    s_DevPacketDecoder decoder;
    decoder.SetRawBytes(packet);
    // The check comes before Decode because it also unscrambles the bytes. Only a checksum error
    // ends the way here; other results go on to the decoder.
    if (decoder.CheckAndUnscramble() == PacketCheck::ChecksumError)
        return;
    ShowMessage(decoder.Decode());
}

QByteArrayList Messages(FrameFinder::Line line, const QByteArrayList& reads)
{
    // Frames on a USB line are coded in tetrads, so the decoder must match the line given to the
    // finder.
    const auto decode = line == FrameFinder::Line::Usb ? DecodeTetradFrame : DecodeFrame;
    FrameFinder finder(line);
    s_comport_counters counters;
    QByteArrayList messages;
    for (const QByteArray& read : reads) {
        for (const QByteArray& frame : finder.FindFrames(read, counters))
            messages << decode(frame, counters).message;
    }
    return messages;
}

QByteArray TcpPayloads(const QByteArrayList& reads)
{
    // One reader takes all the reads, so a block may be cut at any byte.
    TcpBlockReader reader;
    QByteArray payloads;
    for (const QByteArray& read : reads)
        payloads += reader.Feed(read);
    return payloads;
}

QByteArray Sealed(const QByteArray& plain)
{
    const auto size = kPlainSizes.find(*plain.constData());
    // Kinds outside the table get only a checksum. The others are padded or cut to their exact
    // size first: a kPacketRadio input of 25 bytes keeps 13.
    return size == kPlainSizes.end() ? WithCrc16(plain) : SealPanelPacket(plain.leftJustified(size->second, 0, true));
}

QByteArray InContainer(const QByteArray& packet)
{
    // The packet inside keeps its own checksum, and this one covers the container around it.
    return WithCrc16(ByteWriter().U8(kPacketContainer).U8(kContainerOfPacket).U8(packet.size()).Bytes(packet).Data());
}

} // namespace

QByteArrayList Seeds()
{
    const QByteArray packet = PanelZoneEvent({12, 3}, 80, 5);
    const QByteArray frame = EncodeLineFrame(WithCrc16(packet));
    QByteArrayList seeds{Seed(Way::Line, frame + EncodeLineFrame({}) + frame), Seed(Way::Packet, packet),
                         Seed(Way::TcpStream, MakeTcpBlock(frame) + MakeTcpBlock(frame))};
    for (const quint8 kind : {kPacketRadio, kPacketRadioShort, kPacketTimed, kPacketContainer, kPacketBus,
                              kPacketBusWithSender, kPacketBusWithGroup, kPacketLetterE, kPacketLetterF}) {
        // The kind and 24 more bytes make 25, the largest size in kPlainSizes, so Sealed has no
        // need to pad these seeds.
        const QByteArray plain = ByteWriter().U8(kind).Fill(24, 1).Data();
        seeds << Seed(Way::SealedPacket, plain) << Seed(Way::PacketInContainer, plain);
    }
    // A lettered event with a zone mask and a user: too many exact bytes to be found by chance.
    seeds << Seed(Way::Packet, QByteArray::fromHex("4501000b10508200034100"));
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Line) {
        // Both kinds of line read the same bytes, so no part of the input is spent on choosing
        // one.
        for (const auto line : {FrameFinder::Line::Serial, FrameFinder::Line::Usb})
            Require(Messages(line, {bytes}) == Messages(line, CutIntoReads(bytes)));
    } else if (way == Way::TcpStream) {
        TcpPayloads(CutIntoReads(bytes));
    } else if (way == Way::Packet) {
        DecodePacket(bytes);
    } else {
        DecodePacket(way == Way::SealedPacket ? Sealed(bytes) : InContainer(Sealed(bytes)));
    }
}
