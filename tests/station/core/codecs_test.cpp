#include "station/core/codec/bit_vector.h"
#include "station/core/codec/md5.h"
#include "station/core/codec/sms_pdu.h"
#include "station/core/codec/vector_crc_print.h"
#include "tests/support/reported_lines.h"

#include <gtest/gtest.h>

namespace {

TEST(BitVector, FieldsCrossBytesLowBitFirst)
{
    s_bit_vector bits;
    bits.AppendNumber(0xF5, 3);
    bits.AppendNumber(0xFF, 8);
    EXPECT_EQ(bits.Bytes(), "\xFD\x07");
    EXPECT_FALSE(bits.GetNumber(4, 8));
    bits.AppendNumber(0x89ABCDEF, 32);
    EXPECT_EQ(bits.GetNumber(0, 3), 5U);
    EXPECT_EQ(bits.GetNumber(11, 32), 0x89ABCDEF);
}

TEST(BitVector, AnyNumberOfBytesCrossesTheLastOnesFreeBits)
{
    const QByteArray text = "a text longer than a number";
    const auto textBits = static_cast<quint64>(text.size()) * 8;
    for (const quint8 used : {1, 5, 8}) {
        s_bit_vector bits("\xFF\xFF", used);
        EXPECT_EQ(bits.GetBitCount(), 8U + used);
        EXPECT_EQ(bits.GetFreeBitsInLastByte(), 8 - used);
        EXPECT_EQ(bits.GetRightMask(), (1 << used) - 1);
        EXPECT_EQ(bits.GetLeftMaskMirrored(), 0xFF >> used);

        EXPECT_FALSE(bits.AppendBits(text, textBits + 1));
        EXPECT_TRUE(bits.AppendBits(QByteArray(), 1));
        EXPECT_TRUE(bits.AppendBits(text, textBits));
        EXPECT_TRUE(bits.AppendBits("\x34\x12", 12));
        EXPECT_EQ(bits.GetBits(8U + used, textBits), text);
        EXPECT_EQ(bits.GetBits(8U + used + textBits, 12), "\x34\x02");
        EXPECT_FALSE(bits.GetBits(8U + used + textBits, 13));
    }
    const s_bit_vector empty("\xFF", 0);
    EXPECT_EQ(empty.GetBits(0, 0), "");
    EXPECT_EQ(empty.GetFreeBitsInLastByte() | empty.GetRightMask() | empty.GetLeftMaskMirrored(), 0);

    quint64 mask = 0;
    EXPECT_EQ(BitsNeeded(256, &mask), 9);
    EXPECT_EQ(mask, 0x1FFU);
    EXPECT_EQ(BitsNeeded(~quint64{0}, &mask), 64);
    EXPECT_EQ(mask, ~quint64{0});
}

TEST(Md5, DigestsWhatItWasFedUntilItIsFinalized)
{
    const ReportedLines reported;
    MD5 md5;
    md5.update("message");
    md5.update(" digest");
    EXPECT_TRUE(md5.raw_digest().isEmpty() && md5.hex_digest().isEmpty());
    md5.finalize();
    md5.update("late");
    md5.finalize();
    EXPECT_EQ(md5.hex_digest(), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(md5.raw_digest().toHex(), md5.hex_digest());
    EXPECT_EQ(reported.With(""), QStringList({"MD5::raw_digest:  Can't get digest if you haven't finalized the digest!",
                                              "MD5::hex_digest:  Can't get digest if you haven't finalized the digest!",
                                              "MD5::update:  Can't update a finalized digest!",
                                              "MD5::finalize:  Already finalized this digest!"}));
    md5.init();
    md5.finalize();
    EXPECT_EQ(md5.hex_digest(), "d41d8cd98f00b204e9800998ecf8427e");
}

TEST(SmsPdu, CarriesRealCodeUnitsAndASwappedNumber)
{
    const SmsPdu pdu = SmsPdusBuildUcs2("8 (912) 555-01-23", "Ёж №1").at(0);
    EXPECT_EQ(pdu.hex, "0001000B919721550521F300080A04010436002021160031");
    EXPECT_EQ(pdu.length, 23);
    EXPECT_EQ(SmsPdusBuildUcs2("9125550123", "Ёж №1").at(0).hex, pdu.hex) << "else it goes abroad";
    EXPECT_TRUE(SmsPdusBuildUcs2("ул. Мира, 112", "a").empty());
    EXPECT_TRUE(SmsPdusBuildUcs2("900", "").empty());
}

TEST(SmsPdu, TheBeginningOfALongTextNeverEndsInsideANumber)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Ставропольский край, г.Невинномысск, ул.Красногвардейская, д.146, кв.162", "д.146, кв."},
        {"Республика Башкортостан, г. Стерлитамак, ул. Коммунистическая, д.146-162", "д.146-"},
        {"Ставропольский край, г. Невинномысск, ул. Гагарина, д. 14, Квартира 162", "д. 14, Квартира "},
        {"ул. Ленина, 5, Склад", "ул. Ленина, 5, Склад"},
    };
    for (const auto& [text, end] : cases)
        EXPECT_TRUE(BeginningForOneSms(text).endsWith(end)) << qPrintable(BeginningForOneSms(text));
    EXPECT_EQ(BeginningForOneSms(QString(90, '1')).size(), 70);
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
