#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/connect.h"
#include "station/database/message_hold.h"
#include "station/database/schema/structure_update.h"
#include "station/database/schema/tables.h"
#include "station/database/upgrade.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"

#include <QDir>

namespace {

constexpr UpgradeConsent kAgreed{{true, true, true}};
constexpr UpgradeConsent kAgreedInAHurry{{true, true, true}, true};

TEST(ConnectTest, AnEmptyInstallationGetsADatabaseThatNeedsNoUpdate)
{
    StationState state;
    ScriptedOperator ui;
    const Status connected = ConnectServerDatabase(state, ui);
    ASSERT_TRUE(connected) << connected.Reason().toStdString();
    EXPECT_FALSE(DB_NeedsStructureUpdate(state));
    EXPECT_EQ(state.m_db.QueryInt("select OPERID from OPERS"), 255);
    EXPECT_EQ(ui.openBanners, 0);
}

TEST(ConnectTest, AFileThatCannotBeOpenedIsReportedAndLeftAlone)
{
    StationState state;
    ScriptedOperator ui;
    const QString path = s_DBLocation::Default().path;
    ASSERT_TRUE(platform::CreateInstallationFolder());
    ASSERT_TRUE(platform::ReplaceFile(path, "damaged"));
    EXPECT_TRUE(ConnectServerDatabase(state, ui).Reason().startsWith("Не удалось подключиться к базе данных"));
    EXPECT_FALSE(state.m_db.IsOpen());
    EXPECT_EQ(*platform::ReadFile(path), "damaged");
}

TEST(ConnectTest, ADatabaseCopiedFromAnEarlierVersionIsNeverAnsweredWithAnEmptyOne)
{
    StationState state;
    ScriptedOperator ui;
    const QDir folder(platform::InstallationPath("BASE"));
    const QString copied = folder.filePath("ZORVAN2.FDB");
    CopyTestDatabase(copied);
    const auto countObjects = [&] {
        EXPECT_TRUE(ConnectServerDatabase(state, ui));
        return state.m_db.QueryInt("select count(*) from OBJECTS");
    };
    {
        Database old;
        old.Open(s_DBLocation::LocalFile(copied));
        old.Execute("insert into OBJECTS (NOMER, RAZDEL) values (12, 3)");
    }
    EXPECT_EQ(countObjects(), 1);
    EXPECT_FALSE(QFile::exists(copied));
    state.m_db.Close();
    ASSERT_TRUE(platform::ReplaceFile(copied, "copied later"));
    EXPECT_EQ(countObjects(), 1);
    EXPECT_TRUE(ui.WasTold("ZORVAN2.FDB")) << "Or its objects would be sought in vain";
    ASSERT_TRUE(QFile::remove(copied));
    state.m_db.Close();

    // The mark of a file of Firebird 1.5.
    const QString path = s_DBLocation::Default().path;
    const QByteArray older = platform::ReadFile(path)->replace(18, 2, QByteArray("\x0A\0", 2));
    ASSERT_TRUE(platform::ReplaceFile(path, older));
    ui.WillAnswer(Answer::Cancel);
    EXPECT_TRUE(ConnectServerDatabase(state, ui).Reason().contains("*.FBK"));
    EXPECT_TRUE(*platform::ReadFile(path) == older);
    ui.WillAnswer(Answer::Ok);
    EXPECT_EQ(countObjects(), 0);
    const QStringList aside = folder.entryList({"Zorvan2_*.fdb"});
    ASSERT_EQ(aside.size(), 1);
    EXPECT_TRUE(*platform::ReadFile(folder.filePath(aside[0])) == older);
}

class UpgradeDriverTest : public DatabaseTest {
protected:
    static constexpr int kOlderVersion = kStructureVersion - 1;

    UpgradeDriverTest()
    {
        db.Execute("insert into OBJECTS (NOMER, RAZDEL, NAME, DELETED_MARK) values (12,3,'Склад',0)");
        db.Execute("update SYS_PARAM set DB_VERSION=?", {kOlderVersion});
    }

    bool Upgrade(const UpgradeConsent& consent)
    {
        const auto ask = [&] {
            ++warnings;
            return consent;
        };
        return DB_UpdateStructure_Driver(state, ui, ask, ui.StartProgress({}).get());
    }

    static qint64 VersionOf(const QString& file)
    {
        Database other;
        other.Open(s_DBLocation::LocalFile(file));
        EXPECT_EQ(other.QueryRow("select NAME from OBJECTS")->Text(0), "Склад");
        return other.QueryInt("select DB_VERSION from SYS_PARAM");
    }

    ScriptedOperator ui;
    int warnings = 0;
    const QString live = db.Location().path;
};

TEST_F(UpgradeDriverTest, RebuildsKeepsACopyAndUpdatesOnce)
{
    ASSERT_TRUE(Upgrade(kAgreed)) << ui.questions.back().text.toStdString();
    EXPECT_EQ(VersionOf(live), kStructureVersion);
    EXPECT_EQ(VersionOf(live + "_old"), kOlderVersion);
    EXPECT_FALSE(QFile::exists(platform::InstallationPath("temp.fbk")));
    EXPECT_EQ(db.StatementTimeout(), Database::kDefaultStatementTimeout);

    EXPECT_TRUE(Upgrade(kAgreed));
    EXPECT_EQ(warnings, 1);
}

TEST_F(UpgradeDriverTest, NothingChangesWithoutAllThreeTicksOrOnAClient)
{
    EXPECT_FALSE(Upgrade({{true, false, true}, true}));
    EXPECT_TRUE(db.IsOpen());
    state.m_settings.SetWorkStation(2);
    EXPECT_TRUE(Upgrade(kAgreed));
    EXPECT_EQ(warnings, 1);
    EXPECT_EQ(VersionOf(live), kOlderVersion);
    EXPECT_FALSE(QFile::exists(live + "_old"));
}

TEST_F(UpgradeDriverTest, StopsWhenTheSafetyCopyFails)
{
    QDir().mkdir(live + "_old");
    EXPECT_FALSE(Upgrade(kAgreedInAHurry));
    EXPECT_FALSE(db.IsOpen());
    EXPECT_TRUE(ui.questions.back().text.contains("_old"));
    EXPECT_EQ(VersionOf(live), kOlderVersion);
}

TEST_F(UpgradeDriverTest, AFailedUpdateIsReportedAndLeavesTheVersionMark)
{
    db.Execute(QString("alter table SYS_PARAM add check (DB_VERSION < %1)").arg(kStructureVersion));
    EXPECT_FALSE(Upgrade(kAgreedInAHurry));
    EXPECT_EQ(ui.questions.back().caption, "Ошибка 0002 при корректировке базы");
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(VersionOf(live), kOlderVersion);
}

TEST_F(UpgradeDriverTest, TheFirstCopyIsKeptUntilAnUpdateHasSucceeded)
{
    const auto copy = [&] { return *platform::ReadFile(live + "_old"); };
    db.Execute(QString("alter table SYS_PARAM add constraint OBSTACLE check (DB_VERSION < %1)").arg(kStructureVersion));
    ASSERT_FALSE(Upgrade(kAgreedInAHurry));
    const QByteArray original = copy();

    db.Reopen();
    ASSERT_FALSE(Upgrade(kAgreed));
    EXPECT_TRUE(copy() == original);

    db.Reopen();
    db.Execute("alter table SYS_PARAM drop constraint OBSTACLE");
    ASSERT_TRUE(Upgrade(kAgreedInAHurry));
    EXPECT_TRUE(copy() == original);

    ASSERT_TRUE(DB_SafetyCopyBeforeUpgrade(state, ui, Rebuild::Skip));
    EXPECT_EQ(VersionOf(live + "_old"), kStructureVersion);
}

TEST_F(UpgradeDriverTest, ADatabaseThatAnEarlierUpgradeLeftWithoutGroupsGetsThem)
{
    db.Execute("update SYS_PARAM set DB_VERSION=?", {kStructureVersion});
    db.Execute("delete from OBJ_GROUPS");
    ASSERT_TRUE(Upgrade({}));
    EXPECT_EQ(db.QueryInt("select count(*) from OBJ_GROUPS where GROUP1_255=1 and DEST_WS='1|'"), 1);
}

TEST_F(UpgradeDriverTest, EachStartAddsNewMessageTypesAndChangesNoOther)
{
    db.Execute("update SYS_PARAM set DB_VERSION=?", {kStructureVersion});
    db.Execute("update MESS_TYPES set MESS_TEXT='Ours', IS_QUIT=0 where MESS_TYPE=82");
    db.Execute("delete from MESS_TYPES where MESS_TYPE=80");
    ASSERT_TRUE(Upgrade({}));
    EXPECT_EQ(db.QueryInt("select count(*) from MESS_TYPES where MESS_TYPE=82 and MESS_TEXT='Ours' and IS_QUIT=0"), 1);
    EXPECT_EQ(db.QueryInt("select count(*) from MESS_TYPES where MESS_TYPE=80 and IS_QUIT=1"), 1);
}

TEST_F(UpgradeDriverTest, ACurrentDatabaseGetsWhatItLacksAndKeepsItsRows)
{
    db.Execute("update SYS_PARAM set DB_VERSION=?", {kStructureVersion});
    const auto countIndices = [&] { return db.QueryInt("select count(*) from RDB$INDICES"); };
    const qint64 indices = countIndices();
    for (const char* change : {
             "drop index IX_MLOG_ID_DESC",
             "drop index PK_MESS_LOG",
             "drop index PK_OBJECTS",
             "insert into MESS_LOG (MESSAGE_ID, MESS_COMMENT) values (7, 'a')",
             "insert into MESS_LOG (MESSAGE_ID, MESS_COMMENT) values (7, 'b')",
             "create or alter procedure pr_INS_INTO_MESSLOG_GET_ID as begin end",
             "drop procedure pr_SHOWLOG_GET_MESSAGES",
             "drop procedure pr_SHOWLOG_GET_NEW_COUNT",
             "alter table MESS_LOG drop TYPEFOR_CLIENTFILTER",
         })
        db.Execute(change);

    ASSERT_TRUE(Upgrade({}));
    EXPECT_EQ(warnings, 0);
    EXPECT_TRUE(ui.WasTold("PK_MESS_LOG")) << "Two rows have one id";
    EXPECT_EQ(countIndices(), indices - 1);
    const SqlParams row(JournalWrittenColumns().size());
    EXPECT_GT(
        db.QueryInt(
            QString("select MESSAGE_ID_RETURNNEW from pr_INS_INTO_MESSLOG_GET_ID(%1)").arg(SqlPlaceholders(row.size())),
            row),
        0);
    EXPECT_EQ(db.QueryInt("select count(*) from MESS_LOG"), 3);

    // From then on nothing differs.
    db.Execute("delete from MESS_LOG");
    ASSERT_TRUE(Upgrade({}));
    db.Execute("create exception CHANGED 'changed'");
    db.Execute("create trigger NO_CHANGE before any ddl statement as begin exception CHANGED; end");
    const std::size_t notices = ui.Notices().size();
    ASSERT_TRUE(Upgrade({}));
    EXPECT_EQ(ui.Notices().size(), notices) << ui.NoticeTexts().last().toStdString();
}

TEST_F(UpgradeDriverTest, AColumnOfACurrentDatabaseMayHaveItsFormerName)
{
    db.Execute("update SYS_PARAM set DB_VERSION=?", {kStructureVersion});
    DB_StoredProcedureNames(db);
    for (const char* change : {
             "alter table OBJECTS alter M_BIS_J_SERIES to M_BIS_ZH_SERIES",
             "update OBJECTS set M_BIS_ZH_SERIES = 1",
             "create or alter procedure pr_GET_LASTCHA_OBJECTZ returns (SERIES smallint) as "
             "begin for select M_BIS_ZH_SERIES from OBJECTS into :SERIES do suspend; end",
         })
        db.Execute(change);
    ASSERT_TRUE(Upgrade({}));
    EXPECT_TRUE(ui.Notices().empty());
    EXPECT_EQ(db.QueryInt("select M_BIS_J_SERIES from pr_GET_LASTCHA_OBJECTZ(-1)"), 1);
}

TEST_F(UpgradeDriverTest, AVersionMarkThatDoesNotHoldIsReported)
{
    db.Execute("create trigger KEEP_VERSION for SYS_PARAM before update as begin new.DB_VERSION = old.DB_VERSION; end");
    EXPECT_FALSE(Upgrade(kAgreedInAHurry));
    EXPECT_EQ(ui.questions.back().caption, "Ошибка 0003 при корректировке базы");
    EXPECT_EQ(ui.questions.back().severity, Severity::Error);
}

TEST_F(UpgradeDriverTest, AProcedureThatCannotBeEmptiedStopsTheUpdateAtOnce)
{
    db.Execute("create view LAST_ID as select NEW_MESS_ID from pr_GET__GENERATORz");
    EXPECT_FALSE(Upgrade(kAgreedInAHurry));
    EXPECT_EQ(ui.questions.back().caption, "Ошибка 0001 при корректировке базы");
    EXPECT_EQ(VersionOf(live), kOlderVersion);
}

TEST_F(UpgradeDriverTest, TheStationWorksUntilNoOtherWorkstationHasTheFileOpen)
{
    Database client;
    client.Open(db.Location());
    ui.WillAnswer(Answer::Ok);
    ui.WillAnswer(Answer::Cancel);
    EXPECT_FALSE(DB_SafetyCopyBeforeUpgrade(state, ui));
    EXPECT_EQ(ui.questions.size(), 2u);
    EXPECT_TRUE(db.IsOpen());

    ui.WillAnswer(Answer::Ok);
    ui.whileAsking = [&] {
        EXPECT_FALSE(MessageHold::IsHeld(state));
        EXPECT_EQ(db.QueryInt("select count(*) from OBJECTS"), 1);
        client.Close();
    };
    EXPECT_TRUE(DB_SafetyCopyBeforeUpgrade(state, ui, Rebuild::Skip));
    EXPECT_EQ(VersionOf(live + "_old"), kOlderVersion);
}

} // namespace
