#pragma once

#include <QByteArray>

#include <bitset>
#include <optional>
#include <unordered_map>
#include <vector>

namespace ARCH {

/// The LZ78 coder of the workstation network. The input is cut into phrases, each an earlier phrase plus one byte,
/// and the packed form is the list of those phrases.
class LZ {
public:
    enum class Mode {
        Raw = 0,      ///< Entries of 2, 3 or 5 whole bytes.
        Packed = 1,   ///< Codes take only the bits they need.
        Alphabet = 2, ///< So do the bytes, as indexes into the list of byte values that occur.
    };

    /// What follows the packet's own CRC. After it come the alphabet, if any, and the entries.
    struct s_lz_pack_header {
        Mode mode = Mode::Raw;
        int distinctBytes = 0;
        int alphabetLength = 256; ///< 0 and 256 mean that no alphabet is stored.
        int byteBits = 8;
        int codeBits = 0;
        quint32 entryCount = 0; ///< With entry 0.
        quint32 finalCode = 0;  ///< The phrase that was open when the input ended.
        quint32 length = 0;
        quint16 dataCrc = 0;
    };

    static QByteArray Compress(const QByteArray& data, Mode mode);
    /// Nothing when the buffer is damaged or would unpack to more than `maxLength` bytes.
    static std::optional<QByteArray> DecompressVector(const QByteArray& packed, int maxLength);

    void PutByte(quint8 byte);
    void PutVector(const QByteArray& bytes);
    /// The packed form of everything fed so far.
    QByteArray Flush(Mode mode) const;
    /// The size that `Flush` would give, without building the buffer.
    qint64 PackedSize(Mode mode) const;
    /// The header that `Flush` writes.
    s_lz_pack_header PackHeader(Mode mode) const;
    void Reset() { *this = {}; }

private:
    struct Entry {
        quint8 byte = 0;
        quint32 parent = 0;
    };
    struct Header;

    Header MakeHeader(Mode mode) const;
    static std::optional<std::vector<Entry>> ReadEntries(const Header& header, const QByteArray& body);
    static std::optional<QByteArray> Expand(const Header& header, const std::vector<Entry>& entries);

    std::vector<Entry> m_entries{Entry{}};           ///< By code; code 0 is the empty phrase.
    std::unordered_map<quint64, quint32> m_children; ///< Parent code and byte to code.
    quint32 m_openPhrase = 0;
    quint32 m_length = 0;
    quint16 m_dataCrc = 0;
    std::bitset<256> m_seenBytes;
};

} // namespace ARCH
