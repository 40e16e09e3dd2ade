#include "common/alarm_record.h"
#include "common/text/format_text.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/decoder/scrambling.h"
#include "station/events/texts/loader_row.h"
#include "station/objects/reference_data.h"
#include "tests/support/events/panel_packets.h"
#include "tests/support/events/processing_station.h"

#include <random>

namespace {

QByteArray Sealed(const char* hex)
{
    return SealPanelPacket(QByteArray::fromHex(hex));
}

QByteArray InContainer(const QByteArray& packet)
{
    return SealPanelPacket(QByteArray::fromHex("0a06") + char(packet.size()) + packet);
}

DecodedMessage Decoded(const QByteArray& packet)
{
    s_DevPacketDecoder decoder;
    decoder.SetRawBytes(packet);
    const bool hasChecksum = packet.at(0) < kPacketLetterD;
    EXPECT_EQ(decoder.CheckAndUnscramble(), hasChecksum ? PacketCheck::Good : PacketCheck::NotCheckable);
    return decoder.Decode();
}

QString Summary(const DecodedMessage& message)
{
    if (!message.decoded)
        return ("not decoded " + message.rawHexText).trimmed();
    QString text = ObjAddrFormat(message.address, false) + ' ';
    if (message.gps)
        return text + (message.gps->formatError ? "bad GPS" : GpsText(*message.gps));
    if (message.zoneList)
        return text + "zones " + message.zoneList->toHex();
    if (message.code == kMessFuel)
        return text + FuelText(message.fuel);
    if (message.cpuReset)
        return text + CpuResetText(*message.cpuReset);
    text += FormatText("code %d", message.code);
    if (message.contactId != 0)
        text += FormatText(" cid %d", message.contactId);
    if (message.hasData)
        text += FormatText(!message.dataIsZoneNumber ? " mask %04X"
                           : message.dataIs16Bits    ? " word %04X"
                                                     : " zone %d",
                           message.data);
    if (message.hasUser)
        text += FormatText(" user %d", message.user);
    if (message.busSubAddress)
        text += FormatText(" sub %d", *message.busSubAddress);
    return text + (message.auxiliary ? " auxiliary" : "") + (message.linkOnly ? " link only" : "");
}

struct PacketCase {
    QByteArray packet;
    QString summary;
};

const std::vector<PacketCase>& Packets()
{
    static const std::vector<PacketCase> cases = {
        // Radio: channel, route, partition and level, number, record, keys.
        {Sealed("06 03 52 29 3412 2e 50 07 00 04 a1b2"), "4660/3 code 80 zone 7 user 4"},
        {Sealed("06 83 00 20 0100 34 06 0f80 00 a1b3"), "1/1 code 6 mask 800F"},
        {Sealed("06 23 00 00 0000 28 76 0000 00 a1b0"), "4000/16 code 118 auxiliary"},
        {Sealed("06 03 00 00 0100 60 0083 0502 00b1"), "1/1 code 93 cid 1131 word 0205"},
        {Sealed("06 03 00 00 0100 45 00000102 a1b2"), "1/1 Счётчик расхода топл. № 2 =      258"},
        {Sealed("06 03 00 00 0100 40 02 010000 a1b2"), "1/1 Скорость расхода топлива № 1 =    65536"},
        {Sealed("06 03 00 00 0100 5c 3c000000 a1b2"), "1/1 bad GPS"},
        {Sealed("06 03 00 00 813e 2c 50 01 0000 a1b2"), "not decoded"},
        {Sealed("07 03 00 0500 2c 50 02 0000 a1b2"), "5/1 code 80 zone 2"},
        // Timed: channel, clock, record, sum, route, partition, number, keys.
        {Sealed("09 01 050e05c915 000000 a2 0003 000000 00 00 10 0c00 a1b2"), "12/2 code 6 mask 0003 user 3"},
        {Sealed("09 81 050e05c915 000000 01 d2 04 000000 00 00 10 0c00 a1b2"), "12/1 code 82 zone 4"},
        {Sealed("09 01 250e05c915 372d81 251463 28 8096 00 00 00 0c00 a1b2"),
         "12/1 GPS вД37'20'99 юШ55'45'01  вс=-00150м ск=040ml/h"},
        {Sealed("09 01 450e05c915 03 01 10270000000000 00 00 00 0c00 a1b2"),
         "12/1 Уровень топлива в баке № 1 =    10000"},
        // Containers. Half an item is no zone.
        {Sealed("0a 01 05 1100 2200 33"), "4000/16 zones 1122"},
        {InContainer(Sealed("09 01 050e05c915 000000 41 0001 000000 00 00 00 0c00 a1b2")), "12/1 code 96 mask 0001"},
        {InContainer(Sealed("07 03 00 0500 2c 50 02 0000 a1b2")), "5/1 code 80 zone 2"},
        // Bus: channels, level, six bytes, layout, keys, sender.
        {Sealed("12 10 01 05 00 21 02 10 d0 00 00 a1b2"), "259/3 code 80 zone 1"},
        {Sealed("12 10 7e 05 00 21 02 01 00 00 00 a1b2"), "4000/16 code 0 link only"},
        {Sealed("12 10 01 05 01 00 02 13 de 04 01 a1b2"), "258/1 code 94 zone 5 sub 3"},
        {Sealed("12 10 01 35 01 00 02 c5 91 87 01 a1b2"), "258/1 code 93 cid 401 word 1307"},
        {Sealed("12 10 01 05 01 00 02 0d 83 45 01 a1b2"), "258/1 Сброс ЦПУ прибор Кирел-13 v.3.69"},
        {Sealed("12 10 01 05 01 00 02 07 81 02 01 a1b2"), "258/1 code 98 word 8102"},
        {Sealed("12 10 01 05 01 00 02 03 ab cd 01 a1b2"), "not decoded 01 00 02 03 AB CD"},
        {Sealed("15 11 35 05 01 00 02 e0 00 01 01 a1b2 c0a80001 1f90 0102"), "258/1 code 64 mask 0001 user 1"},
        {Sealed("18 11 35 05 01 00 02 00 34 12 01 a1b2 c0a80001 1f90 0102 00000007"), "258/1 code 23 word 1234"},
        // The lettered ones have no checksum.
        {QByteArray::fromHex("44 0b 10 04 10 50 a1 02 41 00 00"), "5/2 code 80 zone 2 user 2"},
        {QByteArray::fromHex("45 03 10 04 10 06 82 01 02 80 00"), "not decoded"},
        {QByteArray::fromHex("45 03 10 04 11 00 a1 3f 00 00 00"), "5/2 code 92 zone 63"},
        {QByteArray::fromHex("46 02 00 18 0500 2c 50 02 ff 00"), "5/3 code 80 zone 2"},
    };
    return cases;
}

TEST(PacketDecoder, DecodesEveryKind)
{
    for (const auto& [packet, summary] : Packets())
        EXPECT_EQ(Summary(Decoded(packet)), summary);
}

TEST(PacketDecoder, ReadsTheRouteTheSenderAndTheClock)
{
    EXPECT_EQ(Decoded(Sealed("15 11 35 05 41 60 02 e0 00 01 01 a1b2 c0a80001 1f90 0102")).link,
              (LinkBlock{17, 5, 6, 5, 7, 3, {0xC0A80001, 8080}}));
    EXPECT_EQ(OnlineText(Decoded(Sealed("09 41 050e05c915 000000 41 0001 000000 00 00 00 0c00 a1b2"))),
              "OFF 05.03.21 14:05:09");
}

TEST(PacketDecoder, KeepsTheBitsThatShareBytesWithThePositionAndTheHour)
{
    const auto marked = Decoded(Sealed("09 01 25ae05c915 376d81 25d463 28 8096 00 00 00 0c00 a1b2"));
    EXPECT_EQ(marked.gps.value().status, 0x8600);
    EXPECT_EQ(marked.clock.hourTopBits, 5);
    EXPECT_EQ(Decoded(Sealed("09 01 250e05c915 808000 004000 00 0000 00 00 00 0c00 a1b2")).gps.value().status, 0x1A00);
}

TEST(PacketDecoder, TheChecksumIsThePlainRemainder)
{
    EXPECT_EQ(DevPacketCrcB509(QByteArray::fromHex("0001")), 0xB509);
    EXPECT_EQ(DevPacketCrcB509(QByteArray::fromHex("0002")), 0xDF1B);
    EXPECT_EQ(DevPacketCrcB509(QByteArray::fromHex("0002df1b")), 0);
}

TEST(PacketDecoder, NoDamagedPacketPassesAndNoneDoesHarm)
{
    const ReferenceData data;
    const auto check = [&data](const QByteArray& packet) {
        s_DevPacketDecoder decoder;
        decoder.SetRawBytes(packet);
        const PacketCheck result = decoder.CheckAndUnscramble();
        const DecodedMessage message = decoder.Decode();
        FormatLoaderRow(data, message, QDateTime::currentDateTime(), false);
        EXPECT_TRUE(!message.decoded || message.address.IsValid()) << packet.toHex().toStdString();
        return result;
    };
    std::mt19937 random(1);
    for (const auto& [packet, summary] : Packets()) {
        for (int size = 0; size < packet.size(); ++size)
            EXPECT_NE(check(packet.left(size)), PacketCheck::Good);
        QByteArray flipped = packet;
        flipped[5] = char(flipped.at(5) ^ 0x10);
        EXPECT_NE(check(flipped), PacketCheck::Good);

        for (int round = 0; round < 200; ++round) {
            QByteArray noise = packet.left(packet.size() - 2);
            std::generate(noise.begin() + 1, noise.end(), [&random] { return char(random()); });
            check(packet.at(0) < kPacketLetterD ? SealPanelPacket(noise) : noise + "..");
            check(InContainer(noise));
        }
    }
}

TEST(PacketDecoder, ADamagedSwapTableIsNamedByItsFirstFault)
{
    EXPECT_TRUE(CheckDecodingArrays());
    BitSwapTable table = a_codeL();
    std::swap(table[3].tail[0].first, table[3].tail[0].second);
    EXPECT_TRUE(CheckDecodingArrays(table));

    const auto fault = [&table] { return CheckDecodingArrays(table).Reason().section("\r\n", 1); };
    table[2].tail[1].second.mask = 0;
    EXPECT_EQ(fault(), "хвосты не идентичны\r\nwN=2, w=108, a_codeL[wN][w]=2");
    table[1].data[25].second.position = 9;
    EXPECT_EQ(fault(), "в данных адресА- не длиннее хвоста\r\nwN=1, w=102, a_codeL[wN][w]=9");
    table[0].tail[0].first.position = 11;
    EXPECT_EQ(fault(), "в хвосте биты- не длиннее лимита\r\nwN=0, w=104, a_codeL[wN][w]=11");
}

TEST(AlarmRecordDecoding, CutsTheDataToItsBitsAndTellsZonesFromMasks)
{
    s_decoded_six_bytes record = AlarmRecord({1, 1}, 80);
    AlarmAttributes& attributes = record.CONT.atr;
    attributes.dataWord = 0x12345;
    for (const auto& [bits, summary] : {std::pair{0, "1/1 code 80"},
                                        {8, "1/1 code 80 zone 69"},
                                        {9, "1/1 code 80 word 0145"},
                                        {40, "1/1 code 80 word 2345"}}) {
        attributes.dataBits = quint8(bits);
        EXPECT_EQ(Summary(DecodeAlarmRecord(record)), summary);
    }
    attributes.ZoneMask = 0;
    EXPECT_EQ(DecodeAlarmRecord(record).GetZoneMask(), 0x2345u);
    EXPECT_EQ(DecodeAlarmRecord(AlarmRecord({1, 1}, 80, 3)).GetZoneMask(), 4u);
    EXPECT_EQ(DecodeAlarmRecord(AlarmRecord({1, 1}, 80, 17)).GetZoneMask(), 0u);

    record = AlarmRecord({1, 1}, 93);
    record.CONT.atr.CID_ = {.qualifier = 1, .code = 130, .group = 2, .userOrZone = 9};
    EXPECT_EQ(Summary(DecodeAlarmRecord(record)), "1/1 code 93 cid 1130 word 0209");
}

} // namespace
