/*
 * Turns short hex strings into records and checks the decoded attributes, then the texts shown for
 * messages, channels and device ids. The decoder is told by a flag which of two formats the six
 * bytes are in, since the same bytes mean different things in each. The description tests build on
 * Decode, so a decoding error can show up there as well.
 */
#include "common/alarm_json.h"
#include "common/bytes/byte_io.h"
#include "receiver/devices/message_description.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/six_bytes.h"

#include <QJsonDocument>

namespace {

constexpr bool kSeries = true;
constexpr bool kOlder = false;

s_decoded_six_bytes Decode(const char* hex, bool series = kSeries)
{
    // QByteArray::fromHex skips the spaces, which only group the bytes for the reader.
    ByteReader reader(QByteArray::fromHex(hex));
    s_decoded_six_bytes record;
    DecodeSixBytes(ReadSixBytes(reader), record, series, 3);
    return record;
}

QByteArray Attributes(const s_decoded_six_bytes& record)
{
    const QVariant atr = ToJsonMap(record, AlarmJsonForm::Full)["CONT"].toMap()["atr"];
    // Dropping the quotes keeps the expected texts readable, and the sorted keys of the map give
    // them a fixed order.
    return QJsonDocument::fromVariant(atr).toJson(QJsonDocument::Compact).replace('"', "");
}

TEST(SixBytes, APrefixedTextNeedsItsDollarAndAllSixBytes)
{
    s_decoded_six_bytes record;
    for (const char* hex : {"", "24 050710 01 d0", "26 050710 01 d004"})
        EXPECT_FALSE(DecodePrefixedSixBytes(QByteArray::fromHex(hex), record, kSeries, 3)) << hex;
    // The same record went through three failed calls, and none of them may have marked it as
    // decoded.
    EXPECT_FALSE(record.CF_Shser);
    EXPECT_TRUE(DecodePrefixedSixBytes(QByteArray::fromHex("24 050710 01 d004"), record, kSeries, 3));
    EXPECT_EQ(Attributes(record), Attributes(Decode("050710 01 d004")));
}

TEST(SixBytes, DecodesEveryFormOfBothFormats)
{
    // In the newer format 050710 gives 58640, or 0xE510: the low three bits of 07, then the low
    // five of 05, then 10. In d004 the top bit of d0 announces a zone, the rest is code 80, and 04
    // stands for zone 5. In the older format 002105 gives 0x105 = 261 with form byte 01, but 262
    // with 12 and 23.
    const struct {
        bool series;
        const char* hex;
        const char* attributes;
    } cases[] = {
        {kSeries, "000001 00 3412", "{DtBt_:[4660,16],kyrMesCod:23,uniqnum:{n:1}}"},
        {kSeries, "050710 01 d004", "{DtBt_:[5,8],ZoneNum:5,kyrMesCod:80,uniqnum:{n:58640}}"},
        {kSeries, "000001 01 5004", "{kyrMesCod:80,uniqnum:{n:1}}"},
        {kSeries, "000001 1f 8a04", "{DtBt_:[5,8],kyrMesCod:10,uniqnum:{n:1}}"},
        {kSeries, "000001 04 0102", "{DtBt_:[258,16],ZoneMask:258,kyrMesCod:97,uniqnum:{n:1}}"},
        {kSeries, "000001 07 0102", "{DtBt_:[258,16],kyrMesCod:98,uniqnum:{n:1}}"},
        {kSeries, "000001 0a 8145", "{devinfo_:[10,1,69],kyrMesCod:117,uniqnum:{n:1}}"},
        {kSeries, "000001 21 5400", "{UserNum:2,kyrMesCod:84,uniqnum:{n:1}}"},
        {kSeries, "000001 bf 8001", "{DtBt_:[32769,16],UserNum:32,ZoneMask:32769,kyrMesCod:6,uniqnum:{n:1}}"},
        {kSeries, "000001 c5 910c", "{CID_:[1,401,19],CID_user_or_zone:12,kyrMesCod:93,uniqnum:{n:1}}"},
        {kOlder, "002105 01 a104", "{DtBt_:[5,8],ZoneNum:5,kyrMesCod:33,uniqnum:{n:261,p:3}}"},
        {kOlder, "002105 12 a104", "{DtBt_:[5,8],ZoneNum:5,kyrMesCod:33,uniqnum:{n:262,p:3}}"},
        {kOlder, "002105 23 9207", "{DtBt_:[7,8],UserNum:4,ZoneNum:7,kyrMesCod:18,uniqnum:{n:262,p:3}}"},
        {kOlder, "00f7ff 42 0005", "{DtBt_:[5,16],ZoneMask:5,kyrMesCod:100,uniqnum:{n:2048,p:16}}"},
        {kOlder, "000000 e0 0001", "{DtBt_:[1,16],UserNum:1,ZoneMask:1,kyrMesCod:64,uniqnum:{n:1,p:1}}"},
    };
    for (const auto& c : cases) {
        const auto record = Decode(c.hex, c.series);
        EXPECT_TRUE(record.bIsCorrect) << c.hex;
        EXPECT_EQ(record.CF_Shser, c.series) << c.hex;
        EXPECT_EQ(Attributes(record), c.attributes) << c.hex;
    }
}

TEST(SixBytes, RefusesUnassignedForms)
{
    // Some form bytes depend on the flag: 00 and 04 are refused below as older messages, yet the
    // table above decodes them in the newer format.
    for (const char* hex : {"000801010000", "000001020000", "000001030000", "000001400000", "0000017f0000"})
        EXPECT_FALSE(Decode(hex, kSeries).bIsCorrect) << hex;
    for (const char* hex :
         {"000001000000", "000001020000", "000001040000", "0000010f0000", "000001430000", "000001c00000"})
        EXPECT_FALSE(Decode(hex, kOlder).bIsCorrect) << hex;
}

TEST(SixBytes, NotesRepeaterLevelAndModemRegistration)
{
    const auto series = Decode("e53710 19 0000");
    EXPECT_EQ(series.CHAN.srcRetr_, (AlarmRelaySource{3, 8}));
    EXPECT_EQ(series.CHAN.levelForRD, 9);
    EXPECT_TRUE(series.MODEM_REG);

    const auto older = Decode("300000 19 0000", kOlder);
    EXPECT_EQ(older.CHAN.srcRetr_, (AlarmRelaySource{7, 0}));
    // The last three bytes equal those of the first text, but the older format takes neither a
    // level nor a modem registration from them.
    EXPECT_FALSE(older.CHAN.levelForRD);
    EXPECT_FALSE(older.MODEM_REG);
}

TEST(MessageDescription, DescribesWhatTheDeviceSent)
{
    // After form byte 00 the top two bits select the kind of value. For ffff the next three bits
    // give sensor 7 + 1 = 8, and the low eleven bits are a signed count of half degrees, -1 or
    // -0.5 °C. For 412a the set bits 1, 3, 5 and 8 are outputs 2, 4, 6 and 9.
    const std::pair<const char*, const char*> cases[] = {
        {"000001 01 7500", "Сброс ЦПУ нет данных о версии ПО"},
        {"000001 0a 0102", "Сброс ЦПУ прибор Кирел-2 v.1.2"},
        {"000001 09 0142", "Сброс ЦПУ прибор неизвестный v.1.2"},
        {"000001 0b 01c2", "Сброс ЦПУ прибор неизвестный тип v.1.2"},
        {"000001 c1 9100", "CID 3 401"},
        {"000001 c1 9180", "CID 1 401"},
        {"000001 00 8043", "14-битный параметр, тип 2"},
        {"000001 00 c02b", "Температура 21.5 °C, датчик 1"},
        {"000001 00 ffff", "Температура -0.5 °C, датчик 8"},
        {"000001 00 c401", "Температура -511.5 °C, датчик 1"},
        {"000001 00 412a", "Состояние выходов -2-4- 6--9- ----"},
        {"000001 00 7fff", "Состояние выходов 12345 67890 1234"},
        {"000001 01 9741", "Параметр 11/14 бит"},
        {"000001 01 bc72", "Наруш. темперной линии: ДК-18"},
    };
    for (const auto& [hex, text] : cases)
        EXPECT_EQ(DescribeMessage(Decode(hex)), QString(text));
}

TEST(MessageDescription, NamesChannelsAndDeviceIds)
{
    EXPECT_EQ(ChannelSignalText({.CanPER = 2, .SigLvlGSM = 7}), "GSM2,L7");
    EXPECT_EQ(ChannelSignalText({.CanPER = 15}), "WiF,L0");
    EXPECT_EQ(ChannelSignalText({.CanPER = 126}), "PKP126");
    EXPECT_EQ(ChannelSignalText({.CanPER = 200}), "???");
    EXPECT_EQ(ChannelSignalText({.srcRetr_ = {{5, 2}}, .srcOrpu_ = {{3, 0}}}), "Eth / П3 / Р5,N2");

    const QByteArray field = QByteArray::fromHex("123456789012345f");
    EXPECT_EQ(DeviceIdText(DeviceIdFromBytes(field, 1), kChannelKnown + 1), "123456789012345");
    // The same field read as a hardware address uses its last six bytes, where the reading above
    // takes fifteen decimal digits.
    EXPECT_EQ(DeviceIdText(DeviceIdFromBytes(field, 0), kChannelKnown), "56:78:90:12:34:5f");
    EXPECT_EQ(DeviceIdText(12, kChannelKnown + 3), "000000000000012");
    EXPECT_EQ(DeviceIdText(12), "00:00:00:00:00:0c");
    // Without a known channel the value itself decides: this one exceeds 48 bits and cannot be a
    // six-byte address, while 12 is shown as one.
    EXPECT_EQ(DeviceIdText(356938035643809), "356938035643809");
    EXPECT_EQ(DeviceIdText(0), "");
}

} // namespace
