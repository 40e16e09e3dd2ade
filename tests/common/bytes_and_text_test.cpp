#include "common/bytes/byte_io.h"
#include "common/text/cp1251.h"

#include <QStringDecoder>

#include <gtest/gtest.h>

TEST(Cp1251, AgreesWithQtAndLosesNoByte)
{
    for (int value = 0; value < 256; ++value) {
        const QByteArray byte(1, static_cast<char>(value));
        EXPECT_EQ(ToCp1251(FromCp1251(byte)), byte);
        if (value != 0x98) {
            QStringDecoder decoder("Windows-1251");
            EXPECT_EQ(FromCp1251(byte), QString(decoder(byte)));
        }
    }
    EXPECT_EQ(ToCp1251("№é"), "\xB9?");
    EXPECT_EQ(FromCp1251(ToCp1251("и\u0306 Е\u0308 д.\u202F12\u20113\u200B1 этаж")), "й Ё д. 12-3 1 этаж");
}

TEST(ByteIo, KeepsByteOrders)
{
    const QByteArray bytes =
        ByteWriter().U16(0x0102).U16Be(0x0102).U32(0xFFFFFFFE).F32(1).Field("abc", 2).PadTo(16, 0xFF).Data();
    EXPECT_EQ(bytes.toHex(), "02010102feffffff0000803f6162ffff");

    ByteReader reader(bytes, 2);
    EXPECT_EQ(reader.U16Be(), 0x0102);
    EXPECT_EQ(reader.U32(), 0xFFFFFFFE);
    EXPECT_EQ(reader.F32(), 1);
    EXPECT_EQ(reader.Rest(), "ab\xFF\xFF");
    EXPECT_TRUE(reader.Ok());
}

TEST(ByteIo, AReadOutsideTheBytesFailsForGood)
{
    for (const qint64 count : {qint64{-1}, qint64{4}, qint64{1} << 32}) {
        ByteReader reader("abc");
        EXPECT_TRUE(reader.Bytes(count).isEmpty());
        reader.Seek(0);
        EXPECT_EQ(reader.U8(), 0);
        EXPECT_FALSE(reader.Ok());
    }
}
