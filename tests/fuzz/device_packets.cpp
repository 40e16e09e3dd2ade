/*
 * Sends arbitrary bytes along the receiver's path for device packets, from finding packets in a
 * stream to the texts and JSON made of each message. The first input byte picks a wrapper, which
 * passes the rest on raw or builds a packet around it with matching checksums or encryption, so
 * that changed content gets beyond those checks. Receive decodes the result and gives each message
 * to HandOver. Seeds lays out its inputs as the wrappers read them, so the two must change
 * together.
 */
#include "common/alarm_json.h"
#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "receiver/codetables/cid_line.h"
#include "receiver/devices/device_intake.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/message_description.h"
#include "receiver/links/kyr2000_frame.h"
#include "receiver/settings/settings.h"
#include "receiver/transport/shared_state.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/support/receiver/fake_device.h"

namespace {

// The values index kWrappers in Fuzz, so a new one needs its function at the same place there.
enum class Way { Stream, Messages, Sealed24, Sealed26, Sealed28, Relayed, Count };

constexpr int kFormatCount = int(PacketFormat::Clocked) + 1;
const FakeDevice kDevice{.adminpass = kDefaultAdminPassword};

/// The format, the channel, and then eight bytes for each message.
QByteArray PacketOfMessages(const QByteArray& bytes)
{
    // Of 100 bytes, two choose the format and channel, and the other 98 give twelve messages with
    // two bytes left unused.
    ByteReader reader(bytes.left(100));
    const auto format = PacketFormat(reader.U8() % kFormatCount);
    FakeDevice device = kDevice;
    device.channel = reader.U8() & 0x0F;
    std::vector<DeviceMessage> messages;
    while (reader.Remaining() >= 8)
        messages.push_back({reader.Bytes(6), reader.U8(), reader.U8()});
    return device.Packet(format, messages, 1);
}

/// The type, and then the content.
QByteArray Sealed24(const QByteArray& bytes)
{
    // At most 255 bytes, because the length is written as a single byte. The packet then goes out
    // twice, once with each checksum.
    const QByteArray content = bytes.mid(1, 0xFF);
    const auto packet = ByteWriter().U8(kProtocol24).Field(bytes, 1).U8(content.size()).Bytes(content).Data();
    // Which of the two checksums is the right one depends on the type.
    return WithCrc16(packet) + WithCrc16(packet, kDevice.adminpass);
}

QByteArray Sealed26(const QByteArray& bytes)
{
    const QByteArray content = bytes.mid(1);
    return WithCrc16(ByteWriter().U8(kProtocol26).Field(bytes, 1).U16(content.size()).Bytes(content).Data(),
                     kDevice.adminpass);
}

/// The type, the device's clock, and then the entries in the clear.
QByteArray Sealed28(const QByteArray& bytes)
{
    constexpr int kEntrySize = 16;
    ByteReader reader(bytes);
    const quint8 type = reader.U8();
    const QByteArray clock = reader.Bytes(6);
    const int count = reader.Remaining() / kEntrySize;
    // If 40 bytes follow the clock, they make 2 entries, the last 8 bytes are dropped, and the
    // leading field is 2 << 4 = 32.
    const auto body = ByteWriter().U16(count << 4).Bytes(reader.Bytes(count * kEntrySize)).Bytes(clock).Fill(6).Data();
    return kDevice.ClockedPacket(type, WithCrc16(body, kDevice.adminpass), 1);
}

QByteArray Relayed(const QByteArray& text)
{
    QByteArray json = text;
    // The copy is encrypted in place, so the size written below is that of the encrypted bytes.
    AesEncryptVector(json, kDefaultRelayKey, AesKeyStep::None);
    return WithCrc16(ByteWriter().U8(kProtocol29).U16(json.size()).U8(0).Bytes(json).Data());
}

/// Everything that the receiver makes of an accepted message.
void HandOver(const s_decoded_six_bytes& record)
{
    // The results of these calls are dropped: it is enough that they return for any record the
    // decoder lets through.
    DescribeMessage(record);
    ChannelSignalText(record.CHAN);
    MessageToCidString(record, {}, {});
    MessageToKyr2000Bytes(record);
    const QByteArray forStation = ToJsonText(record, AlarmJsonForm::Full);
    Require(FromJsonText(forStation, OnMistyped::ResetBlock).bIsCorrect == record.bIsCorrect);
}

void Receive(const QByteArray& stream)
{
    // The shared state outlives the input, while the sessions and the intake are new each time.
    // Settings are published before the intake refreshes from them, and the messages are taken out
    // at the end.
    static s_shared_state shared;
    shared.Publish({});
    s_device_sessions sessions;
    DeviceIntake intake(shared, sessions, e_transport::Tcp, 1);
    intake.RefreshSettings();

    PacketFinder finder;
    std::string_view rest(stream.constData(), std::size_t(stream.size()));
    // The first pass treats the stream as still open, so the start of an unfinished packet may
    // remain, if shorter than the longest packet. The second says that the stream has ended, and
    // then nothing may remain. An end of zero stops the inner loop.
    for (const bool ended : {false, true}) {
        while (const auto end = intake.DecodeDeviceBuffer(rest, ended, finder, {QHostAddress::LocalHost, 1, 1}).end) {
            // Removing more than the view holds would be undefined behaviour.
            Require(end <= rest.size());
            rest.remove_prefix(end);
        }
        Require(ended ? rest.empty() : rest.size() < kLongestDevicePacket);
    }
    for (const s_received_message_item& item : shared.incoming.Take())
        HandOver(item.m_record);
}

} // namespace

QByteArrayList Seeds()
{
    const std::vector messages = {ZoneEvent(12, kZoneViolated, 5), OlderZoneEvent(12, 3, kZoneRestored, 5),
                                  ArmingEvent(12, true, 2, 0x0F), ContactIdEvent(12, false, 130, 1, 7)};
    QByteArrayList seeds{Seed(Way::Stream, kDevice.RawDataPacket("data"))};
    for (int format = 0; format < kFormatCount; ++format) {
        const QByteArray packet = kDevice.Packet(PacketFormat(format), messages, 1);
        const bool isShort = packet.front() == kProtocol24;
        // The wrapper writes the protocol, length and checksum again, so the seed keeps only the
        // type and the content. The header in front of the content takes 3 bytes with a one-byte
        // length and 4 with a two-byte one.
        seeds << Seed(Way::Stream, packet)
              << Seed(isShort ? Way::Sealed24 : Way::Sealed26, packet.at(1) + packet.chopped(2).mid(isShort ? 3 : 4));
        for (const DeviceMessage& message : messages)
            seeds << Seed(Way::Messages,
                          ByteWriter().U8(format).U8(1).Bytes(message.sixBytes).U16(message.series).Data());
    }
    // Six of the eight filler bytes become the clock. The other 2, the message's 6, the 2 of the
    // number and the last 6 make one entry of 16.
    seeds << Seed(Way::Sealed28, ByteWriter().U8(0x14).Fill(8).Bytes(messages[0].sixBytes).U16(1).Fill(6, 1).Data());

    const QByteArray clocked = kDevice.Packet(PacketFormat::Clocked, messages, 1);
    // These seeds stay plain JSON, as Relayed does the encrypting.
    for (const s_parsed_message& message : ParseDevicePacket(clocked, {kDevice.adminpass}).messages) {
        const QByteArray record = ToJsonText(message.m_record, AlarmJsonForm::Short);
        seeds << Seed(Way::Relayed, R"({"inst_list":["other"],"mess_list":[)" + record + "]}");
    }
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    constexpr std::array<QByteArray (*)(const QByteArray&), int(Way::Count)> kWrappers = {
        [](const QByteArray& bytes) { return bytes; }, PacketOfMessages, Sealed24, Sealed26, Sealed28, Relayed};
    const Choice<Way> choice(input);
    Receive(kWrappers[int(choice.way)](choice.bytes));
}
