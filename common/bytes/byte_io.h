#pragma once

#include <QByteArray>
#include <QtEndian>

/// Reads a binary format field by field; little-endian unless the name ends in Be.
/// A read past the end gives zero or no bytes and fails the reader for good, so one Ok() after the last field is
/// enough.
class ByteReader {
public:
    explicit ByteReader(QByteArray bytes, qint64 position = 0) : m_bytes(std::move(bytes)) { Seek(position); }

    bool Ok() const { return m_ok; }
    int Position() const { return m_position; }
    int Remaining() const { return m_ok ? m_bytes.size() - m_position : 0; }
    bool AtEnd() const { return Remaining() == 0; }

    quint8 U8() { return Little<quint8>(); }
    quint16 U16() { return Little<quint16>(); }
    quint32 U32() { return Little<quint32>(); }
    quint64 U64() { return Little<quint64>(); }
    qint64 I64() { return Little<qint64>(); }
    float F32() { return Little<float>(); }
    quint16 U16Be() { return qbswap(U16()); }
    quint32 U32Be() { return qbswap(U32()); }

    QByteArray Bytes(qint64 count);
    QByteArray Rest() { return Bytes(Remaining()); }
    void Skip(qint64 count) { Take(count); }
    void Seek(qint64 position);

private:
    /// The next `count` bytes, or null when they are not there.
    const char* Take(qint64 count);

    template <typename T>
    T Little()
    {
        const char* field = Take(sizeof(T));
        return field ? qFromLittleEndian<T>(field) : T{};
    }

    QByteArray m_bytes;
    int m_position = 0;
    bool m_ok = true;
};

/// Builds a binary format field by field; little-endian unless the name ends in Be.
class ByteWriter {
public:
    ByteWriter& U8(quint8 value) { return Little(value); }
    ByteWriter& U16(quint16 value) { return Little(value); }
    ByteWriter& U32(quint32 value) { return Little(value); }
    ByteWriter& U64(quint64 value) { return Little(value); }
    ByteWriter& I16(qint16 value) { return Little(value); }
    ByteWriter& I64(qint64 value) { return Little(value); }
    ByteWriter& F32(float value) { return Little(value); }
    ByteWriter& U16Be(quint16 value) { return U16(qbswap(value)); }
    ByteWriter& U32Be(quint32 value) { return U32(qbswap(value)); }

    ByteWriter& Bytes(const QByteArray& bytes);
    /// Exactly `size` bytes: `bytes`, cut or filled up.
    ByteWriter& Field(const QByteArray& bytes, int size, quint8 filler = 0);
    ByteWriter& Fill(int count, quint8 filler = 0);
    /// Fills up to an offset from the start.
    ByteWriter& PadTo(int offset, quint8 filler = 0) { return Fill(offset - Size(), filler); }

    int Size() const { return m_bytes.size(); }
    QByteArray Data() const { return m_bytes; }

private:
    template <typename T>
    ByteWriter& Little(T value)
    {
        char field[sizeof(T)];
        qToLittleEndian(value, field);
        m_bytes.append(field, sizeof(T));
        return *this;
    }

    QByteArray m_bytes;
};
