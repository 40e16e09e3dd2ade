#pragma once

#include <QByteArray>

/// Received bytes that wait to be parsed. It never grows past its maximum, whatever a peer sends.
class s_GrowBuffer {
public:
    explicit s_GrowBuffer(int maximum) : m_maximum(maximum) {}

    const QByteArray& GetData() const { return m_bytes; }
    int GetFreeSpace() const { return m_maximum - m_bytes.size(); }

    /// False, and nothing changes, when the bytes do not fit.
    bool Append(const QByteArray& bytes)
    {
        if (bytes.size() > GetFreeSpace())
            return false;
        m_bytes += bytes;
        return true;
    }

    /// Drops bytes from the front.
    void Consume(int count) { m_bytes.remove(0, count); }

private:
    int m_maximum;
    QByteArray m_bytes;
};
