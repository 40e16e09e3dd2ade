#include "common/text/cp1251.h"
#include "receiver/codetables/cid_sources.h"

#include <QDebug>
#include <QFile>
#include <QRegularExpression>

QHash<int, quint8> ParseControlBytes(const QString& text)
{
    static const QRegularExpression dataLine(R"(\.byte\s*0b([01]{8})\s*;\s*([a-fA-F\d]{1,2})[^\r\n]*)");
    QHash<int, quint8> bytes;
    for (auto lines = dataLine.globalMatch(text); lines.hasNext();) {
        const auto line = lines.next();
        bytes[line.captured(2).toInt(nullptr, 16)] = static_cast<quint8>(line.captured(1).toUInt(nullptr, 2));
    }
    return bytes;
}

QHash<int, quint8> LoadControlBytes()
{
    Q_INIT_RESOURCE(code_tables);
    QFile file(":/incs/QZ_upr_C_ID.inc");
    if (!file.open(QIODevice::ReadOnly)) {
        qDebug() << "cannot open" << file.fileName() << "- Contact ID lines will carry no zone or user numbers";
        return {};
    }
    return ParseControlBytes(FromCp1251(file.readAll()));
}
