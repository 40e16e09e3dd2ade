#include "station/core/text/delim_reader.h"

#include "station/core/text/text_helpers.h"

#include <algorithm>

s_DelimReader::s_DelimReader(QString text, QChar delimiter) : m_text(std::move(text)), m_delimiter(delimiter) {}

bool s_DelimReader::ReadInt(int maxColumns)
{
    m_rows = 0;
    m_columns = static_cast<int>(std::clamp<qint64>(TextToInt64(ReadText(m_text.size())), 0, maxColumns));
    if (m_columns == 0 || !NextField())
        return false;
    const int cells = QStringView(m_text).mid(m_position).count(m_delimiter);
    if (cells % m_columns != 0)
        return false;
    m_rows = cells / m_columns;
    return true;
}

QString s_DelimReader::ReadText(int maxLength) const
{
    const int end = m_text.indexOf(m_delimiter, m_position);
    return end < 0 ? QString() : m_text.mid(m_position, std::min(end - m_position, maxLength));
}

bool s_DelimReader::NextField()
{
    const int end = m_text.indexOf(m_delimiter, m_position);
    m_position = end < 0 ? m_text.size() : end + 1;
    return m_position < m_text.size();
}
