#include "station/events/archive/saved_journal_loading.h"

#include "common/text/format_text.h"
#include "station/core/operator_interface.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/journal/journal_arrays.h"

#include <QFileInfo>

namespace {

constexpr auto kFailed = "Загрузка не удалась";

/// Rows are handed over in portions, so that a large file is not in memory twice.
constexpr std::size_t kPortion = 50000;

bool ReadRows(SavedJournalReader& file, quint32 count, CSavedLogArray& rows)
{
    std::vector<CJournalElement> portion;
    for (quint32 index = 0; index < count; ++index) {
        const Result<QByteArray> record = file.Record(index);
        if (!record)
            return false;
        portion.emplace_back(JournalElementFromRecord(*record)).id = index;
        if (portion.size() == kPortion || index + 1 == count)
            rows.AddItems(std::exchange(portion, {}));
    }
    return true;
}

} // namespace

bool LoadSavedJournal(const QString& path, CSavedLogArray& rows, OperatorInterface& operatorInterface)
{
    const auto tell = [&](const QString& text) { operatorInterface.Ask({.text = text, .choices = Choices::Ok}); };
    const auto fail = [&] {
        rows.Clear();
        tell(kFailed);
        return false;
    };

    if (!QFileInfo(path).isReadable()) {
        tell(kFailed);
        return false;
    }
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

    const qint64 limit = static_cast<qint64>(rows.MaxCount());
    if (count > limit)
        tell(FormatText("Количество записей в файле больше %d.\r\nБудут загружены не все записи", limit));
    return ReadRows(file, static_cast<quint32>(std::min(count, limit)), rows) || fail();
}
