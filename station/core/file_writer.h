#pragma once

#include <QByteArray>

class QFileDevice;

/// Gathers small writes into blocks. The file stays the caller's; bytes that were never flushed are dropped.
class s_FileWriter {
public:
    explicit s_FileWriter(QFileDevice& file, int blockSize = 8192) : m_file(file), m_blockSize(blockSize) {}

    /// Writes the full blocks, and with `flush` the rest too. False when the file did not take them.
    [[nodiscard]] bool Write(const QByteArray& bytes, bool flush = false);
    /// Writes what is pending first.
    [[nodiscard]] bool Seek(qint64 position);

private:
    QFileDevice& m_file;
    int m_blockSize;
    QByteArray m_pending;
};
