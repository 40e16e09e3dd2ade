#pragma once

// The answers of the SMTP login methods, before base64.

#include <QByteArray>

#include <optional>

struct SaslCredentials {
    QByteArray login;
    QByteArray password;
};

/// RFC 4616.
QByteArray PlainAnswer(const SaslCredentials& account);
/// RFC 2195.
QByteArray CramMd5Answer(const SaslCredentials& account, const QByteArray& challenge);
/// RFC 2831. Nothing for a challenge without a usable nonce or with a broken realm.
std::optional<QByteArray> DigestMd5Answer(const SaslCredentials& account, const QByteArray& challenge,
                                          const QByteArray& digestUri, const QByteArray& clientNonce);
