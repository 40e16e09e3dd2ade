#include "station/database/firebird/status_vector.h"

#include "common/text/cp1251.h"
#include "station/database/database_error.h"

#include <QStringList>

namespace {

/// Values are quoted in the connection's Windows-1251, file names and system errors in UTF-8.
QString DecodeLine(const QByteArray& line)
{
    const QString text = QString::fromUtf8(line);
    return text.toUtf8() == line ? text : FromCp1251(line);
}

} // namespace

void StatusVector::Check() const
{
    if (!Failed())
        return;

    std::vector<long> codes;
    QStringList lines;
    for (const ISC_STATUS* item = m_items; *item != isc_arg_end; item += *item == isc_arg_cstring ? 3 : 2) {
        if (*item == isc_arg_gds)
            codes.push_back(item[1]);
        else if (*item == isc_arg_unix && item[1] == ENOSPC)
            lines << "На диске нет места для базы данных.";
    }

    char line[1024];
    for (const ISC_STATUS* next = m_items; fb_interpret(line, sizeof line, &next) > 0;)
        lines << DecodeLine(line);
    throw DatabaseError(lines.join('\n'), std::move(codes));
}
