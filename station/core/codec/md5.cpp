#include "station/core/codec/md5.h"

#include <QCryptographicHash>

MD5 MD5::Of(const QByteArray& data)
{
    MD5 md5;
    md5.update(data);
    md5.finalize();
    return md5;
}

void MD5::update(const QByteArray& data)
{
    if (!m_digest.isEmpty())
        return qWarning("MD5::update:  Can't update a finalized digest!");
    m_data += data;
}

void MD5::finalize()
{
    if (!m_digest.isEmpty())
        return qWarning("MD5::finalize:  Already finalized this digest!");
    m_digest = QCryptographicHash::hash(m_data, QCryptographicHash::Md5);
}

QByteArray MD5::raw_digest() const
{
    if (m_digest.isEmpty())
        qWarning("MD5::raw_digest:  Can't get digest if you haven't finalized the digest!");
    return m_digest;
}

QByteArray MD5::hex_digest() const
{
    if (m_digest.isEmpty())
        qWarning("MD5::hex_digest:  Can't get digest if you haven't finalized the digest!");
    return m_digest.toHex();
}
