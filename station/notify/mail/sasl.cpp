#include "station/notify/mail/sasl.h"

#include "station/core/codec/md5.h"

#include <QByteArrayList>
#include <QMessageAuthenticationCode>

namespace {

/// The value of `name="value"`.
std::optional<QByteArray> QuotedField(const QByteArray& challenge, const QByteArray& name)
{
    const QByteArray opening = name + "=\"";
    const int found = challenge.indexOf(opening);
    const int start = found + opening.size();
    const int end = found < 0 ? -1 : challenge.indexOf('"', start);
    return end < 0 ? std::nullopt : std::optional(challenge.mid(start, end - start));
}

QByteArray HexMd5(const QByteArrayList& fields)
{
    return MD5::Of(fields.join(':')).hex_digest();
}

} // namespace

QByteArray PlainAnswer(const SaslCredentials& account)
{
    return account.login + '\0' + account.login + '\0' + account.password;
}

QByteArray CramMd5Answer(const SaslCredentials& account, const QByteArray& challenge)
{
    return account.login + ' ' +
           QMessageAuthenticationCode::hash(challenge, account.password, QCryptographicHash::Md5).toHex();
}

std::optional<QByteArray> DigestMd5Answer(const SaslCredentials& account, const QByteArray& challenge,
                                          const QByteArray& digestUri, const QByteArray& clientNonce)
{
    const auto nonce = QuotedField(challenge, "nonce");
    const auto realm = challenge.contains("realm=") ? QuotedField(challenge, "realm") : QByteArray();
    if (!nonce || !realm)
        return std::nullopt;

    const QByteArray count = "00000001";
    const QByteArray secret = MD5::Of(account.login + ':' + *realm + ':' + account.password).raw_digest();
    const QByteArray response = HexMd5({HexMd5({secret, *nonce, clientNonce}), *nonce, count, clientNonce, "auth",
                                        HexMd5({"AUTHENTICATE", digestUri})});

    QByteArrayList fields{"charset=utf-8", "username=\"" + account.login + '"'};
    if (!realm->isEmpty())
        fields << "realm=\"" + *realm + '"';
    fields << "nonce=\"" + *nonce + '"' << "nc=" + count << "cnonce=\"" + clientNonce + '"'
           << "digest-uri=\"" + digestUri + '"' << "response=" + response << "qop=auth";
    return fields.join(',');
}
