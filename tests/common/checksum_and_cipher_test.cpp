#include "common/bytes/aes.h"
#include "common/bytes/base64.h"
#include "common/bytes/crc16.h"
#include "common/bytes/crc16_spans.h"
#include "common/bytes/rijndael.h"
#include "common/command_frame.h"
#include "common/default_keys.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// FIPS-197, appendix C.1.
const QByteArray kKey = QByteArray::fromHex("000102030405060708090a0b0c0d0e0f");
const QByteArray kPlain = QByteArray::fromHex("00112233445566778899aabbccddeeff");
const QByteArray kCipher = QByteArray::fromHex("69c4e0d86a7b0430d8cdb78070b4c55a");

QByteArray KeyStartingWith(int byte)
{
    return char(byte) + kKey.mid(1);
}

} // namespace

TEST(Crc16Spans, AgreeWithThePlainCrcWhileTheBufferGrowsAndIsConsumed)
{
    std::mt19937 random(1);
    std::string buffer;
    Crc16Spans crcs;
    for (int round = 0; round < 300; ++round) {
        const std::size_t scale = round % 50 == 0 ? 100000 : 60;
        std::generate_n(std::back_inserter(buffer), 1 + random() % scale, [&] { return char(random()); });
        for (int span = 0; span < 5; ++span) {
            const std::size_t start = random() % buffer.size();
            const std::size_t size = random() % (buffer.size() - start + 1);
            ASSERT_EQ(crcs.Of(buffer, start, size), Crc16Update(0, &buffer[start], size)) << round;
        }
        const std::size_t dropped = random() % (buffer.size() + 1);
        buffer.erase(0, dropped);
        crcs.Drop(dropped);
    }
}

TEST(Crc16, MatchesTheCheckValueInEveryForm)
{
    constexpr std::uint32_t kDigits6789 = 0x39383736;
    EXPECT_EQ(Crc16Ccitt("123456789"), 0x31C3);
    EXPECT_EQ(Crc16Update(Crc16Ccitt("1234"), "56789"), 0x31C3);
    EXPECT_EQ(Crc16SwappedWithExtra("12345", kDigits6789), 0xC331);
    EXPECT_EQ(WithCrc16("123456789"), "123456789\x31\xC3");
    EXPECT_TRUE(EndsWithCrc16("123456789\x31\xC3"));
    EXPECT_FALSE(EndsWithCrc16("123456789\xC3\x31"));
    EXPECT_TRUE(EndsWithCrc16("12345\x31\xC3", kDigits6789));
    EXPECT_FALSE(EndsWithCrc16("12345\x31\xC3", 0));
    EXPECT_FALSE(EndsWithCrc16("1"));
}

TEST(Crc16, TakesOtherPolynomials)
{
    EXPECT_EQ(Crc16UpdateAnyPoly(0, "123456789", 0x1021), 0x31C3);
    EXPECT_EQ(Crc16UpdateAnyPoly(Crc16UpdateAnyPoly(0, "1234", 0x8005), "56789", 0x8005), 0xFEE8);
}

// The cipher texts were made with libmcrypt; the first three are also those of FIPS-197, appendix C.
TEST(Rijndael, AgreesWithAnotherImplementationAtEverySize)
{
    const std::tuple<int, int, const char*> cases[] = {
        {16, 16, "69c4e0d86a7b0430d8cdb78070b4c55a"},
        {24, 16, "dda97ca4864cdfe06eaf70a0ec0d7191"},
        {32, 16, "8ea2b7ca516745bfeafc49904b496089"},
        {16, 24, "e64018d211d8349b350f38893d7d23899fece7a9aca7c6ba"},
        {24, 24, "78be2d48f76d71da6966f3a175fb71ad66b70b2076c3cf1d"},
        {32, 24, "65d851df8d04b5cbb510935fdd1eb17b33efb8cb255ee712"},
        {16, 32, "98c6f98ba9631b91c34f431e0887c561b6ac44c985cecd38dbc4cb30b9170d2f"},
        {24, 32, "3c386395e910345a59a7dd165dcbda604bf072f0a03a6b0055a79b734e668868"},
        {32, 32, "288fa9d23d00d9dc0a39b33fa92867c6488b5e0f18a6f74c072078ec815462e6"},
    };
    const auto counting = [](int size, int step) {
        QByteArray bytes;
        for (int at = 0; at < size; ++at)
            bytes += char(at * step);
        return bytes;
    };
    CRijndael cipher;
    for (const auto& [keySize, blockSize, expected] : cases) {
        ASSERT_TRUE(cipher.InitKeySchedule(counting(keySize, 1), blockSize));
        EXPECT_EQ(cipher.EncryptOneBlock(counting(blockSize, 0x11)), QByteArray::fromHex(expected));
        EXPECT_EQ(cipher.DecryptOneBlock(QByteArray::fromHex(expected)), counting(blockSize, 0x11));
    }
}

TEST(Rijndael, RefusesOtherSizesAndKeepsItsKey)
{
    CRijndael cipher;
    EXPECT_FALSE(cipher.InitKeySchedule(kKey, 20));
    EXPECT_FALSE(cipher.EncryptOneBlock(kPlain));
    ASSERT_TRUE(cipher.InitKeySchedule(kKey, 16));
    EXPECT_FALSE(cipher.InitKeySchedule(kKey + 'x', 16));
    EXPECT_FALSE(cipher.DecryptOneBlock(kCipher + kCipher));
    EXPECT_EQ(cipher.EncryptOneBlock(kPlain), kCipher);
}

TEST(Aes, WithoutStepEveryBlockUsesTheFirstKeyByteMinusOne)
{
    QByteArray data = kPlain + kPlain;
    EXPECT_EQ(AesEncryptVector(data, KeyStartingWith(1), AesKeyStep::None), 0);
    EXPECT_EQ(data, kCipher + kCipher);
}

TEST(Aes, WithStepTheFirstKeyByteCountsTheBlocksAndWraps)
{
    QByteArray data = kPlain.repeated(3);
    AesEncryptVector(data, KeyStartingWith(0xFE), AesKeyStep::PerBlock);
    EXPECT_EQ(data.indexOf(kCipher), 2 * kAesBlockSize);
}

TEST(Aes, PadsWithZerosAndRemovesOnlyAPossiblePad)
{
    for (const AesKeyStep step : {AesKeyStep::None, AesKeyStep::PerBlock}) {
        QByteArray data = kPlain + "tail";
        EXPECT_EQ(AesEncryptVector(data, kKey, step), 12);
        QByteArray whole = data;
        EXPECT_TRUE(AesDecryptVector(data, kKey, step, 12));
        EXPECT_EQ(data, kPlain + "tail");
        EXPECT_TRUE(AesDecryptVector(whole, kKey, step, 40));
        EXPECT_EQ(whole, data + QByteArray(12, '\0'));
    }
}

TEST(Aes, LeavesTheDataAloneWhenALengthIsWrong)
{
    QByteArray data = kPlain + "tail";
    EXPECT_EQ(AesEncryptVector(data, kKey + 'x', AesKeyStep::None), 0);
    EXPECT_FALSE(AesDecryptVector(data, kKey, AesKeyStep::None));
    EXPECT_EQ(data, kPlain + "tail");
}

TEST(Base64, OneDecoderSkipsStrayCharactersAndTheOtherStops)
{
    EXPECT_EQ(Base64EncodeStd("\xFB\xFF"), "+/8=");
    EXPECT_EQ(Base64VectorConvert("Zm9v\r\nYm=Fy"), "foobar");
    EXPECT_EQ(Base64VectorConvert("-_8"), "");
    EXPECT_EQ(Base64DecodeText("Zm9v\r\nYmFy"), "foo");
    EXPECT_EQ(Base64DecodeText("Zm8="), "fo");
}

TEST(Base64, FlagsChooseTheAlphabetAndThePadding)
{
    EXPECT_EQ(Base64EncodeStd("\xFB\xFF", {.urlSafe = true}), "-_8=");
    EXPECT_EQ(Base64EncodeStd("\xFB\xFF", {.unpadded = true}), "+/8");
    EXPECT_EQ(Base64VectorConvert("-_+/8", {.urlSafe = true}), "\xFB\xFF");
}

// The expected frames were put together with the openssl command and Python's crc_hqx.
TEST(CommandFrame, HasItsExactBytesForBothPads)
{
    CommandFrameFields fields{.command = QByteArray::fromHex("01020304050607"),
                              .district = 0x0102,
                              .objectNumber = 0x0304,
                              .group = 0x05060708,
                              .counter = 0x090A,
                              .adminCode = 0x01020304,
                              .pad = kStationCommandPad};
    EXPECT_EQ(MakeCommandFrame26(fields, kDefaultDeviceKey).value().toHex(),
              "26101c0002010403080706050a0944f1c7c3fd66d3b4c7bfcad2d3e1943cb12f4cfd");
    fields.pad = kReceiverCommandPad;
    EXPECT_EQ(MakeCommandFrame26(fields, kDefaultDeviceKey).value().toHex(),
              "26101c0002010403080706050a097287a52468cf21f8842a9442dd0a5f6aebc15e0b");

    EXPECT_FALSE(MakeCommandFrame26(fields, {}));
    fields.command.chop(1);
    EXPECT_FALSE(MakeCommandFrame26(fields, kDefaultDeviceKey));
}
