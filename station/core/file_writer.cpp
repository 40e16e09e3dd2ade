#include "station/core/file_writer.h"

#include <QFileDevice>

#include <algorithm>

bool s_FileWriter::Write(const QByteArray& bytes, bool flush)
{
    m_pending += bytes;
    const int due = flush ? m_pending.size() : m_pending.size() / m_blockSize * m_blockSize;
    if (due == 0)
        return true;
    const qint64 written = m_file.write(m_pending.constData(), due);
    m_pending.remove(0, static_cast<int>(std::max<qint64>(written, 0)));
    return written == due && m_file.flush();
}

bool s_FileWriter::Seek(qint64 position)
{
    return Write({}, true) && m_file.seek(position);
}
