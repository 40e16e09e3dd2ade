#pragma once

#include <QByteArray>

constexpr int kAesBlockSize = 16;
constexpr int kAesKeySize = 16;

/// Which key each block gets. Only the key's first byte changes; devices and peers apply the same rule.
enum class AesKeyStep {
    None,     ///< Every block: first byte minus one.
    PerBlock, ///< Block n, counted from 0: first byte plus n.
};

/// The key that a setting's text stands for: cut to 16 bytes or filled with blanks. Both programs apply this one rule,
/// so they understand each other whenever the same text was typed into both.
QByteArray CipherKeyFromText(const QString& text);

/// Pads with zeros to whole blocks, encrypts each block on its own with AES-128 and returns the number of bytes added.
/// A key that is not 16 bytes long leaves the data as it is, so take keys from `CipherKeyFromText`.
int AesEncryptVector(QByteArray& data, const QByteArray& key, AesKeyStep step);

/// Decrypts in place and removes `padCount` bytes if there are that many. False, with the data untouched, when the key
/// is not 16 bytes long or the data is not whole blocks. A wrong key goes unnoticed: check the CRC afterwards.
bool AesDecryptVector(QByteArray& data, const QByteArray& key, AesKeyStep step, int padCount = 0);
