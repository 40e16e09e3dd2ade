#include "station/core/codec/lz.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/core/codec/bit_vector.h"

#include <array>

namespace ARCH {
namespace {

constexpr int kCrcSize = 2;
constexpr int kHeaderSize = 22;
constexpr int kByteValues = 256;
constexpr int kByteBits = 8;
constexpr int kMaxCodeBits = 32;

int WholeByteWidth(int bits)
{
    return bits <= 8 ? 8 : bits <= 16 ? 16 : 32;
}

int BitField(quint32 word, int lowestBit, int width)
{
    return static_cast<int>(word >> lowestBit & ((1U << width) - 1));
}

} // namespace

struct LZ::Header : s_lz_pack_header {
    int StoredAlphabetSize() const { return alphabetLength % kByteValues; }
    bool IndexesAlphabet() const { return mode == Mode::Alphabet && StoredAlphabetSize() > 0; }
    quint64 EntryAreaBits() const { return quint64{entryCount} * static_cast<quint64>(byteBits + codeBits); }

    void Write(ByteWriter& writer) const
    {
        writer.U32(static_cast<quint32>(mode) << 8);
        writer.U32(static_cast<quint32>(distinctBytes | alphabetLength << 9 | byteBits << 18 | codeBits << 22));
        writer.U32(entryCount).U32(finalCode).U32(length).U16(dataCrc);
    }

    static std::optional<Header> Read(ByteReader& reader)
    {
        const quint32 flags = reader.U32();
        const quint32 descriptor = reader.U32();
        Header header{{.mode = static_cast<Mode>(BitField(flags, 8, 2)),
                       .distinctBytes = BitField(descriptor, 0, 9),
                       .alphabetLength = BitField(descriptor, 9, 9),
                       .byteBits = BitField(descriptor, 18, 4),
                       .codeBits = BitField(descriptor, 22, 6),
                       .entryCount = reader.U32(),
                       .finalCode = reader.U32(),
                       .length = reader.U32(),
                       .dataCrc = reader.U16()}};
        if (!reader.Ok() || BitField(flags, 0, 8) != 0 || !header.IsSound())
            return std::nullopt;
        // Raw entries are whole bytes whatever widths the descriptor names.
        if (header.mode == Mode::Raw) {
            header.byteBits = kByteBits;
            header.codeBits = WholeByteWidth(header.codeBits);
        }
        return header;
    }

    bool IsSound() const
    {
        // Every phrase but the empty one gives at least one byte.
        const bool countsFit = entryCount >= 1 && entryCount - 1 <= length && finalCode < entryCount;
        const bool widthsFit = byteBits <= kByteBits && codeBits <= kMaxCodeBits && (codeBits > 0 || entryCount == 1);
        return mode <= Mode::Alphabet && alphabetLength <= kByteValues && countsFit && widthsFit;
    }
};

QByteArray LZ::Compress(const QByteArray& data, Mode mode)
{
    LZ coder;
    coder.PutVector(data);
    return coder.Flush(mode);
}

void LZ::PutByte(quint8 byte)
{
    m_seenBytes.set(byte);
    m_dataCrc = Crc16Update(m_dataCrc, &byte, 1);
    ++m_length;
    const auto nextCode = static_cast<quint32>(m_entries.size());
    const auto [child, isNew] = m_children.try_emplace(quint64{m_openPhrase} << kByteBits | byte, nextCode);
    if (isNew)
        m_entries.push_back({byte, m_openPhrase});
    m_openPhrase = isNew ? 0 : child->second;
}

void LZ::PutVector(const QByteArray& bytes)
{
    for (const char byte : bytes)
        PutByte(static_cast<quint8>(byte));
}

LZ::Header LZ::MakeHeader(Mode mode) const
{
    Header header{{.mode = mode,
                   .distinctBytes = static_cast<int>(m_seenBytes.count()),
                   .entryCount = static_cast<quint32>(m_entries.size()),
                   .finalCode = m_openPhrase,
                   .length = m_length,
                   .dataCrc = m_dataCrc}};
    const quint32 highestCode = header.entryCount - 1;
    if (mode == Mode::Raw)
        header.codeBits = WholeByteWidth(BitsNeeded(highestCode));
    else
        header.codeBits = highestCode == 0 ? kMaxCodeBits : BitsNeeded(highestCode);
    if (mode == Mode::Alphabet) {
        header.alphabetLength = header.distinctBytes;
        header.byteBits = m_seenBytes.none() ? 0 : BitsNeeded(m_seenBytes.count() - 1);
    }
    return header;
}

LZ::s_lz_pack_header LZ::PackHeader(Mode mode) const
{
    return MakeHeader(mode);
}

qint64 LZ::PackedSize(Mode mode) const
{
    const Header header = MakeHeader(mode);
    const auto entryArea = static_cast<qint64>(RoundUpTo8(header.EntryAreaBits()) / 8);
    return kCrcSize + kHeaderSize + header.StoredAlphabetSize() + entryArea;
}

QByteArray LZ::Flush(Mode mode) const
{
    const Header header = MakeHeader(mode);
    ByteWriter body;
    header.Write(body);

    std::array<quint8, kByteValues> alphabetIndex{};
    quint8 nextIndex = 0;
    for (size_t byte = 0; byte < kByteValues && header.IndexesAlphabet(); ++byte) {
        if (m_seenBytes[byte]) {
            alphabetIndex[byte] = nextIndex++;
            body.U8(static_cast<quint8>(byte));
        }
    }

    s_bit_vector bits;
    for (const Entry& entry : m_entries) {
        bits.AppendNumber(header.IndexesAlphabet() ? alphabetIndex[entry.byte] : entry.byte, header.byteBits);
        bits.AppendNumber(entry.parent, header.codeBits);
    }
    body.Bytes(bits.Bytes());
    return ByteWriter().U16(Crc16Ccitt(body.Data())).Bytes(body.Data()).Data();
}

std::optional<QByteArray> LZ::DecompressVector(const QByteArray& packed, int maxLength)
{
    ByteReader reader(packed);
    if (reader.U16() != Crc16Ccitt(packed.mid(kCrcSize)))
        return std::nullopt;
    const auto header = Header::Read(reader);
    if (!header || qint64{header->length} > maxLength)
        return std::nullopt;
    const auto entries = ReadEntries(*header, reader.Rest());
    auto data = entries ? Expand(*header, *entries) : std::nullopt;
    return data && Crc16Ccitt(*data) == header->dataCrc ? data : std::nullopt;
}

std::optional<std::vector<LZ::Entry>> LZ::ReadEntries(const Header& header, const QByteArray& body)
{
    const QByteArray alphabet = body.left(header.StoredAlphabetSize());
    const s_bit_vector bits(body.mid(alphabet.size()));
    if (alphabet.size() != header.StoredAlphabetSize() || header.EntryAreaBits() > bits.GetBitCount())
        return std::nullopt;

    std::vector<Entry> entries(header.entryCount);
    auto position = static_cast<quint64>(header.byteBits) + static_cast<quint64>(header.codeBits);
    const auto take = [&](int width) {
        return bits.GetNumber(std::exchange(position, position + static_cast<quint64>(width)), width).value_or(0);
    };
    for (quint32 code = 1; code < header.entryCount; ++code) {
        const auto field = static_cast<int>(take(header.byteBits));
        const quint32 parent = take(header.codeBits);
        if (parent >= code || (header.IndexesAlphabet() && field >= alphabet.size()))
            return std::nullopt;
        entries[code] = {static_cast<quint8>(header.IndexesAlphabet() ? alphabet[field] : field), parent};
    }
    return entries;
}

std::optional<QByteArray> LZ::Expand(const Header& header, const std::vector<Entry>& entries)
{
    // The announced length is believed only when the phrases add up to it: leading zeros would not change the CRC.
    std::vector<quint32> lengths(entries.size());
    quint64 total = 0;
    for (size_t code = 1; code < entries.size(); ++code) {
        lengths[code] = lengths[entries[code].parent] + 1;
        total += lengths[code];
    }
    if (total + lengths[header.finalCode] != header.length)
        return std::nullopt;

    QByteArray data(static_cast<int>(header.length), 0);
    char* end = data.end();
    const auto prependPhrase = [&](quint32 code) {
        for (; code != 0; code = entries[code].parent)
            *--end = static_cast<char>(entries[code].byte);
    };
    prependPhrase(header.finalCode);
    for (quint32 code = header.entryCount - 1; code > 0; --code)
        prependPhrase(code);
    return data;
}

} // namespace ARCH
