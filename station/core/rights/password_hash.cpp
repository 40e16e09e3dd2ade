#include "station/core/rights/password_hash.h"

#include <QStringList>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <stdexcept>

namespace {

constexpr auto kScheme = "pbkdf2-sha256";
constexpr int kRounds = 100'000;
// The count is read from the database; a damaged one must not freeze the console.
constexpr int kMaxRounds = 5'000'000;
constexpr int kSaltSize = 16;
constexpr int kKeySize = 32;

unsigned char* Bytes(QByteArray& array)
{
    return reinterpret_cast<unsigned char*>(array.data());
}

QByteArray DeriveKey(const QString& password, QByteArray salt, int rounds)
{
    const QByteArray secret = password.toUtf8();
    QByteArray key(kKeySize, 0);
    if (PKCS5_PBKDF2_HMAC(secret.constData(), secret.size(), Bytes(salt), salt.size(), rounds, EVP_sha256(), kKeySize,
                          Bytes(key)) != 1)
        throw std::runtime_error("OpenSSL cannot derive a password hash");
    return key;
}

} // namespace

QString HashPassword(const QString& password)
{
    if (password.isEmpty())
        return {};
    QByteArray salt(kSaltSize, 0);
    if (RAND_bytes(Bytes(salt), kSaltSize) != 1)
        throw std::runtime_error("OpenSSL has no random bytes for a password salt");
    const QByteArray key = DeriveKey(password, salt, kRounds);
    return QStringList{kScheme, QString::number(kRounds), salt.toBase64(), key.toBase64()}.join('$');
}

bool VerifyPassword(const QString& password, const QString& hash)
{
    if (hash.isEmpty())
        return password.isEmpty();
    const QStringList fields = hash.split('$');
    if (fields.size() != 4 || fields[0] != kScheme)
        return false;
    const int rounds = fields[1].toInt();
    const QByteArray salt = QByteArray::fromBase64(fields[2].toLatin1());
    const QByteArray expected = QByteArray::fromBase64(fields[3].toLatin1());
    if (rounds < 1 || rounds > kMaxRounds || expected.size() != kKeySize)
        return false;
    return CRYPTO_memcmp(DeriveKey(password, salt, rounds).constData(), expected.constData(), kKeySize) == 0;
}
