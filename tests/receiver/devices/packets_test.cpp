/*
 * Builds packets with FakeDevice or from fixed bytes, sends them through the parser, the stream
 * finder and the answer, command and relay builders, and compares the results field by field or
 * byte by byte. The password, the instance name and the wall clock are shared by the fixture,
 * because CRCs, relay loops and clock verdicts depend on them. Parse looks at one buffer that
 * starts at a packet, while Find cuts a stream into reads and collects what the finder picks out.
 * Damaged input is given a matching CRC where a test has to reach the checks behind the CRC.
 */
#include "common/alarm_json.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "receiver/devices/packets/device_command.h"
#include "receiver/devices/packets/packet24.h"
#include "receiver/devices/packets/packet28.h"
#include "receiver/devices/packets/packet29.h"
#include "receiver/devices/packets/packet_finder.h"
#include "tests/support/receiver/fake_device.h"
#include "tests/support/receiver/false_heads.h"
#include "tests/support/test_clock.h"

#include <random>

namespace {

constexpr quint32 kPassword = 654321;

class Packets : public testing::Test {
protected:
    Packets() { m_clock.SetWallTime(m_now); }

    static ParsedPacket Parse(const QByteArray& bytes)
    {
        // The relay tests rely on the name "me": a packet that lists it or was sent under it must
        // yield no messages here.
        return ParseDevicePacket(bytes, {.adminpass = kPassword, .instanceId = "me"});
    }

    ParsedPacket Parse(PacketFormat format, const std::vector<DeviceMessage>& messages)
    {
        // The packet number 17 comes back as PackID in the expected records.
        return Parse(m_device.Packet(format, messages, 17));
    }

    /// The packet with another content length and a CRC to match.
    static QByteArray Resized(const QByteArray& packet, int contentSize, std::optional<quint32> tail = kPassword)
    {
        // Packets that begin with '$' have a one-byte length and a head of three bytes, the others
        // a head of four. Only byte 2 is rewritten, so in a four-byte head the high byte of the
        // length stays as it was, and contentSize has to stay below 256.
        const int headSize = packet[0] == '$' ? 3 : 4;
        QByteArray bytes = packet.leftJustified(headSize + contentSize, 0, true);
        bytes[2] = static_cast<char>(contentSize);
        // Without a tail the CRC covers the bytes alone, as the two scrambled formats need; the
        // other device formats also mix in the password.
        return tail ? WithCrc16(bytes, *tail) : WithCrc16(bytes);
    }

    /// The packets in a stream that arrives in reads of `readSize` bytes, and then ends if `ends`.
    static QByteArrayList Find(const QByteArray& stream, int readSize, bool ends = true)
    {
        // One finder serves the whole stream, since it may keep state between calls. The caller
        // owns the buffer and must drop exactly End() bytes after each finding, whether they were
        // a packet or garbage; an End() of 0 means that more bytes are needed.
        PacketFinder finder;
        QByteArrayList packets;
        std::string buffer;
        for (int at = 0; at < stream.size(); at += readSize) {
            buffer += stream.mid(at, readSize).toStdString();
            // The end of the stream is announced with the last read only. For 12 bytes in reads of
            // 5, the reads start at 0, 5 and 10, and just the one at 10 passes true.
            const auto next = [&] { return finder.Next(buffer, kPassword, ends && at + readSize >= stream.size()); };
            for (auto finding = next(); finding.End() > 0; finding = next()) {
                if (!finding.packet.empty())
                    packets << QByteArray(finding.packet.data(), int(finding.packet.size()));
                buffer.erase(0, finding.End());
            }
        }
        return packets;
    }

    const QDateTime m_now{{2026, 12, 31}, {23, 59, 58}, Qt::UTC};
    TestClock m_clock;
    FakeDevice m_device{.adminpass = kPassword};
    const DeviceMessage m_alarm = ZoneEvent(12, kZoneViolated, 5);
};

TEST_F(Packets, ClockedPacketGivesTheWholeRecord)
{
    m_device.id = 77;
    auto message = ZoneEvent(12, 33, 5);
    message.series = 3;
    message.bits = 0x84;
    // Lies years before the fixture's clock, so the expected text shows that the device's own time
    // is kept in the record.
    message.time = QDateTime({2018, 11, 12}, {13, 14, 15}, Qt::UTC);

    const auto packet = Parse(PacketFormat::Clocked, {message});

    ASSERT_EQ(packet.messages.size(), 1U);
    EXPECT_EQ(
        ToJsonText(packet.messages[0].m_record, AlarmJsonForm::Full),
        R"({"CF_Shser":1,"CHAN":{"CanPER":1,"CanPRI":254,"PackID":17,"SigLvlGSM":7},"CONT":{"atr":{"DtBt_":[5,8],)"
        R"("ZoneNum":5,"kyrMesCod":33,"uniqnum":{"IMEIorMAC":77,"n":12}},"pk_counter":3,"pk_rnd":9,)"
        R"("time_dev_utc":"2018.11.12 13:14:15"},"HDR":40,"IsNewMes":1,"bIsCorrect":1,"m_AdminPassw_fromIPReceiver":0})");
}

// Worked out apart from this code, so the parser and FakeDevice cannot drift away from the devices together.
// Each packet reports zone 5 violated and restored; bytes that the receiver does not read are 0xEE.
TEST_F(Packets, FixedBytesOfEveryFormatAreReadAndAnswered)
{
    // The id travels as decimal digits, two to a byte, with an f filling the last half byte: 12 34
    // 56 78 90 12 34 5f.
    constexpr quint64 kImei = 123456789012345;
    constexpr quint32 kGroup = 0x01020304;
    // The bytes 34 12 in each packet are the packet number 0x1234, low byte first, and the answers
    // must repeat it. The group 0x01020304 is sent high byte first in the packets that begin with
    // 24 and low byte first in those with 26 and 28.
    const struct {
        QByteArray packet;
        QByteArray answer;
        s_MessSourceId sender;
    } cases[] = {
        {"240120eeeeeeeeeeeeeeeeeeee34122019bacf359ae263077cf00ef26c2c58bf84ae755b2b",
         "2403040000341213f4",
         {{.n = 12345}}},
        {"240424123456789012345feeeeeeeeeeee34123bb1f25b7ac05acfccdd26f6d999352c7589b9451185",
         "24030400003412ff2b",
         {{.n = 12345}, kImei}},
        {"24071e123456789012345f010203043534127a820150262b43ed1372e1c8bad0fa6e8e",
         "24030400003412ff2b",
         {{.n = 12345, .gr = kGroup}, kImei}},
        {"240b20123456789012345f010203043534127a820150262b43dc024ad9186fd30b84fa40df",
         "24030400003412ff2b",
         {{.n = 12345, .gr = kGroup}, kImei}},
        {"260f26000507123456789012345f0400eeee0403020134128b190f49fedb8aa309ec2c53c8f22364eeeea858",
         "24030439303412b973",
         {{4, 12345, kGroup}, kImei}},
        {"281458000507123456789012345f0400eeee04030201eeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeee3412623ef12cd821"
         "2c698718e0555d01e4623c54e96f9cd8fc3654a0b9204acf8360ec3b63d386e38fc1c5f176c0b0b7d831c942",
         "2816120000007d66004b4b2dc37c5cac91ec3df41ad503d7",
         {{4, 12345, kGroup}, kImei}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.packet.left(4).toStdString());
        const auto packet = Parse(QByteArray::fromHex(c.packet));
        ASSERT_EQ(packet.messages.size(), 2U);
        for (const int i : {0, 1}) {
            const auto& atr = packet.messages[i].m_record.CONT.atr;
            EXPECT_EQ(atr.uniqnum, c.sender);
            EXPECT_EQ(atr.kyrMesCod, i == 0 ? kZoneViolated : kZoneRestored);
            EXPECT_EQ(atr.ZoneNum, 5);
        }
        // A packet that fills answer28 is answered in that format, and the others through the
        // record of their first message. The four answers to 24 packets share their first seven
        // bytes but not their CRC, so the record has to tell which variant came in.
        const QByteArray answer = packet.answer28 ? MakeAnswerPacket28(kPassword, *packet.answer28, kDefaultDeviceKey)
                                                  : MakeAnswer2426(kPassword, packet.messages[0].m_record);
        EXPECT_EQ(answer.toHex(), c.answer);
    }

    const auto relayed = Parse(QByteArray::fromHex(
        "29400000584328c81fa8aaa7fb38f4cf911080ce1a1543460157826a2cc1f61ce57ed436b5e3f09c7737b74f616b658f40d3"
        "a6213808d46ae5d16a4b68ecc18492b53411900e"));
    ASSERT_EQ(relayed.messages.size(), 1U);
    EXPECT_EQ(relayed.messages[0].m_record.HDR, kProtocol28);
    EXPECT_EQ(relayed.messages[0].m_inst_list, QStringList{"a"});
}

TEST_F(Packets, EachFormatCarriesItsOwnViewOfTheSender)
{
    m_device = {
        .adminpass = kPassword, .id = 0x0A1B2C3D4E5F, .channel = 0, .level = 9, .district = 4, .group = 0x01020304};
    // The formats differ in what they can carry. The group 0x29 of the contact event loses its low
    // half and returns as 0x20 in the first three, and the signal level 9 returns as 1 from the
    // scrambled formats, which equals its low three bits.
    const struct {
        PacketFormat format;
        s_MessSourceId identity;
        AlarmChannel channel;
        int cidGroup;
    } cases[] = {
        {PacketFormat::Scrambled, {{.n = 12}}, {.CanPRI = 254, .CanPER = 1, .SigLvlGSM = 1, .PackID = 17}, 0x20},
        {PacketFormat::ScrambledWithImei,
         {{.n = 12}, m_device.id},
         {.CanPRI = 254, .CanPER = 1, .SigLvlGSM = 1, .PackID = 17},
         0x20},
        {PacketFormat::Masked, {{.n = 12, .gr = 0x01020304}, m_device.id}, {.CanPRI = 254, .PackID = 17}, 0x20},
        {PacketFormat::MaskedWithBits,
         {{.n = 12, .gr = 0x01020304}, m_device.id},
         {.CanPRI = 254, .Low4BitsForPID = 9, .PackID = 17},
         0x29},
        {PacketFormat::Encrypted, {{4, 12, 0x01020304}, m_device.id}, {.PackID = 17}, 0x29},
        {PacketFormat::Clocked,
         {{4, 12, 0x01020304}, m_device.id},
         {.CanPRI = 254, .SigLvlGSM = 9, .PackID = 17},
         0x29},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.format));
        const auto packet = Parse(c.format, {m_alarm, m_alarm, ContactIdEvent(12, false, 130, 0x29, 5)});
        ASSERT_EQ(packet.messages.size(), 3U);
        // The last of three messages is checked, so an error in stepping from one record to the
        // next would show here.
        const auto& record = packet.messages[2].m_record;
        EXPECT_EQ(record.PackMesIndex, 2);
        EXPECT_EQ(record.CONT.atr.uniqnum, c.identity);
        EXPECT_EQ(record.CHAN, c.channel);
        EXPECT_EQ(record.CONT.atr.CID_, (AlarmContactId{0, 130, quint8(c.cidGroup), 5}));
    }
}

TEST_F(Packets, ScrambledRecordsReadBackUnderEverySelectorAndOnlyWithThePassword)
{
    // The selector is passed as the packet number, and 256 values cover every low byte of it.
    for (int selector = 0; selector < 256; ++selector) {
        const QByteArray bytes = m_device.Packet(PacketFormat::Scrambled, {ZoneEvent(54321, 82, 200)}, selector);
        const auto packet = Parse(bytes);
        ASSERT_EQ(packet.messages.size(), 1U) << selector;
        const auto& atr = packet.messages[0].m_record.CONT.atr;
        EXPECT_EQ(std::tuple(atr.uniqnum.address.n, atr.kyrMesCod, atr.dataWord), std::tuple(54321U, 82U, 200U));
        // A password that differs in a single bit must already leave nothing to read.
        EXPECT_TRUE(ParseDevicePacket(bytes, {.adminpass = kPassword ^ 1}).messages.empty());
    }
}

TEST_F(Packets, DamagedPacketGivesNoMessageAndHidesNoOther)
{
    const auto packet = [&](PacketFormat format) { return m_device.Packet(format, {m_alarm}, 17); };
    // Overwrites one byte and leaves the CRC alone, so the two no longer agree.
    const auto flipped = [&](PacketFormat format) { return packet(format).replace(5, 1, "\xEE"); };
    // The resized entries carry a matching CRC, so they have to be refused for their length or
    // type. In the entry of 30 bytes, 20 are the clear part and 10 remain, less than one 16-byte
    // block.
    const QByteArray cases[] = {
        "",
        "\xAB\xCDxyz",
        "$",
        "$\x03",
        packet(PacketFormat::Masked).chopped(1),
        packet(PacketFormat::Encrypted).chopped(1),
        packet(PacketFormat::Clocked).left(30),
        flipped(PacketFormat::Scrambled),
        flipped(PacketFormat::Masked),
        flipped(PacketFormat::Encrypted),
        flipped(PacketFormat::Clocked) + "(",
        Resized(packet(PacketFormat::Scrambled), 11, {}),
        Resized(packet(PacketFormat::Scrambled), 12, {}),
        Resized(packet(PacketFormat::Scrambled), 27, {}),
        Resized(packet(PacketFormat::MaskedWithBits), 15),
        Resized(packet(PacketFormat::MaskedWithBits), 16),
        Resized(packet(PacketFormat::MaskedWithBits), 17),
        Resized(packet(PacketFormat::Encrypted), 21),
        // Not whole cipher blocks: these bytes must not be taken for a message in the clear.
        Resized(packet(PacketFormat::Encrypted).left(24) + m_alarm.sixBytes + '\x01', 30),
        Resized(packet(PacketFormat::Encrypted).replace(1, 1, "\x11"), 38),
        Resized(packet(PacketFormat::Clocked), 39),
        QByteArray::fromHex("29000000 0000 29"),
    };
    const QByteArray good = packet(PacketFormat::Clocked);
    for (const QByteArray& bytes : cases) {
        SCOPED_TRACE(bytes.toHex().toStdString());
        EXPECT_EQ(Parse(bytes).end, 0);
        // The damaged bytes run straight into a good packet. One that lacks its last byte takes
        // the first byte of the good packet as its own, and the finder must still return to that
        // byte to find the good one.
        EXPECT_EQ(Find(bytes + good, 1), QByteArrayList{good});
    }

    // Here the outer frame is intact, so it is consumed whole, 4 + 56 + 2 = 62 bytes, although its
    // body is too short to give a message or an answer.
    const auto bodyCutShort = Parse(Resized(good, 56));
    EXPECT_EQ(bodyCutShort.end, 62);
    EXPECT_TRUE(bodyCutShort.messages.empty() && !bodyCutShort.answer28);
}

TEST_F(Packets, EveryFormatIsFoundBehindAFalseHeadOfAnyFormatAndLength)
{
    // The loop relies on the PacketFormat values running from 0 to Clocked without a gap; the
    // relay packet has no such value and is added by hand.
    QByteArrayList good{MakePackToSend({{}}, {}, "other", kDefaultRelayKey)};
    for (int format = 0; format <= int(PacketFormat::Clocked); ++format)
        good << m_device.Packet(PacketFormat(format), {m_alarm}, 17);

    // Sixteen lengths in a row cover every remainder of a 16-byte block, and the last group ends
    // at 0xFFFF, the largest 16-bit length. Such a head promises more bytes than the stream holds,
    // so the packets behind it come out only if the finder gives it up.
    for (const int from : {0, 32, 96, 240, 0xFFF0}) {
        for (int length = from; length < from + 16; ++length) {
            for (const QByteArray& head : FalseHeads(length)) {
                for (const int readSize : {5, 1000})
                    ASSERT_EQ(Find(head + good.join(), readSize), good) << head.toHex().toStdString();
            }
        }
    }
}

TEST_F(Packets, GarbageThatCannotBeginAPacketIsNotWaitedFor)
{
    const QByteArray good = m_device.Packet(PacketFormat::Masked, {m_alarm}, 17);
    // The characters $, & and ( are the first bytes 0x24, 0x26 and 0x28 of device packets. The
    // stream is not declared ended, so the finder must reject them by the bytes that follow
    // instead of waiting for more.
    EXPECT_EQ(Find("GET /?a=$1&b=(2)&c HTTP/1.1" + good, 1, false), QByteArrayList{good});
}

TEST_F(Packets, IntactFrameWithNothingToReadIsPassedOverWhole)
{
    m_device.id = 352910071234567; // On the wire its 29 10 07 is the head of a long packet.
    const QByteArray good = m_device.Packet(PacketFormat::Masked, {m_alarm}, 17);
    // Each frame has a matching CRC but no message. If the finder skipped just its first byte, it
    // would meet the false head inside the id and wait, because the stream does not end. The last
    // frame wraps the good packet, which must be reported once and not twice.
    const QByteArray frames[] = {
        m_device.Packet(PacketFormat::ScrambledWithImei, {}, 1),
        m_device.Packet(PacketFormat::Masked, {}, 1),
        m_device.Packet(PacketFormat::Encrypted, {}, 1),
        m_device.ClockedPacket(0x16, "body", 1),
        WithCrc16(ByteWriter().Bytes("&\x11").U16(good.size()).Bytes(good).Data(), kPassword),
    };
    for (const QByteArray& frame : frames)
        EXPECT_EQ(Find("OK" + frame + good, 1000, false), QByteArrayList{good}) << frame.toHex().toStdString();
}

TEST_F(Packets, MutatedPacketsWithARepairedCrcStayWithinTheirBuffer)
{
    // The fixed seed repeats the same mutations in every run, so a failing round can be
    // reproduced.
    std::mt19937 random(1);
    for (int round = 0; round < 6000; ++round) {
        const auto format = static_cast<PacketFormat>(round % 6);
        QByteArray bytes = m_device.Packet(format, {m_alarm, m_alarm}, round);
        // Byte 0 is spared because Resized chooses the head size from it.
        for (int i = 0; i < 3; ++i)
            bytes[1 + int(random() % (bytes.size() - 1))] = static_cast<char>(random());
        const bool plainCrc = format == PacketFormat::Scrambled || format == PacketFormat::ScrambledWithImei;
        // The repaired CRC lets the damage through to the code behind the CRC check. In a
        // four-byte head the high length byte may still be mutated and claim more than the buffer
        // holds.
        bytes = Resized(bytes, int(random() % 100), plainCrc ? std::nullopt : std::optional(kPassword));
        ASSERT_LE(Parse(bytes).end, bytes.size());
    }
}

TEST_F(Packets, DeviceClockDecidesTheVerdict)
{
    // The limit is inclusive both ways: 5 seconds off is accepted and 6 is not.
    for (const int error : {-6, -5, 5, 6}) {
        m_device.clockError = std::chrono::seconds(error);
        EXPECT_EQ(Parse(PacketFormat::Clocked, {m_alarm}).answer28->m_status,
                  std::abs(error) == 5 ? Answer28Status::Accepted : Answer28Status::ClockOff);
    }
    // Fourteen zero bytes hold no valid date, which counts as a wrong clock as long as the inner
    // CRC matches the password. With another password the packet is refused instead, so the
    // password outranks the clock.
    const QByteArray noDate(14, 0);
    EXPECT_EQ(Parse(m_device.ClockedPacket(0x14, WithCrc16(noDate, kPassword), 1)).answer28->m_status,
              Answer28Status::ClockOff);
    EXPECT_EQ(Parse(m_device.ClockedPacket(0x14, WithCrc16(noDate, 1), 1)).answer28->m_status, Answer28Status::Refused);
}

TEST_F(Packets, RelayedAndUntimedEntriesGetTheReceiversTime)
{
    auto relayed = m_alarm;
    // The low half of the byte is the first part of the source and the high half the second, so
    // 0x21 is expected as {1, 2}.
    relayed.relaySource = 0x21;
    relayed.time = m_now.addDays(-1);
    const auto packet = Parse(PacketFormat::Clocked, {relayed, m_alarm});

    ASSERT_EQ(packet.messages.size(), 2U);
    const auto& first = packet.messages[0].m_record;
    EXPECT_EQ(first.CHAN.srcOrpu_, (AlarmRelaySource{1, 2}));
    EXPECT_EQ(first.CHAN.CanPRI, 2);
    // The relayed entry did bring a time, yesterday's, so it is not flagged as null even though
    // the receiver's time replaces it.
    EXPECT_FALSE(first.IsNewMes || first.CONT.time_dev_was_null);
    EXPECT_TRUE(packet.messages[1].m_record.CONT.time_dev_was_null);
    for (const auto& message : packet.messages)
        EXPECT_EQ(BcdDateTimeToUtc(message.m_record.CONT.time_dev_utc), m_now);
}

TEST_F(Packets, AnswersHaveTheirExactLayout)
{
    s_decoded_six_bytes record{.HDR = kProtocol24, .CHAN = {.PackID = 0x1234}, .PackVariant = 1};
    // Does not fit in 16 bits: the answer to a 26 packet carries only the low part, 0x5678, as 78
    // 56. The answer to the 24 packet has zeros there and a CRC without the password.
    record.CONT.atr.uniqnum.address.n = 0x15678;
    EXPECT_EQ(MakeAnswer2426(kPassword, record), WithCrc16(QByteArray::fromHex("24030400003412")));
    record.HDR = kProtocol26;
    EXPECT_EQ(MakeAnswer2426(kPassword, record), WithCrc16(QByteArray::fromHex("24030478563412"), kPassword));

    const auto answer = m_device.ReadAnswer(
        PacketFormat::Clocked, MakeAnswerPacket28(kPassword, {Answer28Status::ClockOff, 0x1234}, m_device.key));
    ASSERT_TRUE(answer);
    // The answer carries the receiver's clock, not only the verdict.
    EXPECT_EQ(std::tuple(answer->status, answer->packId, answer->time), std::tuple(1, 0x1234, m_now));
}

TEST_F(Packets, CommandsAreReadableByTheDeviceAndAddressedForTheReceiver)
{
    const s_object_address address{.d = 2, .n = 12345, .gr = 7};
    // The number 12345 is 0x3039 and is split over the three bytes 10 09 39: the low byte is 39,
    // the next five bits are in 10 and the top three in the low bits of 09. A mask goes out high
    // byte first, 0x8001 as 80 01.
    const std::pair<DeviceCommand, const char*> cases[] = {
        {{kCommandStateRequest}, "100939 010100 01"},
        {{0x85}, "100939 010500 01"},
        {{.code = kCommandOutput, .output = 35}, "100939 230500 01"},
        {{.code = kCommandTemperature, .output = 1, .sensor = 2}, "100939 220900 01"},
        {{.code = kCommandArmByMask, .mask = 0x8001}, "100939 048001 01"},
        {{kCommandDisarmByMask}, "100939 060000 01"},
    };
    std::set<quint16> frameNumbers;
    for (const auto& [command, hex] : cases) {
        const QByteArray frame = MakeDeviceCommandPacket(kPassword, command, address, m_device.key);
        EXPECT_EQ(m_device.ReadCommand(frame), QByteArray::fromHex(hex));
        const auto parsed = Parse(frame).messages.at(0);
        EXPECT_TRUE(parsed.m_skip_mark);
        EXPECT_EQ(parsed.m_record.CONT.atr.uniqnum.address, address);
        // The insertion fails on a repeated number, so each command must get a frame number of its
        // own.
        EXPECT_TRUE(frameNumbers.insert(parsed.m_record.CHAN.PackID).second);
    }
}

TEST_F(Packets, RawDataFitsOnePacketOrGivesNothing)
{
    EXPECT_EQ(m_device.ReadRawData(MakeRawData28Packet(kPassword, "hello", m_device.key)), "hello" + QByteArray(11, 0));
    // The data is padded to 16-byte blocks. 65520 is 4095 full blocks, while 65521 would grow to
    // 65536 and no longer fit a 16-bit length, so the builder returns nothing rather than a cut
    // packet.
    EXPECT_TRUE(m_device.ReadRawData(MakeRawData28Packet(kPassword, QByteArray(65520, 1), m_device.key)));
    EXPECT_EQ(MakeRawData28Packet(kPassword, QByteArray(65521, 1), m_device.key), "");
}

TEST_F(Packets, RelayPacketKeepsTheAlarmAndNeverCircles)
{
    auto record = Parse(PacketFormat::Clocked, {ContactIdEvent(12, true, 401, 3, 7)}).messages.at(0).m_record;
    // The variant does not survive the relay, so it is cleared before the comparison.
    record.PackVariant = s_decoded_six_bytes::kNoPackVariant;
    auto sent = record;
    sent.m_AdminPassw_fromIPReceiver = kPassword;

    // The empty record is left out, the password set in the sent copy does not arrive, and the
    // sender "b" is not listed twice.
    const auto packet = Parse(MakePackToSend({{}, sent}, {"a", "b"}, "b", kDefaultRelayKey));
    ASSERT_EQ(packet.messages.size(), 1U);
    EXPECT_EQ(packet.messages[0].m_record, record);
    EXPECT_EQ(packet.messages[0].m_inst_list, QStringList({"a", "b"}));

    const auto sentBack = Parse(MakePackToSend({sent}, {"me"}, "a", kDefaultRelayKey));
    EXPECT_TRUE(sentBack.hasBeenHere && sentBack.messages.empty());
    // The sender's name equals the receiver's own although the list does not contain it. The
    // messages are dropped, but hasBeenHere stays false, which keeps this case apart from a loop.
    const auto ofCopiedMachine = Parse(MakePackToSend({sent}, {"a"}, "me", kDefaultRelayKey));
    EXPECT_TRUE(!ofCopiedMachine.hasBeenHere && ofCopiedMachine.messages.empty());
    EXPECT_TRUE(Parse(MakePackToSend({sent}, {}, "b", "SomeOtherRelayKy")).messages.empty());
    EXPECT_EQ(MakePackToSend(std::vector(500, sent), {}, "b", kDefaultRelayKey), "");
}

} // namespace
