#pragma once

#include <QByteArray>

#include <cstdint>
#include <optional>
#include <vector>

/// The Rijndael cipher with keys and blocks of 16, 24 or 32 bytes; with blocks of 16 it is AES.
/// Packets and links use AES-128 only, and go through aes.h: OpenSSL is much faster, but has no wider blocks.
class CRijndael {
public:
    /// False, and the former key stays, for a key or a block of any other size.
    bool InitKeySchedule(const QByteArray& key, int blockSize);

    /// Nothing without a key, or for anything but one whole block.
    std::optional<QByteArray> EncryptOneBlock(const QByteArray& block) const;
    std::optional<QByteArray> DecryptOneBlock(const QByteArray& block) const;

private:
    bool Takes(const QByteArray& block) const;

    std::vector<std::vector<std::uint8_t>> m_roundKeys; ///< Each as long as a block; one more than there are rounds.
};
