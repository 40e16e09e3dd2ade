#include "station/events/archive/journal_joining.h"

#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"

#include <QDir>

namespace {

struct Source {
    QString path;
    quint32 count = 0;
};

std::vector<Source> SoundSources(const JournalJoin& join)
{
    std::vector<Source> sources;
    for (const QString& name : join.names) {
        const QString path = QDir(join.folder).filePath(name);
        SavedJournalReader file;
        if (file.Open(path) && file.IsMarkedComplete() && file.RecordsPresent() == file.Count())
            sources.push_back({path, file.Count()});
    }
    return sources;
}

std::optional<CJournalElement> ReadElement(const Source& source, quint32 index)
{
    SavedJournalReader file;
    if (!file.Open(source.path))
        return std::nullopt;
    const Result<QByteArray> record = file.Record(index);
    return record ? std::optional(JournalElementFromRecord(*record)) : std::nullopt;
}

Result<QString> TargetName(std::vector<Source> sources)
{
    std::erase_if(sources, [](const Source& source) { return source.count == 0; });
    if (sources.empty())
        return Failure{"Не найдено сообщений для загрузки"};
    const auto first = ReadElement(sources.front(), 0);
    const auto last = ReadElement(sources.back(), sources.back().count - 1);
    if (!first || !last)
        return Failure{"Не удалось составить название для файла назначения"};
    return SavedJournalName(*first, *last);
}

bool Append(SavedJournalWriter& target, const Source& source, const std::stop_token& stop)
{
    SavedJournalReader file;
    return file.Open(source.path) && file.ReadRecords(source.count, [&](const QByteArray& records) {
        return !stop.stop_requested() && target.Add(records);
    });
}

/// Returns the names of those that stayed.
QStringList MoveTo(const QString& folder, const std::vector<Source>& sources)
{
    const bool folderExists = bool(platform::MakeFolders(folder));
    QStringList notMoved;
    for (const Source& source : sources) {
        const QString name = QFileInfo(source.path).fileName();
        if (!folderExists || !QFile::rename(source.path, UnusedFilePath(folder, name)))
            notMoved << name;
    }
    return notMoved;
}

} // namespace

JournalJoin JournalJoin::OfFiles(const QStringList& paths)
{
    JournalJoin join;
    if (paths.isEmpty())
        return join;
    join.folder = QFileInfo(paths.first()).absolutePath() + '/';
    join.targetFolder = join.folder + "JOINED/";
    join.processedFolder = join.folder + "PROCESSED/";
    for (const QString& path : paths)
        join.names << QFileInfo(path).fileName();
    std::sort(join.names.begin(), join.names.end(),
              [](const QString& a, const QString& b) { return ToCp1251(a) < ToCp1251(b); });
    return join;
}

Result<QString> JoinedJournalName(const JournalJoin& join)
{
    return TargetName(SoundSources(join));
}

Result<JoinedJournal> JoinJournals(const JournalJoin& join, quint8 workstation, const std::stop_token& stop)
{
    const std::vector<Source> sources = SoundSources(join);
    const Result<QString> name = TargetName(sources);
    if (!name)
        return Failure{name.Reason()};

    SavedJournalWriter target;
    const bool written =
        platform::MakeFolders(join.targetFolder) && target.Create(join.targetFolder, *name, workstation) &&
        std::ranges::all_of(sources, [&](const Source& source) { return Append(target, source, stop); }) &&
        target.Complete();
    if (!written)
        return Failure{"Не удалось создать файл"};
    target.Keep();

    JoinedJournal joined{target.Path(), {}, "Файл создан и помещён в папку\r\n" + join.targetFolder};
    if (join.moveSources) {
        joined.notMoved = MoveTo(join.processedFolder, sources);
        joined.message += joined.notMoved.isEmpty()
                              ? "\r\n\r\nИсходные файлы перемещены в папку " + join.processedFolder
                              : "\r\n\r\nНе удалось переместить исходные файлы:\r\n" + joined.notMoved.join("\r\n");
    }
    return joined;
}
