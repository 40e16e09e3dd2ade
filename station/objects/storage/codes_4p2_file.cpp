#include "station/objects/storage/codes_4p2_file.h"

#include "common/text/cp1251.h"
#include "platform/storage/files.h"

#include <QFile>

namespace {

/// More than the fullest table needs.
constexpr qint64 kBytesRead = 20000;

} // namespace

Status Write4p2Template(const QString& path, const Codes4p2Table& table)
{
    return platform::ReplaceFile(path, ToCp1251(ObjCond_Codes4p2Text(table)));
}

Result<Codes4p2Table> Read4p2Template(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Failure{file.errorString()};
    const QString text = FromCp1251(file.read(kBytesRead));
    Codes4p2Table table = ObjCond_Codes4p2FromText(text);
    if (table.empty() && text.trimmed() != ObjCond_Codes4p2Text({}))
        return Failure{"Файл не является шаблоном 4+2"};
    return table;
}
