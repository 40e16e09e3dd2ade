#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/codec/lz.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using ARCH::LZ;

constexpr LZ::Mode kModes[] = {LZ::Mode::Raw, LZ::Mode::Packed, LZ::Mode::Alphabet};
constexpr int kLimit = 8 << 20;

QByteArray RandomBytes(int size, unsigned values)
{
    std::mt19937 random(values);
    QByteArray bytes(size, 0);
    for (char& byte : bytes)
        byte = static_cast<char>(255 - random() % values);
    return bytes;
}

/// The buffer with bytes replaced and its outer CRC repaired.
QByteArray Forged(QByteArray packed, int offset, const QByteArray& bytes)
{
    const QByteArray body = packed.replace(offset, bytes.size(), bytes).mid(2);
    return ByteWriter().U16(Crc16Ccitt(body)).Bytes(body).Data();
}

TEST(Lz, GivesTheBytesThatPeersExpect)
{
    const char* expected[] = {"cb20 00000000 02002202 04000000 00000000 04000000 92ae 0000610062006201",
                              "a3ae 00010000 0200a200 04000000 00000000 04000000 92ae 0084218658",
                              "89c1 00020000 02048400 04000000 00000000 04000000 92ae 6162 4006"};
    const int emptySizes[] = {26, 29, 28};
    for (int mode = 0; mode < 3; ++mode) {
        EXPECT_EQ(LZ::Compress("abab", kModes[mode]), QByteArray::fromHex(expected[mode]));
        EXPECT_EQ(LZ::Compress({}, kModes[mode]).size(), emptySizes[mode]);
    }
}

TEST(Lz, AResetForgetsTheDictionaryAndTheOpenPhrase)
{
    LZ coder;
    coder.PutVector("xxxx");
    coder.Reset();
    coder.PutVector("abab");
    EXPECT_EQ(coder.Flush(LZ::Mode::Alphabet), LZ::Compress("abab", LZ::Mode::Alphabet));
    const auto header = coder.PackHeader(LZ::Mode::Alphabet);
    EXPECT_EQ(std::tuple(header.distinctBytes, header.byteBits, header.codeBits), std::tuple(2, 1, 2));
    EXPECT_EQ(std::tuple(header.entryCount, header.length, header.dataCrc), std::tuple(4, 4, 0xAE92));
}

TEST(Lz, RoundTripsAtEveryCodeWidth)
{
    for (const QByteArray& data : {QByteArray(), QByteArray("aba"), QByteArray(5000, 0), RandomBytes(3000, 5),
                                   RandomBytes(20000, 255), RandomBytes(2 << 20, 256)}) {
        LZ coder;
        coder.PutVector(data);
        for (const LZ::Mode mode : kModes) {
            const QByteArray packed = coder.Flush(mode);
            EXPECT_EQ(coder.PackedSize(mode), packed.size());
            EXPECT_TRUE(LZ::DecompressVector(packed, data.size()) == data) << data.size();
            EXPECT_FALSE(LZ::DecompressVector(packed, data.size() - 1));
        }
    }
}

TEST(Lz, RefusesForgedHeadersAndEntries)
{
    const QByteArray raw = LZ::Compress("abab", LZ::Mode::Raw);
    const auto descriptor = [](quint32 alphabet, quint32 byteBits, quint32 codeBits) {
        return ByteWriter().U32(alphabet << 9 | byteBits << 18 | codeBits << 22).Data();
    };
    const std::tuple<const char*, int, QByteArray> forgeries[] = {
        {"low flags", 2, "\x01"},
        {"mode 3", 3, "\x03"},
        {"long alphabet", 6, descriptor(300, 8, 8)},
        {"wide byte", 6, descriptor(256, 9, 8)},
        {"wide code", 6, descriptor(256, 8, 33)},
        {"no code bits", 6, descriptor(256, 0, 0)},
        {"narrow widths over short records", 6, descriptor(256, 1, 1) + "\x05"},
        {"final code", 14, "\x04"},
        {"zeros in front", 18, "\x09"},
        {"4 GiB", 18, "\xFF\xFF\xFF\xFF"},
        {"data CRC", 22, "\x01"},
        {"own parent", 31, "\x03"},
    };
    for (const auto& [what, offset, bytes] : forgeries)
        EXPECT_FALSE(LZ::DecompressVector(Forged(raw, offset, bytes), kLimit)) << what;
    EXPECT_EQ(LZ::DecompressVector(Forged(raw + "tail", 2, {}), kLimit), "abab");
}

TEST(Lz, DamageNeverYieldsOtherData)
{
    const QByteArray data = RandomBytes(200, 5);
    for (const LZ::Mode mode : kModes) {
        const QByteArray packed = LZ::Compress(data, mode);
        for (int at = 0; at < packed.size(); ++at) {
            EXPECT_FALSE(LZ::DecompressVector(Forged(packed.left(at), 0, {}), kLimit));
            for (int bit = 0; bit < 8; ++bit) {
                const QByteArray flipped(1, static_cast<char>(packed[at] ^ 1 << bit));
                EXPECT_FALSE(LZ::DecompressVector(QByteArray(packed).replace(at, 1, flipped), kLimit));
                EXPECT_EQ(LZ::DecompressVector(Forged(packed, at, flipped), kLimit).value_or(data), data);
            }
        }
    }
}

} // namespace
