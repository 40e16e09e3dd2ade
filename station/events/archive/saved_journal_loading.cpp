#include "station/events/archive/saved_journal_loading.h"

#include "common/text/format_text.h"
#include "common/threads/event_wait.h"
#include "station/core/operator_interface.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/archive/saved_log_array.h"

#include <QFileInfo>

namespace {

std::optional<QByteArray> ReadRecords(SavedJournalReader& file, int count, const std::stop_token& stop)
{
    QByteArray records;
    try {
        records.reserve(count * kJournalRecordSize);
    } catch (const std::bad_alloc&) {
        return std::nullopt;
    }
    const bool read = file.ReadRecords(count, [&](const QByteArray& more) {
        records += more;
        return !stop.stop_requested();
    });
    return read ? std::optional(records) : std::nullopt;
}

} // namespace

bool LoadSavedJournal(const QString& path, CSavedLogArray& rows, OperatorInterface& operatorInterface,
                      const std::stop_token& stop)
{
    const auto tell = [&](const QString& text) { operatorInterface.Ask({.text = text, .choices = Choices::Ok}); };
    const auto fail = [&] {
        if (!stop.stop_requested())
            tell("Загрузка не удалась");
        return false;
    };

    if (!QFileInfo(path).isReadable())
        return fail();
    rows.Clear();
    rows.SetFilter({});
    SavedJournalReader file;
    if (!file.Open(path))
        return fail();
    if (!file.IsMarkedComplete())
        tell("возможно файл повреждён");

    // An interrupted save leaves records behind a count of 0; such a file is not empty.
    const qint64 count = file.Count() != 0 ? file.Count() : file.RecordsPresent();
    if (count == 0) {
        if (operatorInterface.Ask({.text = "в файле нет записей.\r\nХотите удалить файл?"}) == Answer::Yes &&
            !QFile::remove(path))
            tell("Не удалось удалить файл");
        return false;
    }
    if (count > file.RecordsPresent())
        return fail();

    const qint64 limit = rows.MaxCount();
    if (count > limit)
        tell(FormatText("Количество записей в файле больше %d.\r\nБудут загружены не все записи", limit));
    std::optional<QByteArray> records;
    RunBesideEventLoop([&] { records = ReadRecords(file, static_cast<int>(std::min(count, limit)), stop); });
    if (!records)
        return fail();
    rows.SetRecords(std::move(*records));
    return true;
}
