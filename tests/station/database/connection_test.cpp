#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/clock.h"
#include "station/database/connection.h"

#include <QDir>
#include <QFile>
#include <QTcpServer>
#include <QTcpSocket>

#include <gmock/gmock.h>

#include <csignal>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

DatabaseError ErrorOf(const std::function<void()>& work)
{
    try {
        work();
    } catch (const DatabaseError& error) {
        return error;
    }
    ADD_FAILURE() << "No error";
    return DatabaseError("");
}

class ConnectionTest : public testing::Test {
protected:
    ConnectionTest()
    {
        db.Create(platform::InstallationPath("база 1.fdb"));
        db.Execute("create table T (ID integer not null primary key, BIG bigint, NAME varchar(10), CODE char(5), "
                   "AT_TIME timestamp, BODY blob, PRICE numeric(9,2))");
        other.Open(db.Location());
    }

    void Insert(int id) { db.Execute("insert into T (ID) values (?)", {id}); }

    /// What another workstation sees.
    std::vector<int> CommittedIds()
    {
        std::vector<int> ids;
        other.ForEach("select ID from T order by ID", {}, [&](const Row& row) { ids.push_back(row.Int(0)); });
        return ids;
    }

    Database db;
    Database other;
};

TEST_F(ConnectionTest, EveryKindOfValueComesBackAsWritten)
{
    const QDateTime time(QDate(2021, 3, 3), QTime(14, 5, 9, 251));
    QByteArray body;
    for (int i = 0; i < 100'000; ++i)
        body += static_cast<char>(i);
    const char* insert = "insert into T values (?,?,?,?,?,?,?)";
    db.Execute(insert, {SqlMask(0x80000001), 20210303140509251, "д'Арк №1 ё", 'N', time, body, 12.5});
    db.Execute(insert, {"2", std::nullopt, "", {}, QDateTime(), QByteArray(), std::optional<int>()});

    const Rows rows = db.Query("select * from T order by ID");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].Mask("id"), 0x80000001);
    EXPECT_EQ(rows[0].Int64("BIG"), 20210303140509251);
    EXPECT_EQ(rows[0].Text(2), "д'Арк №1 ё");
    EXPECT_EQ(rows[0].Text("CODE"), "N");
    EXPECT_EQ(rows[0].DateTime("AT_TIME"), time);
    EXPECT_TRUE(rows[0].Bytes("BODY") == body);
    EXPECT_EQ(rows[0].Value("PRICE").ToDouble(), 12.5);
    EXPECT_EQ(rows[1].Int("BIG", -1), -1);
    EXPECT_FALSE(rows[1].IsNull("NAME"));
    EXPECT_FALSE(rows[1].DateTime("AT_TIME").isValid());
    EXPECT_THROW(rows[0].Int("BIG"), DatabaseError);
    EXPECT_THROW(rows[0].Text("ABSENT"), DatabaseError);
    EXPECT_EQ(db.QueryInt("select count(*) from T where NAME like 'д%' and AT_TIME = '2021-03-03 14:05:09.251'"), 1);
}

TEST_F(ConnectionTest, ReportsChangedRowsAndTheResultsOfProcedures)
{
    Insert(1);
    Insert(2);
    EXPECT_EQ(db.Execute("update T set NAME=?", {"x"}), 2);
    EXPECT_EQ(db.Execute("delete from T where ID=?", {3}), 0);
    EXPECT_EQ(db.QueryInt("insert into T (ID) values (?) returning ID", {3}), 3);
    db.Execute("create procedure TWICE (A integer) returns (B integer) as begin B = 2 * A; end");
    EXPECT_EQ(db.QueryRow("execute procedure TWICE(?)", {21})->Int("B"), 42);
    EXPECT_EQ(db.QueryInt("select ID from T where ID=9", {}, -1), -1);
}

TEST_F(ConnectionTest, RefusedStatementsLeaveTheTransactionUsable)
{
    Transaction transaction(db);
    Insert(1);
    EXPECT_THROW(Insert(1), DatabaseError);
    EXPECT_THAT(ErrorOf([&] { db.Execute("select * from NOWHERE"); }).what(), HasSubstr("NOWHERE"));
    EXPECT_THROW(db.Execute("update T set NAME=?", {"одиннадцать"}), DatabaseError);
    EXPECT_THROW(db.Execute("update T set NAME=?", {QString(70'000, 'x')}), DatabaseError);
    EXPECT_THROW(db.Execute("update T set ID=?", {0x80000000u}), DatabaseError);
    EXPECT_THROW(db.Execute("update T set ID=?"), DatabaseError);
    Insert(2);
    transaction.Commit();
    EXPECT_THAT(CommittedIds(), ElementsAre(1, 2));
}

TEST_F(ConnectionTest, InnerTransactionsAreSavepoints)
{
    const auto insertAndFail = [&] {
        Insert(2);
        Insert(1);
    };
    Transaction batch(db);
    Insert(1);
    EXPECT_FALSE(TryTransaction(db, insertAndFail));
    EXPECT_TRUE(TryTransaction(db, [&] { Insert(3); }));
    EXPECT_THAT(CommittedIds(), IsEmpty());
    batch.Commit();
    {
        const Transaction abandoned(db);
        EXPECT_TRUE(TryTransaction(db, [&] { Insert(4); }));
    }
    EXPECT_FALSE(db.InTransaction());
    EXPECT_THAT(CommittedIds(), ElementsAre(1, 3));
}

TEST_F(ConnectionTest, ARowBeingChangedCanBeReadButNotWritten)
{
    Insert(1);
    const Transaction transaction(db);
    db.Execute("update T set NAME='new'");
    EXPECT_TRUE(other.QueryRow("select NAME from T")->IsNull(0));
    EXPECT_TRUE(ErrorOf([&] { other.Execute("update T set NAME='mine'"); }).IsLockConflict());

    other.Open(db.Location(), {}, Database::Access::ReadOnly);
    EXPECT_THROW(other.Execute("insert into T (ID) values (2)"), DatabaseError);
}

TEST_F(ConnectionTest, KeptStatementsSurviveNestingAndDoNotBlockSchemaChanges)
{
    Insert(1);
    Insert(2);
    std::size_t pairs = 0;
    db.ForEach("select * from T", {}, [&](const Row&) { pairs += db.Query("select * from T").size(); });
    EXPECT_EQ(pairs, 4u);

    db.Execute("alter table T add EXTRA integer");
    EXPECT_TRUE(db.QueryRow("select * from T")->IsNull("EXTRA"));
    db.Execute("drop table T");
}

TEST_F(ConnectionTest, AStuckStatementIsCancelled)
{
    db.SetStatementTimeout(200ms);
    EXPECT_THAT(ErrorOf([&] {
                    db.Execute("execute block as declare N bigint = 0; begin while (true) do N = N + 1; end");
                }).what(),
                HasSubstr("cancelled"));
    db.SetStatementTimeout(Database::kDefaultStatementTimeout);
    Insert(1);
    EXPECT_THAT(CommittedIds(), ElementsAre(1));
}

TEST_F(ConnectionTest, ALostConnectionIsReportedOnceAndCanBeReopened)
{
    int losses = 0;
    db.SetLossHandler([&](const DatabaseError&) { ++losses; });
    Transaction batch(db);
    Insert(1);
    other.Execute("delete from MON$ATTACHMENTS where MON$ATTACHMENT_ID <> current_connection");
    EXPECT_TRUE(ErrorOf([&] {
                    for (int id = 2; id < 100'000; ++id)
                        Insert(id);
                }).IsConnectionLost());
    EXPECT_THROW(Insert(0), DatabaseError);
    EXPECT_TRUE(db.IsLost());
    EXPECT_EQ(losses, 1);

    db.Reopen();
    EXPECT_THROW(batch.Commit(), DatabaseError);
    Insert(7);
    EXPECT_THAT(CommittedIds(), ElementsAre(7));
}

TEST_F(ConnectionTest, TheFileIsPrivateNeverOverwrittenAndFreedByClose)
{
    const QString path = db.Location().path;
    Insert(1);
    EXPECT_FALSE(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther));
    EXPECT_FALSE(platform::IsFileUnlocked(path));
    other.Close();
    db.Close();
    EXPECT_TRUE(platform::IsFileUnlocked(path));

    EXPECT_THROW(db.Create(path), DatabaseError);
    EXPECT_THROW(db.Open(s_DBLocation::LocalFile(path + "x")), DatabaseError);
    EXPECT_FALSE(db.IsOpen());
    EXPECT_THROW(Insert(2), DatabaseError);
    other.Open(s_DBLocation::LocalFile(path));
    EXPECT_THAT(CommittedIds(), ElementsAre(1));
}

/// A write to a mapped page without a block ends the process when the disk is full.
TEST_F(ConnectionTest, TheLockFilesAreWholeAndKeepTheirRoomAfterTheClose)
{
    const QDir folder(QFile::decodeName(qgetenv("FIREBIRD_LOCK")));
    const auto room = [&folder] {
        qint64 size = 0;
        for (const QFileInfo& file : folder.entryInfoList(QDir::Files)) {
            EXPECT_GE(platform::SizeOnDisk(file.filePath()), file.size()) << qPrintable(file.fileName());
            size += platform::SizeOnDisk(file.filePath());
        }
        return size;
    };
    QFile::remove(folder.filePath("spare_room"));
    EXPECT_GT(room(), 16 << 20);
    other.Close();
    db.Close();
    EXPECT_GT(room(), 16 << 20);
}

TEST_F(ConnectionTest, TheEngineLeavesTheQuitSignalsToTheProgram)
{
    struct sigaction handling {};
    ::sigaction(SIGTERM, nullptr, &handling);
    EXPECT_EQ(handling.sa_handler, SIG_DFL);
}

TEST_F(ConnectionTest, AServerThatKeepsSilentIsNotWaitedForLong)
{
    // A listener whose backlog is full leaves further callers without an answer.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    server.pauseAccepting();
    std::vector<QTcpSocket> callers(60);
    for (auto& caller : callers)
        caller.connectToHost(server.serverAddress(), server.serverPort());

    const auto begin = std::chrono::steady_clock::now();
    const DatabaseError error = ErrorOf([&] { db.Open({"127.0.0.1", server.serverPort(), "a.fdb"}); });
    EXPECT_TRUE(error.IsConnectionLost()) << error.what();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 1min);
}

TEST(LocationTest, NamesTheServerPortAndFile)
{
    EXPECT_EQ(s_DBLocation::MakeClientLocation(" 10.0.0.1 ", 3051, " /z/base.fdb ").MakeDbName(),
              "10.0.0.1/3051:/z/base.fdb");
    EXPECT_EQ(s_DBLocation::MakeClientLocation(" ", 3051, "/z/base.fdb").MakeDbName(), "/z/base.fdb");
    EXPECT_EQ(s_DBLocation::MakeClientLocation("host", 3051, " ").MakeDbName(), "");
}

} // namespace
