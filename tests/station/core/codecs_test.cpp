#include "station/core/codec/bit_vector.h"
#include "station/core/codec/md5.h"
#include "station/core/codec/sms_pdu.h"
#include "station/core/codec/vector_crc_print.h"

#include <QCryptographicHash>

#include <gtest/gtest.h>

namespace {

TEST(BitVector, FieldsCrossBytesLowBitFirst)
{
    s_bit_vector bits;
    bits.AppendBits(0xF5, 3);
    bits.AppendBits(0xFF, 8);
    EXPECT_EQ(bits.Bytes(), "\xFD\x07");
    EXPECT_FALSE(bits.GetBits(4, 8));
    bits.AppendBits(0x89ABCDEF, 32);
    EXPECT_EQ(bits.GetBits(0, 3), 5U);
    EXPECT_EQ(bits.GetBits(11, 32), 0x89ABCDEF);
}

TEST(Md5, AgreesWithAnotherImplementationAtEveryPaddingLength)
{
    for (QByteArray data; data.size() < 200; data += static_cast<char>(data.size() * 7)) {
        MD5 md5;
        md5.update(data.left(7));
        md5.update(data.mid(7));
        EXPECT_TRUE(md5.hex_digest().isEmpty());
        md5.finalize();
        md5.update("late");
        md5.finalize();
        EXPECT_EQ(md5.raw_digest(), QCryptographicHash::hash(data, QCryptographicHash::Md5)) << data.size();
    }
    MD5 reused = MD5::Of("earlier");
    reused.init();
    reused.update("abc");
    reused.finalize();
    EXPECT_EQ(reused.hex_digest(), MD5::Of("abc").hex_digest());
    EXPECT_EQ(MD5::Of("abc").hex_digest(), "900150983cd24fb0d6963f7d28e17f72");
}

TEST(SmsPdu, CarriesRealCodeUnitsAndASwappedNumber)
{
    const SmsPdu pdu = SmsPdusBuildUcs2("8 (912) 555-01-23", "Ёж №1").at(0);
    EXPECT_EQ(pdu.hex, "0001000B919721550521F300080A04010436002021160031");
    EXPECT_EQ(pdu.length, 23);
    EXPECT_TRUE(SmsPdusBuildUcs2("нет", "a").empty());
    EXPECT_TRUE(SmsPdusBuildUcs2("900", "").empty());
}

TEST(SmsPdu, ALongTextGoesOutWholeInPartsThatBelongTogether)
{
    const auto single = SmsPdusBuildUcs2("900", QString(70, 'a'));
    ASSERT_EQ(single.size(), 1u);
    EXPECT_TRUE(single[0].hex.startsWith("000100038109F000088C0061"));

    const QString text = QString(68, 'a') + "Пожар";
    const auto parts = SmsPdusBuildUcs2("900", text);
    ASSERT_EQ(parts.size(), 2u);
    const QByteArray mark = parts[0].hex.mid(26, 2);
    EXPECT_EQ(parts[0].hex, "004100038109F000088C050003" + mark + "0201" + SmsTextToUcs2Hex(text.left(67)));
    EXPECT_EQ(parts[1].hex, "004100038109F0000812050003" + mark + "0202" + SmsTextToUcs2Hex("aПожар"));
    EXPECT_EQ(parts[1].length, 27);
}

TEST(SmsPdu, DecodingGoesOnPastForeignCharacters)
{
    EXPECT_EQ(Ucs2HexToCyrText("0410044f21161234004100"), "Ая№?A");
    EXPECT_EQ(Ucs2HexToCyrText("0041\r\nOK0042"), "A");
}

TEST(VectorCrcPrint, CutsAtTruncatedQuarters)
{
    EXPECT_EQ(s_VectorCrcPrint::Compute("abc"),
              (s_VectorCrcPrint{0, Crc16Ccitt("abc"), Crc16Ccitt("a"), Crc16Ccitt("ab"), Crc16Ccitt("bc")}));
    EXPECT_EQ(s_VectorCrcPrint::Compute({}), s_VectorCrcPrint{});
}

} // namespace
