#pragma once

#include <QByteArray>

/// The message digest of RFC 1321, for the mail and SMS services that log in with it.
class MD5 {
public:
    /// Already finalized.
    static MD5 Of(const QByteArray& data);

    /// Starts over.
    void init() { *this = {}; }
    /// Ignored after `finalize`.
    void update(const QByteArray& data);
    void finalize();

    /// 16 bytes; empty before `finalize`.
    QByteArray raw_digest() const;
    /// 32 lower-case digits; empty before `finalize`.
    QByteArray hex_digest() const;

private:
    QByteArray m_data;
    QByteArray m_digest;
};
