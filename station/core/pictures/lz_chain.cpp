#include "station/core/pictures/lz_chain.h"

#include "common/bytes/byte_io.h"

#include <algorithm>

namespace {

constexpr int kHeaderSize = 32;
constexpr quint32 kSignature = 0x01107A6C; // "lz", 0x10, 0x01
constexpr quint8 kMethod = 3;
constexpr int kTrailerSize = 6;
constexpr int kNodeSize = 3;
constexpr quint16 kForbiddenNodeCount = 0xFFFF;

struct Header {
    quint32 unpackedLength = 0;
    quint16 check = 0;
};

std::optional<Header> ReadHeader(const QByteArray& bytes)
{
    ByteReader reader(bytes);
    const bool framed = reader.U32() == kSignature && reader.U32() == quint32(bytes.size());
    const quint32 unpackedLength = reader.U32();
    if (bytes.size() <= kHeaderSize || !framed || reader.U8() != kMethod)
        return std::nullopt;
    return Header{unpackedLength, reader.U16()};
}

/// A byte and the node that comes after it; a chain ends at a node that names itself.
struct Node {
    quint8 value = 0;
    quint16 link = 0;
};

struct Block {
    int begin = 0; ///< Its offset in the container.
    std::vector<Node> nodes;
    quint16 lastChain = 0;
    quint16 firstStart = 0;
};

std::optional<Block> ReadBlockEndingAt(const QByteArray& bytes, int end)
{
    ByteReader reader(bytes, end - kTrailerSize);
    const quint16 lastNode = reader.U16();
    Block block;
    block.lastChain = reader.U16();
    block.firstStart = reader.U16();
    block.begin = end - kTrailerSize - (lastNode + 1) * kNodeSize;
    if (lastNode == kForbiddenNodeCount || block.begin < kHeaderSize)
        return std::nullopt;

    reader.Seek(block.begin);
    block.nodes.resize(lastNode + 1);
    for (Node& node : block.nodes)
        node = {reader.U8(), reader.U16()};
    return block;
}

/// False for a chain that leaves its block, runs in a circle or does not fit into `room`.
bool AppendChain(const Block& block, quint16 index, qint64 room, QByteArray& output)
{
    for (std::size_t steps = 0; steps < block.nodes.size(); ++steps) {
        if (index >= block.nodes.size() || output.size() >= room)
            return false;
        const Node& node = block.nodes[index];
        output.append(char(node.value));
        if (node.link == index)
            return true;
        index = node.link;
    }
    return false;
}

} // namespace

bool s_LzChainUnpacker::HasHeader(const QByteArray& bytes)
{
    return ReadHeader(bytes).has_value();
}

std::optional<QByteArray> s_LzChainUnpacker::Unpack(const QByteArray& bytes, qint64 maxLength)
{
    const auto header = ReadHeader(bytes);
    if (!header || header->unpackedLength > maxLength)
        return std::nullopt;
    const qint64 length = header->unpackedLength;

    // The content comes out last byte first. The buffer grows with it, whatever the header claims.
    QByteArray output;
    for (int end = bytes.size(); end > kHeaderSize;) {
        const auto block = ReadBlockEndingAt(bytes, end);
        if (!block)
            return std::nullopt;
        for (int chain = block->lastChain; chain >= 0 && output.size() < length; --chain) {
            if (!AppendChain(*block, chain == block->lastChain ? block->firstStart : quint16(chain), length, output))
                return std::nullopt;
        }
        end = block->begin;
    }

    quint16 check = header->check;
    for (const char byte : std::as_const(output))
        check = quint16((check ^ quint8(byte) << 8) - quint8(byte));
    if (output.size() != length || check != 0)
        return std::nullopt;
    std::reverse(output.begin(), output.end());
    return output;
}
