#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/events/archive/journal_archiving.h"
#include "station/events/archive/journal_joining.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "station/events/archive/saved_journal_loading.h"
#include "station/events/archive/saved_log_array.h"
#include "station/events/journal/insert_record.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"

#include <QDir>

#include <sys/resource.h>

#include <csignal>

using testing::ElementsAre;

namespace {

QString LogPath(const QString& name = {})
{
    return platform::InstallationPath("LOG/" + name);
}

QStringList FilesIn(const QString& folder)
{
    return QDir(folder).entryList(QDir::Files, QDir::Name);
}

QByteArray RecordOfDay(int day)
{
    return JournalElementToRecord({.time = {{2020, 1, day}, {10, 20, 30}}, .dataWord = quint16(day)});
}

QString WriteJournal(const QString& name, const char* mark, quint32 recordSize, quint32 count,
                     const QByteArray& records)
{
    ByteWriter file;
    file.Field(mark, 3).U8(1).U32(recordSize).U32(count).PadTo(32, ' ').Bytes(records);
    EXPECT_TRUE(platform::MakeFolders(QFileInfo(LogPath(name)).path()));
    EXPECT_TRUE(platform::ReplaceFile(LogPath(name), file.Data()));
    return LogPath(name);
}

/// The data words of a file's rows, oldest first.
std::vector<int> DataWordsIn(const QString& path)
{
    CSavedLogArray rows;
    ScriptedOperator user;
    EXPECT_TRUE(LoadSavedJournal(path, rows, user));
    EXPECT_TRUE(user.questions.empty());
    std::vector<int> words;
    for (int row = rows.Count() - 1; row >= 0; --row)
        words.push_back(rows.ElementAtRow(row)->dataWord);
    return words;
}

TEST(JournalRecord, HasItsFieldsAtTheirOffsetsAndComesBackEqual)
{
    const CJournalElement element{.time = {{2021, 3, 5}, {14, 6, 7}},
                                  .timeUtc = 0x0102030405060708,
                                  .deviceTimeUtc = 0x1112131415161718,
                                  .quitTime = {{2021, 3, 6}, {1, 2, 3}},
                                  .address = {0x1234, 9},
                                  .code = 0x0150,
                                  .kind = 'N',
                                  .colorIndex = 0x21,
                                  .quitReason = kQuitForced,
                                  .operatorNumber = 0x23,
                                  .user = 0x22,
                                  .dataWord = 0x2625,
                                  .contactId = 1130,
                                  .busSubAddress = 0x31,
                                  .teamNumber = 0x3332,
                                  .channelPri = 0x24,
                                  .channelPer = 0x27,
                                  .gsmLevel = 0x28,
                                  .levelLetter = u'П',
                                  .levelDigit = 'A',
                                  .realNumber = 0x2A29,
                                  .region = 0x434241,
                                  .regionGroup = 0x302F2E2D,
                                  .newCoding = true,
                                  .wasArmed = true,
                                  .fromReceiver = true,
                                  .deviceTimeWasOld = true};
    const QByteArray record = JournalElementToRecord(element);
    EXPECT_EQ(record.toHex(),
              QByteArray::fromHex("e507 0305 0e0607 5001 4e 21 3412 09 22 23 ffff e507 0306 010203 24 2526"
                                  "cf41 77 01 6a040000 00 03 27 28 292a 41424300 2d2e2f30 01 31 3233"
                                  "0807060504030201 05 1817161514131211 00")
                  .toHex());
    EXPECT_EQ(JournalElementFromRecord(record), element);
}

TEST(SavedJournal, ReadsOtherRecordSizesAndOldAcknowledgementMarks)
{
    const QByteArray longer = RecordOfDay(1) + "8 extras" + RecordOfDay(2) + "8 extras";
    EXPECT_THAT(DataWordsIn(WriteJournal("80.ws", "UUU", 80, 2, longer)), ElementsAre(1, 2));

    const QByteArray old = RecordOfDay(3).replace(16, 2, QByteArray(2, 0)).left(30);
    CSavedLogArray rows;
    ScriptedOperator user;
    ASSERT_TRUE(LoadSavedJournal(WriteJournal("30.ws", "UUU", 30, 2, old + old), rows, user));
    EXPECT_EQ(rows.ElementAtRow(0)->id, 1);
    EXPECT_EQ(rows.ElementAtRow(0)->quitReason, kQuitAwaited);
    EXPECT_EQ(rows.ElementAtRow(0)->channelPer, kNoTransmitChannel);
}

TEST(SavedJournal, KeepsThePlacesOfALongFileThroughJoiningAndTheObjectFilter)
{
    constexpr int kCount = 25001;
    QByteArray records;
    for (quint16 place = 0; place < kCount; ++place)
        records += JournalElementToRecord({.address = {quint16(place % 1000), 1}, .dataWord = place});
    const JournalJoin join = JournalJoin::OfFiles({WriteJournal("a.ws", "UUU", 72, kCount, records)});
    std::stop_source stopped;
    stopped.request_stop();
    EXPECT_FALSE(JoinJournals(join, 1, stopped.get_token()));
    EXPECT_EQ(FilesIn(LogPath("JOINED")), QStringList());
    const auto joined = JoinJournals(join, 1);
    ASSERT_TRUE(joined);

    CSavedLogArray rows;
    ScriptedOperator user;
    EXPECT_FALSE(LoadSavedJournal(joined->path, rows, user, stopped.get_token()));
    ASSERT_TRUE(LoadSavedJournal(joined->path, rows, user));
    EXPECT_TRUE(user.questions.empty());
    EXPECT_EQ(rows.Count(), kCount);
    EXPECT_EQ(rows.ElementAtRow(0)->dataWord, 25000);

    rows.SetFilterObject({7, 1}, true);
    EXPECT_EQ(rows.ElementAtRow(1)->id, 23007);
    EXPECT_FALSE(rows.ElementAtRow(25));
    EXPECT_EQ(rows.Snapshot([](s_ObjAddr address) { return address.NOMER == 8; }, true).count, 0);
    EXPECT_EQ(rows.Snapshot([](s_ObjAddr address) { return address.NOMER == 8; }, false).count, 25);
    const JournalSnapshot snapshot = rows.Snapshot([](s_ObjAddr) { return true; }, true);
    rows.Clear();
    ASSERT_EQ(snapshot.count, 25);
    EXPECT_EQ(snapshot.elementAtRow(24).dataWord, 7);
}

TEST(SavedJournal, TellsWhatIsWrongWithAFile)
{
    const QString damaged = "возможно файл повреждён";
    const QString failed = "Загрузка не удалась";
    const QString tooMany = "Количество записей в файле больше 2.\r\nБудут загружены не все записи";
    const struct {
        const char* mark;
        quint32 recordSize, count;
        int recordsWritten, rowsLoaded;
        QString message;
    } cases[] = {
        {"", 72, 2, 2, 2, damaged},
        {"", 72, 0, 2, 2, damaged},
        {"UUU", 72, 2, 1, 0, failed},
        {"UUU", 0, 2, 2, 0, failed},
        {"UUU", 72, 0xFFFFFFFF, 2, 0, failed},
        {"UUU", 0xFFFFFFFF, 1, 2, 0, failed},
        {"UUU", 72, 3, 3, 2, tooMany},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.message.toStdString() + ": " + std::to_string(c.count) + " records of " +
                     std::to_string(c.recordSize));
        CSavedLogArray rows(2);
        rows.SetRecords(RecordOfDay(9));
        ScriptedOperator user;
        const QString path =
            WriteJournal("a.ws", c.mark, c.recordSize, c.count, RecordOfDay(1).repeated(c.recordsWritten));
        EXPECT_EQ(LoadSavedJournal(path, rows, user), c.rowsLoaded > 0);
        EXPECT_EQ(rows.Count(), c.rowsLoaded);
        ASSERT_EQ(user.questions.size(), 1u);
        EXPECT_EQ(user.questions[0].text, c.message);
    }
}

TEST(SavedJournal, KeepsTheEarlierRowsWhenAFileCannotBeOpened)
{
    CSavedLogArray rows;
    rows.SetRecords(RecordOfDay(9));
    ScriptedOperator user;
    EXPECT_FALSE(LoadSavedJournal(LogPath("gone.ws"), rows, user));
    EXPECT_EQ(rows.Count(), 1);
    EXPECT_EQ(user.questions.size(), 1u);
}

TEST(SavedJournal, DeletesAnEmptyFileOnlyOnRequest)
{
    const QString path = WriteJournal("empty.ws", "UUU", 72, 0, {});
    CSavedLogArray rows;
    ScriptedOperator user;
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        user.WillAnswer(answer);
        EXPECT_FALSE(LoadSavedJournal(path, rows, user));
        EXPECT_EQ(QFile::exists(path), answer == Answer::No);
    }
}

TEST(SavedJournal, LeavesNothingOfItselfOnAFullDisk)
{
    ASSERT_TRUE(platform::MakeFolders(LogPath("FULL")));
    rlimit usual{};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full{100, usual.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &full);
    std::optional<SavedJournalWriter> file(std::in_place);
    const bool written = file->Create(LogPath("FULL"), "a.ws", 1) && file->Add(RecordOfDay(1)) && file->Complete();
    file.reset();
    ::setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(written);
    EXPECT_EQ(FilesIn(LogPath("FULL")), QStringList());
}

class Archiving : public DatabaseTest {
protected:
    /// All in the same second, with consecutive data words.
    void AddRows(int count)
    {
        for (int row = 0; row < count; ++row) {
            JournalInsert insert;
            insert.kind = 'N';
            insert.dataWord = ++m_lastWord;
            insert.InsertIntoMessLog(db);
        }
        db.Execute("update MESS_LOG set DMESSAGE='2021-03-05 14:06:07'");
    }

    std::vector<int> WordsLeft()
    {
        std::vector<int> words;
        for (const Row& row : db.Query("select DATAWORD from MESS_LOG order by MESSAGE_ID"))
            words.push_back(row.Int(0));
        return words;
    }

    qint64 RowCount() { return db.QueryInt("select count(*) from MESS_LOG"); }

private:
    quint16 m_lastWord = 0;
};

TEST_F(Archiving, KeepsEveryRowExactlyOnceAcrossSavesOfTheSameName)
{
    AddRows(5);
    const auto first = ArchiveJournal({state, 2});
    AddRows(1);
    const auto second = ArchiveJournal({state, 1});
    ASSERT_TRUE(first && second);

    EXPECT_EQ(first->count, 3u);
    EXPECT_THAT(DataWordsIn(first->path), ElementsAre(1, 2, 3));
    EXPECT_THAT(DataWordsIn(second->path), ElementsAre(4, 5));
    EXPECT_EQ(db.QueryInt("select sum(DATAWORD) from MESS_LOG"), 6);
    EXPECT_EQ(platform::ReadFile(first->path)->left(32),
              QByteArray("UUU\1\x48\0\0\0\3\0\0\0", 12) + QByteArray(20, ' '));

    EXPECT_EQ(ArchiveJournal({state, 1})->count, 0u);
    EXPECT_EQ(FilesIn(LogPath()).size(), 2);
}

TEST_F(Archiving, LeavesTheNewestWaitingRowsAsLongAsThereIsRoomForThem)
{
    state.m_settings.m_dwdLogAutoSaveValue = 6;
    AddRows(8);
    db.Execute("update MESS_LOG set QUIT_REASON=4 where DATAWORD in (1, 3, 5, 8)");

    Database client;
    client.Open(db.Location());
    Transaction acknowledging(client);
    client.Execute("update MESS_LOG set QUIT_REASON=1 where DATAWORD=3");
    const auto archived = ArchiveJournal({state, 2});
    acknowledging.Commit();
    ASSERT_TRUE(archived) << archived.Reason().toStdString();
    EXPECT_THAT(DataWordsIn(archived->path), ElementsAre(1, 2, 4, 6));
    EXPECT_THAT(WordsLeft(), ElementsAre(3, 5, 7, 8));
    EXPECT_EQ(archived->waiting, 1u);

    db.Execute("update MESS_LOG set QUIT_REASON=4");
    EXPECT_EQ(ArchiveJournal({state, 2})->count, 0u);
    EXPECT_EQ(FilesIn(LogPath()).size(), 1);
}

TEST_F(Archiving, LeavesTheFiresThatTheMonitoringServiceHasNotHad)
{
    state.m_settings.m_dwdLogAutoSaveValue = 7;
    AddRows(9);
    db.Execute("update MESS_LOG set FIREMON_IS_FOR=1 where DATAWORD in (1, 2, 4, 5, 6)");
    db.Execute("update MESS_LOG set FIREMON_IS_SENT=1 where DATAWORD=2");
    db.Execute("update MESS_LOG set QUIT_REASON=4 where DATAWORD=3");
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_ISON=1");
    const auto archived = ArchiveJournal({state, 1});
    ASSERT_TRUE(archived);
    EXPECT_EQ(archived->unsentFires, 1u);
    EXPECT_THAT(WordsLeft(), ElementsAre(3, 5, 6, 9));

    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_ISON=0");
    ASSERT_TRUE(ArchiveJournal({state, 1}));
    EXPECT_THAT(WordsLeft(), ElementsAre(3, 9));
}

TEST_F(Archiving, NamesTheFileAfterTheNewestRowBelowAGapAndFallsBackToTheDefaultFolder)
{
    AddRows(5);
    db.Execute("delete from MESS_LOG where DATAWORD=3");
    db.Execute("update MESS_LOG set DMESSAGE='2020-01-02 03:04:05' where DATAWORD=1");
    state.m_settings.m_csLogSavePath__ = platform::InstallationPath("unplugged");

    const auto archived = ArchiveJournal({state, 2});
    ASSERT_TRUE(archived);
    EXPECT_EQ(FilesIn(LogPath()), QStringList{"log_2021_03_05_14_06_07--2020_01_02_03_04_05.ws"});
    EXPECT_TRUE(archived->inDefaultFolder);
}

TEST_F(Archiving, LeavesTheJournalAndOlderFilesAloneWhenItFails)
{
    AddRows(4);
    QDir(LogPath()).removeRecursively();
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath("LOG"), "not a folder"));
    EXPECT_FALSE(ArchiveJournal({state, 1}));
    QFile::remove(platform::InstallationPath("LOG"));

    const QString older = WriteJournal("log_2021_03_05_14_06_07--2021_03_05_14_06_07.ws", "UUU", 72, 1, RecordOfDay(9));
    Database client;
    client.Open(db.Location());
    Transaction acknowledging(client);
    client.Execute("update MESS_LOG set QUIT_REASON=1 where DATAWORD=2");
    EXPECT_FALSE(ArchiveJournal({state, 1}));
    acknowledging.Commit();

    std::stop_source stopped;
    stopped.request_stop();
    EXPECT_FALSE(ArchiveJournal({state, 1}, stopped.get_token()));

    state.m_settings.SetWorkStation(2);
    EXPECT_FALSE(ArchiveJournal({state, 1}));

    EXPECT_EQ(RowCount(), 4);
    EXPECT_EQ(FilesIn(LogPath()).size(), 1);
    EXPECT_THAT(DataWordsIn(older), ElementsAre(9));
}

TEST(Joining, TakesSoundFilesInNameOrderAndLosesNone)
{
    const QString earlier = WriteJournal("PROCESSED/a.ws", "UUU", 72, 1, RecordOfDay(20));
    const JournalJoin join = JournalJoin::OfFiles({
        WriteJournal("d.ws", "UUU", 64, 2, RecordOfDay(2).left(64) + RecordOfDay(4).left(64)),
        WriteJournal("b.ws", "", 72, 1, RecordOfDay(7)),
        WriteJournal("c.ws", "UUU", 72, 5, RecordOfDay(8)),
        WriteJournal("a.ws", "UUU", 72, 2, RecordOfDay(1) + RecordOfDay(2)),
    });
    const QString name = "log_2020_01_01_10_20_30--2020_01_04_10_20_30.ws";
    EXPECT_EQ(*JoinedJournalName(join), name);

    const auto joined = JoinJournals(join, 1);
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->path, LogPath("JOINED/" + name));
    EXPECT_THAT(DataWordsIn(joined->path), ElementsAre(1, 2, 2, 4));
    EXPECT_EQ(FilesIn(LogPath()), (QStringList{"b.ws", "c.ws"}));
    EXPECT_EQ(FilesIn(LogPath("PROCESSED")), (QStringList{"a.ws", "a_2.ws", "d.ws"}));
    EXPECT_THAT(DataWordsIn(earlier), ElementsAre(20));

    EXPECT_EQ(JoinJournals(join, 1).Reason(), "Не найдено сообщений для загрузки");
}

TEST(Joining, ReportsWhatItCouldNotWriteOrMove)
{
    JournalJoin join = JournalJoin::OfFiles({WriteJournal("a.ws", "UUU", 72, 1, RecordOfDay(1))});
    join.processedFolder = LogPath("a.ws/inside a file");
    const auto joined = JoinJournals(join, 1);
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->notMoved, QStringList{"a.ws"});
    EXPECT_TRUE(joined->message.contains("Не удалось переместить"));

    std::swap(join.targetFolder, join.processedFolder);
    EXPECT_EQ(JoinJournals(join, 1).Reason(), "Не удалось создать файл");
    EXPECT_EQ(FilesIn(LogPath()), QStringList{"a.ws"});
}

} // namespace
