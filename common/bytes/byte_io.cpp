#include "common/bytes/byte_io.h"

QByteArray ByteReader::Bytes(qint64 count)
{
    const char* field = Take(count);
    return field ? QByteArray(field, static_cast<int>(count)) : QByteArray();
}

void ByteReader::Seek(qint64 position)
{
    if (position < 0 || position > m_bytes.size())
        m_ok = false;
    else
        m_position = static_cast<int>(position);
}

const char* ByteReader::Take(qint64 count)
{
    if (count < 0 || count > Remaining())
        m_ok = false;
    if (!m_ok)
        return nullptr;
    const char* field = m_bytes.constData() + m_position;
    m_position += static_cast<int>(count);
    return field;
}

ByteWriter& ByteWriter::Bytes(const QByteArray& bytes)
{
    m_bytes.append(bytes);
    return *this;
}

ByteWriter& ByteWriter::Field(const QByteArray& bytes, int size, quint8 filler)
{
    return Bytes(bytes.leftJustified(size, static_cast<char>(filler), true));
}

ByteWriter& ByteWriter::Fill(int count, quint8 filler)
{
    m_bytes.append(count, static_cast<char>(filler));
    return *this;
}
