#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/backup/backup_commands.h"
#include "station/database/backup/database_files.h"
#include "station/database/backup/reserve_copy.h"
#include "station/database/connect.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/station/validation_report.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QDir>
#include <QProcess>
#include <QScopeGuard>

#include <gmock/gmock.h>

using platform::InstallationPath;
using testing::ElementsAre;

namespace {

class BackupTest : public DatabaseTest {
protected:
    BackupTest() { AddObject(); }

    void AddObject() { db.Execute("insert into OBJECTS (NOMER, RAZDEL, NAME) values (?,1,'Склад')", {++objects}); }

    static qint64 ObjectsIn(const QString& file)
    {
        Database copy;
        copy.Open(s_DBLocation::LocalFile(file));
        return copy.QueryInt("select count(*) from OBJECTS where NAME='Склад'");
    }

    static AskFileName Picks(QStringList names)
    {
        return [names](const FileRequest&) mutable { return names.isEmpty() ? QString() : names.takeFirst(); };
    }

    int objects = 0;
    ScriptedOperator ui;
    const QString live = db.Location().path;
    const QString backup = InstallationPath("архив; 'x'.fbk");
};

TEST_F(BackupTest, ABackupOfTheOpenDatabaseRestoresIntoAnotherFile)
{
    const QString other = InstallationPath("other.fdb");
    ASSERT_TRUE(DB_ArchiveWithDialogs(ui, Picks({live, backup})));
    AddObject();
    EXPECT_TRUE(DB_RestoreWithDialogs(state, ui, Picks({backup, other}), [] { FAIL(); }));

    EXPECT_EQ(ObjectsIn(other), 1);
    EXPECT_TRUE(ui.questions.empty());
    for (const QString& file : {backup, other})
        EXPECT_FALSE(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther));
}

TEST_F(BackupTest, RestoringOverTheLiveDatabaseNeedsConsentAndStopsTheStation)
{
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    AddObject();
    const auto stop = [&] { db.Close(); };
    ui.WillAnswer(Answer::Cancel);
    ui.WillAnswer(Answer::No);
    EXPECT_FALSE(DB_RestoreWithDialogs(state, ui, Picks({backup, live, live}), stop));
    EXPECT_EQ(ui.questions.size(), 2u);
    EXPECT_TRUE(db.IsOpen());

    ui.WillAnswer(Answer::Yes);
    EXPECT_TRUE(DB_RestoreWithDialogs(state, ui, Picks({backup, live}), stop));
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(ObjectsIn(live), 1);
}

TEST_F(BackupTest, ADatabaseBehindALinkIsRestoredWhereItLies)
{
    const QString elsewhere = InstallationPath("other disk.fdb");
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    AddObject();
    db.Close();
    ASSERT_TRUE(QFile::rename(live, elsewhere) && QFile::link(elsewhere, live));

    ASSERT_TRUE(DB_GbakRestore(backup, live));
    EXPECT_TRUE(QFileInfo(live).isSymLink());
    EXPECT_EQ(ObjectsIn(elsewhere), 1);
}

TEST_F(BackupTest, ABackupWhoseMetadataAreInWindows1251IsRestored)
{
    const QString other = InstallationPath("other.fdb");
    db.Execute("comment on table OBJECTS is 'Qwertz'");
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    QByteArray content = *platform::ReadFile(backup);
    ASSERT_TRUE(content.contains("Qwertz"));
    ASSERT_TRUE(platform::ReplaceFile(backup, content.replace("Qwertz", ToCp1251("Склады"))));

    const Status restored = DB_GbakRestore(backup, other);
    ASSERT_TRUE(restored) << restored.Reason().toStdString();
    EXPECT_EQ(ObjectsIn(other), 1);
}

TEST_F(BackupTest, ARestoredDatabaseHasNoMandatoryColumns)
{
    const QString other = InstallationPath("other.fdb");
    db.Execute("create table T (TOWN varchar(5) not null)");
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    ASSERT_TRUE(DB_GbakRestore(backup, other));
    Database copy;
    copy.Open(s_DBLocation::LocalFile(other));
    EXPECT_NO_THROW(copy.Execute("insert into T values (null)"));
}

TEST_F(BackupTest, WhatSqlTheDatabaseHoldsWritesNoFileElsewhere)
{
    const QString anything = InstallationPath("anything");
    const QString accomplice = CopyTestDatabase(InstallationPath("BASE/accomplice.fdb"));
    // Building the index runs the function.
    db.Execute(QString("create function F (N integer) returns integer deterministic as begin "
                       "if (exists(select 1 from OPERS where NAME='now')) then "
                       "execute statement 'create shadow 1 ''%1''' on external '%2' as user 'SYSDBA'; "
                       "return N; end")
                   .arg(anything, accomplice));
    db.Execute("create index IX_F on OBJECTS computed by (F(NOMER))");
    db.Execute("update OPERS set NAME='now'");

    ASSERT_TRUE(DB_GbakBackup(live, backup));
    EXPECT_FALSE(DB_GbakRestore(backup, InstallationPath("other.fdb")));
    EXPECT_FALSE(QFile::exists(anything));
}

TEST_F(BackupTest, NoBackupOrRestoreStartsOnceALibraryOfTheStationHasBeenReplaced)
{
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    QFile library(InstallationPath("libEngine12.so"));
    ASSERT_TRUE(library.open(QIODevice::ReadWrite) && library.resize(1) && library.map(0, 1));
    ASSERT_TRUE(QFile::remove(library.fileName()));
    EXPECT_FALSE(DB_GbakBackup(live, backup));
    EXPECT_FALSE(DB_RestoreWithDialogs(state, ui, Picks({backup, InstallationPath("other.fdb")}), {}));
}

TEST_F(BackupTest, NoFailureCostsTheLiveData)
{
    ASSERT_TRUE(DB_GbakBackup(live, backup));
    AddObject();
    EXPECT_FALSE(DB_GbakRestore(backup, live)) << "in use";
    EXPECT_FALSE(DB_GbakBackup(backup, InstallationPath("x.fbk"))) << "not a database";
    db.Close();
    EXPECT_FALSE(DB_GbakBackup(live, live));
    {
        const auto restorePath = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
        qputenv("PATH", "/nonexistent");
        EXPECT_TRUE(DB_GbakRestore(backup, live).Reason().contains("gbak"));
    }
    ASSERT_TRUE(QFile::resize(backup, QFileInfo(backup).size() / 2));
    EXPECT_FALSE(DB_GbakRestore(backup, live)) << "cut";

    EXPECT_EQ(ObjectsIn(live), 2);
    EXPECT_THAT(QFileInfo(live).dir().entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                ElementsAre("Zorvan2.fdb"));
}

class ReserveCopyTest : public BackupTest {
protected:
    ReserveCopyTest()
    {
        folder.mkpath(".");
        for (const QString& name : oldCopies)
            EXPECT_TRUE(platform::ReplaceFile(folder.filePath(name), "old"));
        state.m_settings.m_rescopy_bOn = true;
        state.m_settings.m_rescopy_byMaxNumOfFiles = 2;
        state.m_settings.m_rescopy_csPathTo__ = R"(C:\ZORVAN2\copies\)";
        clock.SetWallTime(QDateTime(QDate(2030, 5, 6), QTime(14, 37, 12)));
        QObject::connect(&copier, &ReserveCopier::Failed, [this](const QString& reason) { failures << reason; });
    }

    TestClock clock;
    const QDir folder{InstallationPath("copies")};
    const QStringList oldCopies{"Zorvan2.fdb#2020y", "Zorvan2.fdb#2021y"};
    QStringList failures;
    ReserveCopier copier{state};
};

TEST_F(ReserveCopyTest, TheCopyAtTheFullHourIsSoundThoughRowsKeepArriving)
{
    copier.Schedule();
    clock.Advance(22min + 47s);
    copier.CopyIfDue();
    EXPECT_FALSE(copier.IsBusy());
    clock.Advance(1s);
    copier.CopyIfDue();
    while (copier.IsBusy()) {
        AddObject();
        QCoreApplication::processEvents();
    }

    const QString name = "Zorvan2.fdb#2030y_05m_06d_15h_00m_00s";
    EXPECT_EQ(failures.join('\n'), "");
    EXPECT_EQ(folder.entryList(QDir::Files).join(' '), oldCopies[1] + ' ' + name);
    EXPECT_EQ(state.m_settings.m_nextReserveCopy.time(), QTime(16, 0));
    EXPECT_GE(ObjectsIn(folder.filePath(name)), 1);
    EXPECT_EQ(ObjectsIn(live), objects);

    QProcess gfix;
    gfix.setProcessChannelMode(QProcess::MergedChannels);
    gfix.start("gfix", {"-user", "SYSDBA", "-v", "-full", folder.filePath(name)});
    ASSERT_TRUE(gfix.waitForFinished());
    EXPECT_EQ(WithoutValidationWarnings(gfix.readAll()), "");
}

TEST_F(ReserveCopyTest, AFailureIsAnnouncedAndKeepsTheOldCopies)
{
    // A folder in the place of the new copy makes the very last step fail.
    folder.mkdir("Zorvan2.fdb#2030y_05m_06d_14h_37m_12s");
    const QString withoutRoom = "/proc";
    for (const QString& target : {QString(), InstallationPath("unmounted/disk"), withoutRoom, folder.path()}) {
        state.m_settings.m_rescopy_csPathTo__ = target;
        copier.CopyNow();
        ASSERT_TRUE(WaitFor([&] { return !copier.IsBusy(); }));
    }
    ASSERT_EQ(failures.size(), 4);
    EXPECT_TRUE(failures[2].contains("нет места"));
    EXPECT_EQ(folder.entryList(QDir::Files).join(' '), oldCopies.join(' '));
    EXPECT_EQ(db.QueryInt("select MON$BACKUP_STATE from MON$DATABASE"), 0);
}

TEST_F(ReserveCopyTest, CopiesGoOnAfterTheClockWasSetBackAndClearAwayTheDraftOfAKilledOne)
{
    const QString leftOver = ".unfinished-Zorvan2.unfinished#aB3dE6";
    const QString backupUnderWay = ".unfinished-base.fbk#aB3dE6";
    ASSERT_TRUE(folder.mkdir(leftOver) && folder.mkdir(backupUnderWay));
    ASSERT_TRUE(platform::ReplaceFile(folder.filePath(leftOver + "/draft"), "half a database"));
    ASSERT_TRUE(platform::ReplaceFile(folder.filePath("Zorvan2.fdb#2030y"), "older than it looks"));
    copier.Schedule();

    clock.SetWallTime(QDateTime(QDate(2029, 5, 6), QTime(14, 59)));
    copier.CopyIfDue();
    clock.Advance(1min);
    copier.CopyIfDue();
    ASSERT_TRUE(WaitFor([&] { return !copier.IsBusy(); }));
    EXPECT_THAT(folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                testing::UnorderedElementsAre(backupUnderWay, oldCopies[1], "Zorvan2.fdb#2029y_05m_06d_15h_00m_00s"));
}

TEST_F(ReserveCopyTest, ACopyIsToldOfWhenItHangsAndNotAtASecondClick)
{
    copier.CopyNow(); // Its end would take an event loop.
    copier.CopyNow();
    clock.Skip(1h);
    copier.CopyIfDue();
    EXPECT_EQ(failures.size(), 0);
    clock.Skip(1h);
    copier.CopyIfDue();
    EXPECT_EQ(failures.size(), 1);
}

TEST_F(ReserveCopyTest, OnlyTheServerCopiesAndOnlyWhenSwitchedOn)
{
    state.m_settings.SetWorkStation(2);
    copier.CopyNow();
    state.m_settings.SetWorkStation(1);
    state.m_settings.m_rescopy_bOn = false;
    copier.CopyNow();
    EXPECT_FALSE(copier.IsBusy());
}

TEST_F(BackupTest, TheNextStartEndsACopyThatACrashInterrupted)
{
    db.Execute("alter database begin backup");
    AddObject();
    db.Close();
    ASSERT_TRUE(ConnectServerDatabase(state, ui));
    EXPECT_FALSE(QFile::exists(live + ".delta"));
    EXPECT_EQ(ObjectsIn(live), 2);
}

} // namespace
