/*
 * Feeds the companion protocol's reader with streams cut into several reads. Raw and sealed
 * streams only have to be read to the end, while frames built by the program itself must come back
 * complete and in order.
 */
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/network/companion/low_protocol.h"
#include "tests/fuzz/fuzz_target.h"

namespace {

enum class Way { Stream, Sealed, Frames, Count };

using Frames = std::vector<s_lowProtocol_frame>;

constexpr int kHeaderSize = 11;

Frames Read(const QByteArrayList& reads)
{
    // One reader takes all the reads, since a frame may begin in one and end in another.
    s_lowProtocol reader;
    Frames frames;
    for (const QByteArray& read : reads)
        std::ranges::copy(reader.ReceiveAndProcess(read), std::back_inserter(frames));
    return frames;
}

/// Puts the right CRC into the first frame, whatever lengths its header claims.
QByteArray Sealed(const QByteArray& bytes)
{
    constexpr int kCrcOffset = 9;
    // The CRC is computed with its own two bytes set to zero. If the header claims 200 bytes and
    // only 11 are there, left() covers those 11.
    QByteArray stream = bytes.leftJustified(kHeaderSize, 0).replace(kCrcOffset, 2, QByteArray(2, 0));
    const int fixedLength = quint8(stream.at(3));
    return stream.replace(kCrcOffset, 2, ByteWriter().U16(Crc16Ccitt(stream.left(fixedLength))).Data());
}

/// Good frames all arrive, whatever they hold. Each is given as its code, its length and its payload.
void SendFrames(const QByteArray& bytes)
{
    Frames frames;
    QByteArray stream;
    for (ByteReader reader(bytes); !reader.AtEnd();) {
        // The remainder is at most 244, so with the 11 bytes of the header a frame has no more
        // than 255.
        frames.push_back({CompanionCode{reader.U16()}, reader.Bytes(reader.U8() % (0x100 - kHeaderSize))});
        stream += frames.back().ToBytes(1);
    }
    Require(Read(CutIntoReads(stream)) == frames);
}

} // namespace

QByteArrayList Seeds()
{
    const QByteArray stream =
        s_lowProtocol_frame::Options(3).ToBytes(1) + s_lowProtocol_frame::AskCoordinates({12, 3}).ToBytes(1);
    return {Seed(Way::Stream, stream), Seed(Way::Sealed, stream), Seed(Way::Frames, stream)};
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Frames)
        SendFrames(bytes);
    else
        Read(CutIntoReads(way == Way::Sealed ? Sealed(bytes) : bytes));
}
