#include "station/database/earlier_database.h"

#include "platform/storage/files.h"
#include "platform/time/clock.h"
#include "station/core/operator_interface.h"

#include <QDir>

namespace {

/// The files that Windows would take for `wanted`.
QStringList FindUnderOtherCase(const QFileInfo& wanted)
{
    QStringList names;
    for (const QString& name : wanted.dir().entryList(QDir::Files)) {
        if (name != wanted.fileName() && name.compare(wanted.fileName(), Qt::CaseInsensitive) == 0)
            names << name;
    }
    return names;
}

Status TakeOverName(const QFileInfo& wanted, const QStringList& names)
{
    if (names.size() > 1)
        return Failure{QString("В папке %1 несколько файлов базы: %2. Оставьте один из них.")
                           .arg(wanted.path(), names.join(", "))};
    return names.isEmpty() ? Status() : platform::RenameOver(wanted.dir().filePath(names[0]), wanted.filePath());
}

bool IsOfOlderFirebird(const QString& path)
{
    // A database begins with its header page, which holds the number of the file's structure.
    constexpr char kHeaderPage = 1;
    constexpr int kStructureOffset = 18;
    constexpr int kFirebird3 = 12;
    QFile file(path);
    const QByteArray header = file.open(QIODevice::ReadOnly) ? file.read(kStructureOffset + 1) : QByteArray();
    return header.size() > kStructureOffset && header[0] == kHeaderPage && header[kStructureOffset] > 0 &&
           header[kStructureOffset] < kFirebird3;
}

} // namespace

Status AdoptEarlierDatabase(const QString& path, OperatorInterface& ui)
{
    const QFileInfo file(path);
    const QStringList others = FindUnderOtherCase(file);
    if (!platform::IsNameTaken(path)) {
        if (Status named = TakeOverName(file, others); !named)
            return named;
    } else if (!others.isEmpty()) {
        ui.Notify({QString("Программа работает с базой %1. Рядом лежит ещё %2: этот файл она не открывает. Если ваши "
                           "объекты и журнал в нём, распакуйте его архив (*.FBK). Лишний файл уберите из папки.")
                       .arg(path, others.join(", "))});
    }
    if (!IsOfOlderFirebird(path))
        return {};

    const QString aside =
        QString("%1_%2.fdb")
            .arg(file.completeBaseName(), platform::LocalNow().toString("'firebird_old'_yyyy_MM_dd_hhmmss"));
    const QString advice =
        QString("База данных %1 сделана прежней версией Firebird. Здесь её открыть нельзя, нужен её архив (*.FBK).\n\n"
                "На прежнем компьютере, в прежней программе, сделайте его кнопкой \"Упаковка базы FDB\".")
            .arg(path);
    const Question startEmpty{
        advice +
            QString("\n\nЗдесь программа начнёт с пустой базы, чтобы архив можно было распаковать: Конфигуратор, "
                    "меню \"База\", \"Операции с базой\", \"Распаковка базы FDB\". Прежний файл останется в той же "
                    "папке под именем %1.\n\nПродолжить?")
                .arg(aside),
        "База прежней версии", Choices::OkCancel, Answer::Cancel, Severity::Warning};
    if (ui.Ask(startEmpty) != Answer::Ok)
        return Failure{advice};
    return platform::RenameOver(path, file.dir().filePath(aside));
}
