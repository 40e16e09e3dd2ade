#include "platform/time/clock.h"
#include "station/core/operator_interface.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/archive/saved_journal_loading.h"
#include "station/events/archive/saved_log_array.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/fuzz/station_texts.h"

#include <QFileInfo>

namespace {

struct SilentOperator : OperatorInterface {
    void Notify(const Notice&) override {}
    Answer Ask(const Question&) override { return Answer::No; }
    std::unique_ptr<Progress> StartProgress(const s_ProgressDialogParams&) override { return {}; }
    std::unique_ptr<Banner> ShowBanner(const QString&) override { return {}; }
};

QByteArray JournalOf(const CJournalElement& row)
{
    SavedJournalWriter writer;
    Require(writer.Create(QFileInfo(FileWith({})).path(), "seed.ws", 1) && writer.Add(JournalElementToRecord(row)) &&
            writer.Complete());
    return ContentOf(writer.Path());
}

} // namespace

QByteArrayList Seeds()
{
    const QDateTime now = platform::LocalNow();
    QByteArrayList seeds;
    for (const char kind : {'N', 'A', 'U'})
        seeds << JournalOf({.time = now, .quitTime = now, .address = {12, 3}, .code = 80, .kind = kind, .dataWord = 5});
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    // With records of one byte a small file has thousands of rows, which are slow to show and all alike.
    constexpr int kRowsShown = 4;
    CSavedLogArray rows;
    SilentOperator silentOperator;
    LoadSavedJournal(FileWith(input), rows, silentOperator);
    for (int index = 0; index < std::min(rows.Count(), kRowsShown); ++index) {
        ShowJournalRow(*rows.ElementAtRow(index));
        Require(JournalElementToRecord(*rows.ElementAtRow(index)).size() == kJournalRecordSize);
    }
}
