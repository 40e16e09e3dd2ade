#pragma once

#include <QSslCertificate>
#include <QSslKey>

struct TestCertificate {
    QSslCertificate certificate;
    QSslKey key;

    /// A new self-signed certificate for that host name.
    static TestCertificate For(const QByteArray& hostName);
    /// From now on this process takes it for one of the system's roots.
    void Trust() const;
};
