/*
 * Checks the LZ codec in both directions: arbitrary packed bytes must be refused or stay within
 * the length limit, and arbitrary data must survive a round trip.
 */
#include "station/core/codec/lz.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "tests/fuzz/fuzz_target.h"

namespace {

using ARCH::LZ;

enum class Way { Unpack, RoundTrip, Count };

constexpr std::array kModes = {LZ::Mode::Raw, LZ::Mode::Packed, LZ::Mode::Alphabet};
constexpr int kMaxLength = 1 << 20;

} // namespace

QByteArrayList Seeds()
{
    QByteArrayList seeds;
    for (const QByteArray& data : {QByteArray(), QByteArray("abracadabra, abracadabra"), QByteArray(3000, 0)}) {
        seeds << Seed(Way::RoundTrip, data);
        for (const LZ::Mode mode : kModes)
            seeds << Seed(Way::Unpack, LZ::Compress(data, mode).mid(2));
    }
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Unpack) {
        // The checksum is computed afresh, so changed bytes reach the unpacker. The seeds leave
        // out their first two bytes for this reason.
        const auto data = LZ::DecompressVector(ByteWriter().U16(Crc16Ccitt(bytes)).Bytes(bytes).Data(), kMaxLength);
        Require(!data || data->size() <= kMaxLength);
        return;
    }
    // The length picks the mode: 25 bytes give 25 % 3 = 1, Packed.
    const LZ::Mode mode = kModes[bytes.size() % kModes.size()];
    Require(LZ::DecompressVector(LZ::Compress(bytes, mode), bytes.size()) == bytes);
}
