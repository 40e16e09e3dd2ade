#include "tests/support/notify/test_certificate.h"

#include <QSslConfiguration>

#include <openssl/ec.h>
#include <openssl/x509.h>

#include <memory>

namespace {

template <typename Object>
QByteArray ToDer(const Object* object, int (*encode)(const Object*, unsigned char**))
{
    QByteArray der(encode(object, nullptr), '\0');
    auto* position = reinterpret_cast<unsigned char*>(der.data());
    encode(object, &position);
    return der;
}

void AddNameEntry(X509_NAME* name, const char* field, const QByteArray& value)
{
    X509_NAME_add_entry_by_txt(name, field, MBSTRING_ASC, reinterpret_cast<const unsigned char*>(value.data()), -1, -1,
                               0);
}

} // namespace

TestCertificate TestCertificate::For(const QByteArray& hostName)
{
    constexpr long kDaySeconds = 24 * 60 * 60;
    static int serial = 0;
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    const std::unique_ptr<X509, decltype(&X509_free)> x509(X509_new(), X509_free);

    X509_NAME* name = X509_get_subject_name(x509.get());
    AddNameEntry(name, "CN", hostName);
    // Roots are looked up by name, so no two may share one.
    AddNameEntry(name, "OU", QByteArray::number(++serial));
    X509_set_issuer_name(x509.get(), name);
    X509_gmtime_adj(X509_getm_notBefore(x509.get()), -kDaySeconds);
    X509_gmtime_adj(X509_getm_notAfter(x509.get()), kDaySeconds);
    X509_set_pubkey(x509.get(), key.get());
    X509_sign(x509.get(), key.get(), EVP_sha256());
    return {QSslCertificate(ToDer(x509.get(), i2d_X509), QSsl::Der),
            QSslKey(ToDer(key.get(), i2d_PrivateKey), QSsl::Ec, QSsl::Der)};
}

void TestCertificate::Trust() const
{
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.addCaCertificate(certificate);
    QSslConfiguration::setDefaultConfiguration(configuration);
}
