#include "common/bytes/aes.h"

#include "common/text/cp1251.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <memory>
#include <stdexcept>

namespace {

enum class Direction { Decrypt = 0, Encrypt = 1 };

/// With a valid key and whole blocks OpenSSL fails only when it is broken, and plain text must never pass for cipher
/// text.
void Require(bool succeeded)
{
    if (!succeeded)
        throw std::runtime_error("OpenSSL cannot run AES-128");
}

void TransformBlocks(QByteArray& data, const QByteArray& key, AesKeyStep step, Direction direction)
{
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    Require(context &&
            EVP_CipherInit_ex(context.get(), EVP_aes_128_ecb(), nullptr, nullptr, nullptr, int(direction)) == 1);
    EVP_CIPHER_CTX_set_padding(context.get(), 0);

    std::array<unsigned char, kAesKeySize> blockKey{};
    std::copy(key.begin(), key.end(), blockKey.begin());
    if (step == AesKeyStep::None)
        --blockKey[0];

    const int bytesPerKey = step == AesKeyStep::None ? data.size() : kAesBlockSize;
    auto* const bytes = reinterpret_cast<unsigned char*>(data.data());
    for (int offset = 0; offset < data.size(); offset += bytesPerKey, ++blockKey[0]) {
        int written = 0;
        Require(EVP_CipherInit_ex(context.get(), nullptr, nullptr, blockKey.data(), nullptr, int(direction)) == 1);
        Require(EVP_CipherUpdate(context.get(), bytes + offset, &written, bytes + offset, bytesPerKey) == 1 &&
                written == bytesPerKey);
    }
}

} // namespace

QByteArray CipherKeyFromText(const QString& text)
{
    return ToCp1251(text).leftJustified(kAesKeySize, ' ', true);
}

int AesEncryptVector(QByteArray& data, const QByteArray& key, AesKeyStep step)
{
    if (key.size() != kAesKeySize || data.isEmpty())
        return 0;
    const int padCount = (kAesBlockSize - data.size() % kAesBlockSize) % kAesBlockSize;
    data.append(padCount, '\0');
    TransformBlocks(data, key, step, Direction::Encrypt);
    return padCount;
}

bool AesDecryptVector(QByteArray& data, const QByteArray& key, AesKeyStep step, int padCount)
{
    if (key.size() != kAesKeySize || data.isEmpty() || data.size() % kAesBlockSize != 0)
        return false;
    TransformBlocks(data, key, step, Direction::Decrypt);
    if (padCount <= data.size())
        data.chop(padCount);
    return true;
}
