#include "platform/storage/secret.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"

#include <QFile>
#include <QRegularExpression>

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <memory>
#include <optional>

namespace platform {
namespace {

// AES-256-GCM. A sealed text is the nonce, the cipher text and the tag.
constexpr int kKeySize = 32;
constexpr int kNonceSize = 12;
constexpr int kTagSize = 16;

enum class Direction { Open, Seal };

unsigned char* Bytes(QByteArray& array)
{
    return reinterpret_cast<unsigned char*>(array.data());
}

std::optional<QByteArray> RandomBytes(int count)
{
    QByteArray bytes(count, 0);
    return RAND_bytes(Bytes(bytes), count) == 1 ? std::optional(bytes) : std::nullopt;
}

QString KeyPath()
{
    return InstallationPath("secret.key");
}

Result<QByteArray> ReadKey()
{
    if (!QFile::exists(KeyPath()))
        return Failure{KeyPath() + ": нет файла ключа"};
    auto key = ReadFile(KeyPath(), kKeySize);
    if (key && key->size() != kKeySize)
        return Failure{KeyPath() + ": файл ключа повреждён"};
    return key;
}

Result<QByteArray> ReadOrCreateKey()
{
    if (!QFile::exists(KeyPath())) {
        const auto key = RandomBytes(kKeySize);
        if (!key)
            return Failure{"не удалось создать ключ защиты паролей"};
        if (const auto written = ReplaceFile(KeyPath(), *key, FileAccess::OwnerOnly); !written)
            return Failure{written.Reason()};
    }
    return ReadKey();
}

/// Runs the cipher over `text` in place. Sealing fills `tag`; opening checks it.
bool RunCipher(Direction direction, QByteArray key, QByteArray nonce, QByteArray& text, QByteArray& tag)
{
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    const bool seal = direction == Direction::Seal;
    int length = 0;
    return context && EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, Bytes(key), Bytes(nonce), seal) &&
           EVP_CipherUpdate(context.get(), Bytes(text), &length, Bytes(text), text.size()) &&
           (seal || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, tag.data())) &&
           EVP_CipherFinal_ex(context.get(), Bytes(text) + length, &length) > 0 &&
           (!seal || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, tag.data()));
}

} // namespace

Result<QString> ProtectSecret(const QString& secret)
{
    const auto key = ReadOrCreateKey();
    if (!key)
        return Failure{key.Reason()};
    const auto nonce = RandomBytes(kNonceSize);
    QByteArray text = secret.toUtf8();
    QByteArray tag(kTagSize, 0);
    if (!nonce || !RunCipher(Direction::Seal, *key, *nonce, text, tag))
        return Failure{"не удалось защитить пароль"};
    return QString::fromLatin1((*nonce + text + tag).toBase64());
}

bool LooksSealed(const QString& text)
{
    // The nonce and the tag alone take 38 characters.
    static const QRegularExpression form("^[A-Za-z0-9+/]{38,}={0,2}$");
    return form.match(text).hasMatch();
}

Result<QString> UnprotectSecret(const QString& sealed)
{
    const auto key = ReadKey();
    if (!key)
        return Failure{key.Reason()};
    if (const QByteArray bytes = QByteArray::fromBase64(sealed.toLatin1()); bytes.size() >= kNonceSize + kTagSize) {
        QByteArray text = bytes.mid(kNonceSize).chopped(kTagSize);
        QByteArray tag = bytes.right(kTagSize);
        if (RunCipher(Direction::Open, *key, bytes.left(kNonceSize), text, tag))
            return QString::fromUtf8(text);
    }
    return Failure{KeyPath() + ": файл ключа не подходит к сохранённым значениям"};
}

} // namespace platform
