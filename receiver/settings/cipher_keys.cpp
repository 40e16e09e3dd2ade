#include "receiver/settings/cipher_keys.h"

#include "common/bytes/aes.h"
#include "common/text/cp1251.h"

#include <QDebug>

namespace {

constexpr struct {
    const char* name;
    QByteArray s_cipher_keys::*member;
} kKeys[] = {
    {"device_key", &s_cipher_keys::device}, {"relay_key", &s_cipher_keys::relay}, {"link_key", &s_cipher_keys::link}};

} // namespace

s_cipher_keys ReadCipherKeys(const QVariant& section)
{
    const QVariantMap stored = section.toMap();
    s_cipher_keys keys;
    for (const auto& [name, member] : kKeys) {
        if (!stored.contains(name))
            continue;
        const QString key = stored[name].toString();
        if (key.size() != kAesKeySize)
            qWarning("config.json: \"%s\" must have %d characters; it is cut or filled with blanks", name, kAesKeySize);
        keys.*member = CipherKeyFromText(key);
    }
    return keys;
}

QVariantMap WriteCipherKeys(const s_cipher_keys& keys)
{
    const s_cipher_keys defaults;
    QVariantMap section;
    for (const auto& [name, member] : kKeys) {
        if (keys.*member != defaults.*member)
            section[name] = FromCp1251(keys.*member);
    }
    return section;
}
