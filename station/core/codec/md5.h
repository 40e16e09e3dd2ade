#pragma once

#include <QByteArray>

#include <array>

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
    void Transform(const char* block);

    std::array<quint32, 4> m_state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    quint64 m_length = 0;
    QByteArray m_pending;
    QByteArray m_digest;
};
