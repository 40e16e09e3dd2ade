#include "platform/storage/files.h"
#include "station/core/records/mess_filter.h"
#include "station/core/rights/password_hash.h"
#include "station/database/schema/schema_operations.h"
#include "tests/station/database/schema/schema_fixture.h"

#include <QDir>

namespace {

/// The five tables that every version has had, in their earliest shape.
class OldDatabase : public BareDatabaseTest {
protected:
    OldDatabase()
    {
        Run({"create table MESS_LOG (MESSAGE_ID integer not null primary key, QUIT_DATE timestamp, IS_QUITED smallint, "
             "AUTO_QUITED smallint, DATA32_DATCH_TAGPID integer, WORKSTATION smallint)",
             "create table OBJECTS (NOMER smallint, RAZDEL smallint, TEST_INT smallint, TELEPHONE varchar(20), "
             "OBJ_IS_DELETED integer, PICTURE blob)",
             "create table MESS_TYPES (MESS_TYPE smallint default 0 not null, MESS_SOUND_BODY blob default 'x')",
             "create table OPERS (NAME varchar(30))",
             "create table OBJECT_TYPES (OBJECT_TYPE smallint, OBJECT_NAME varchar(50))",
             "insert into OBJECTS (NOMER, RAZDEL, TEST_INT, PICTURE) values (12, 3, 180, 'picture')"});
    }

    bool Has(const QString& table, const QString& column) { return DB_FieldExists(m_db, table, column); }
};

TEST_F(OldDatabase, GetsTheKeyOfItsObjectsUnlessOneIsThereTwice)
{
    Run({"insert into OBJECTS (NOMER, RAZDEL) values (12, 3)"});
    Upgrade();
    EXPECT_EQ(Select("select count(*) from OBJECTS"), "2");
    EXPECT_FALSE(DB_IndexExists(m_db, "PK_OBJECTS"));

    Run({"delete from OBJECTS where TEST_INT is null"});
    Upgrade();
    EXPECT_TRUE(DB_IndexExists(m_db, "PK_OBJECTS"));
    EXPECT_EQ(Select("select count(*) from OBJECTS"), "1");
}

TEST_F(OldDatabase, KeepsItsJournalAndContinuesItsIds)
{
    Run({"create trigger MESS_LOG_BI for MESS_LOG before insert as begin new.WORKSTATION = 1; end",
         "create procedure pr_ADDPULTOBJECT as begin update MESS_LOG set WORKSTATION = 1; end",
         "create table NOTES (ID integer references MESS_LOG)", "create table MESS_LOG_W5 (ID integer)",
         "insert into MESS_LOG values (-5, null, 0, 0, 0, 0)", "insert into MESS_LOG values (1, null, 0, 1, 1130, 0)",
         "insert into MESS_LOG values (2, null, 0, 0, 0, 0)",
         "insert into MESS_LOG values (3, '2020-01-01', 1, 0, 0, 0)",
         "insert into MESS_LOG values (2147483647, null, 1, 0, 0, 0)"});

    Upgrade();

    m_db.Execute("insert into MESS_LOG (MESSAGE_ID) values (gen_id(NEW_MESS_ID, 1))");
    EXPECT_EQ(Select("select MESSAGE_ID, QUIT_REASON, TAGPOINTID32 from MESS_LOG order by 1"),
              "1|2|1130; 2|4|0; 3|1|0; 2147483647|0|0; 2147483648|0|NULL");
    EXPECT_FALSE(Has("MESS_LOG", "WORKSTATION"));
    EXPECT_FALSE(DB_TableExists(m_db, "mess_log_w5"));
}

TEST_F(OldDatabase, ConvertsItsObjects)
{
    for (const QString day : {"BUDN", "SUBB", "VOSK", "PRAZ"}) {
        for (const QString field : {"H1", "M1", "H2", "M2", "ON"})
            m_db.Execute(QString("alter table OBJECTS add TT_%1_%2 smallint").arg(day, field));
    }
    Run({"alter table OBJECTS add TIMETABL_INT smallint",
         "update OBJECTS set TIMETABL_INT = 30, TT_BUDN_ON = 1, TT_BUDN_H1 = 8, TT_BUDN_M1 = 30, TT_BUDN_H2 = 19, "
         "TT_SUBB_H1 = 25, TT_SUBB_M1 = 61, TT_PRAZ_ON = 1",
         "insert into OBJECTS (NOMER, RAZDEL, OBJ_IS_DELETED) values (13, 1, 1)",
         "create table OBJZ_DATA (NOMER smallint, RAZDEL smallint, USERS_NAMES varchar(500))",
         "insert into OBJZ_DATA values (12, 3, '2|5|Иванов|7|д''Арк|')",
         "create table OBJZ_ADDEVE (NOMER smallint, RAZDEL smallint, ADDEVENTZ varchar(500))",
         "insert into OBJZ_ADDEVE values (12, 3, '1|0|1|2|Дверь~Закрыта|')",
         "insert into OBJZ_ADDEVE values (12, 17, '1|0|1|2|Окно|')",
         "create table OBJECTS_4P2 (NOMER smallint, RAZDEL smallint, F_4P2 varchar(100))",
         "insert into OBJECTS_4P2 values (12, 3, 'codes')", "insert into OBJECTS_4P2 values (12, 3, 'codes')",
         "create table OBJZ_SMSR5T (NOMER smallint, RAZDEL smallint, SMSR5T_TEXT varchar(255))",
         "insert into OBJZ_SMSR5T values (12, 3, 'text')"});

    Upgrade();

    EXPECT_EQ(Select("select NOMER, DELETED_MARK, TEST_INT, F_4P2, SMSR5T_F_TEXT, SMSR5T_A_ON, TT_05_ONZNVH1M1H2M2, "
                     "TT_06_ONZNVH1M1H2M2, TT_HD_ONZNVH1M1H2M2 from pr_GET_LASTCHA_OBJECTZ(-1)"),
              "12|0|180|codes|text|1|103008301900|3023590000|103000000000; "
              "13|1|NULL|NULL|NULL|NULL|200000000|200000000|200000000");
    EXPECT_EQ(Select("select UID_IN_DEVICE, USERNUM_FORDEV, NAME from RESPONSIBLE_PERSON order by 1"),
              "0|5|Иванов; 1|7|д'Арк");
    EXPECT_EQ(Select("select * from OBJZ_ADD_EVE_NEW"), "12|3|1|Дверь|2|1|Закрыта|3|0");
    EXPECT_EQ(*platform::ReadFile(platform::InstallationPath("PICT/N00012_R03_#00")), "picture");
    EXPECT_EQ(Select("select count(PICTURE) from OBJECTS"), "0");
    EXPECT_FALSE(Has("OBJECTS", "TIMETABL_INT") || Has("OBJECTS", "TELEPHONE") || Has("OBJECTS", "OBJ_IS_DELETED") ||
                 DB_TableExists(m_db, "OBJECTS_4P2"));

    Run({"update OBJECTS set TEST_INT = 65000", "update OBJZ_ADD_EVE_NEW set BREAK_TEXT = 'edited'"});
    Upgrade();
    EXPECT_EQ(Select("select BREAK_TEXT from OBJZ_ADD_EVE_NEW"), "edited");
    EXPECT_EQ(Select("select count(*) from RESPONSIBLE_PERSON"), "2");
}

TEST_F(OldDatabase, GetsTheGroupsOfItsObjectsAndAnObjectTypeUnlessItHasItsOwn)
{
    Run({"alter table OBJECTS add WORKSTATION smallint",
         "insert into OBJECTS (NOMER, RAZDEL, WORKSTATION) values (13, 1, 4)",
         "insert into OBJECTS (NOMER, RAZDEL, WORKSTATION) values (14, 1, 200)"});
    Upgrade();
    EXPECT_EQ(Select("select GROUP1_255, DEST_WS from OBJ_GROUPS order by 1"), "1|1|; 4|1|; 50|1|");
    EXPECT_EQ(Select("select OBJECT_TYPE from OBJECT_TYPES"), "1");

    Run({"delete from OBJ_GROUPS where GROUP1_255 <> 4", "update OBJECT_TYPES set OBJECT_TYPE = 7"});
    Upgrade();
    EXPECT_EQ(Select("select GROUP1_255 from OBJ_GROUPS"), "4");
    EXPECT_EQ(Select("select OBJECT_TYPE from OBJECT_TYPES"), "7");
}

TEST_F(OldDatabase, KeepsWhatItCannotReadAndALaterUpdateSparesTheEditsMadeSince)
{
    Run({"create table OBJZ_DATA (NOMER smallint, RAZDEL smallint, USERS_NAMES varchar(500))",
         "insert into OBJZ_DATA values (12, 3, '2|31|A|7|B|')", "insert into OBJZ_DATA values (13, 1, '3|5|C|7|D|')",
         "insert into OBJZ_DATA values (14, 1, '0|')", "insert into OBJECTS (NOMER, RAZDEL) values (13, 1)",
         "create table OBJZ_ADDEVE (NOMER smallint, RAZDEL smallint, ADDEVENTZ varchar(500))",
         "insert into OBJZ_ADDEVE values (12, 3, '1|0|1|2|Дверь|')",
         "insert into OBJZ_ADDEVE values (15, 1, '1|0|1|2|Окно|junk')", "insert into OBJZ_ADDEVE values (14, 1, '0|')",
         "create table POINTID_STANDART (DEVTYPE smallint, TAG_PID_CODE integer, NEEDQUIT smallint, COLOR_INDX smallint, "
         "SOUND_ON smallint, ACTION_PID integer, TEXT_1_2 varchar(300))",
         "insert into POINTID_STANDART values (100, 3, 1, 1, null, 0, 'no sound flag')"});

    Upgrade();

    EXPECT_EQ(Select("select USERNUM_FORDEV, NAME from RESPONSIBLE_PERSON order by 2"), "31|A; 7|B");
    EXPECT_EQ(Select("select USERS_NAMES from OBJZ_DATA where NOMER = 13"), "3|5|C|7|D|");
    EXPECT_EQ(Select("select TEXT_1_2 from POINTID_STANDART"), "no sound flag");
    for (const char* told : {"13/1", "15/1", "POINTID_STANDART"})
        EXPECT_TRUE(m_notices.first().contains(told)) << told;
    EXPECT_FALSE(m_notices.first().contains("14/1"));

    Run({"update RESPONSIBLE_PERSON set NAME = 'edited' where NAME = 'A'",
         "update OBJZ_ADD_EVE_NEW set BREAK_TEXT = 'edited'"});
    Upgrade();
    EXPECT_EQ(Select("select NAME from RESPONSIBLE_PERSON order by UID_IN_DEVICE"), "edited; B");
    EXPECT_EQ(Select("select BREAK_TEXT from OBJZ_ADD_EVE_NEW"), "edited");
}

TEST_F(OldDatabase, ConvertsItsReferenceTables)
{
    Run({"create table POINTID_ALT (DEVTYPE smallint, TAG_PID_CODE integer, TEXT_1_2 varchar(255), IS_DELETED smallint)",
         "insert into POINTID_ALT values (100, 1, 'kept', 1)",
         "create table POINTID_STANDART (DEVTYPE smallint, TAG_PID_CODE integer, NEEDQUIT smallint, COLOR_INDX smallint, "
         "SOUND_ON smallint, ACTION_PID integer, TEXT_1_2 varchar(300))",
         "insert into POINTID_STANDART values (100, 1, 0, 1, 0, 0, 'ignored')",
         "insert into POINTID_STANDART values (0, 2, 0, 1, 0, 0, 'ignored')",
         "insert into POINTID_STANDART values (100, 3, 0, 1, 0, 0, 'replaced')",
         "insert into POINTID_STANDART values (100, 3, 5, 1, 0, 0, rpad('it''s', 300, '.'))",
         "insert into MESS_TYPES values (80, '123456789')"});

    Upgrade();

    EXPECT_EQ(Select("select TAG_PID_CODE, DELETED_MARK, NEEDQUIT, left(TEXT_1_2, 4), char_length(TEXT_1_2) "
                     "from POINTID_ALT where DEVTYPE in (0, 100) order by 1"),
              "1|1|NULL|kept|4; 3|0|1|it's|255");
    EXPECT_FALSE(DB_TableExists(m_db, "POINTID_STANDART"));
    EXPECT_EQ(Select("select MESS_TYPE, MESS_ORIG_SOUND_BODY_SIZE, MESS_ORIG_SOUND_BODY_CRC16, MESS_ORIG_SOUND_EXT "
                     "from MESS_TYPES where MESS_SOUND_BODY is not null"),
              "80|9|12739|wav");
}

TEST_F(OldDatabase, KeepsTheAcknowledgementsThatAStationHasAskedForAndNamesWhatItLoses)
{
    Run({"alter table MESS_TYPES add MESS_TEXT varchar(100), add DEF_MESS_TEXT varchar(100), add IS_QUIT smallint, "
         "add DEF_IS_QUIT smallint",
         "insert into MESS_TYPES values (9, null, 'a', 'a', 1, 0)",
         "insert into MESS_TYPES values (5, null, 'a', 'a', 1, 1)",
         "insert into MESS_TYPES values (80, null, 'a', 'a', 0, 1)",
         "insert into MESS_TYPES values (517, null, 'Ours', 'a', 0, 0)", "create table HOLIDAYS (H date)",
         "insert into HOLIDAYS values ('2020-01-01')", "alter table OBJECTS add M_BIS_ZH_SERIES smallint default 0",
         "update OBJECTS set M_BIS_ZH_SERIES = 1"});

    Upgrade();

    EXPECT_EQ(
        Select("select MESS_TYPE, IS_QUIT, DEF_IS_QUIT from MESS_TYPES where MESS_TYPE in (9, 80, 517) order by 1"),
        "9|1|0; 80|1|1; 517|0|0");
    EXPECT_EQ(Select("select count(*) from HOLIDAYS"), "1");
    const QString told = m_notices.join('\n');
    EXPECT_TRUE(told.contains("80: ") && told.contains("517: \"Ours\"") && told.contains("HOLIDAYS"));
    EXPECT_TRUE(told.contains("\n5: ")) << "An acknowledgement that is no default any more";
    EXPECT_EQ(Select("select M_BIS_J_SERIES from pr_GET_LASTCHA_OBJECTZ(-1)"), "1");

    m_notices.clear();
    Upgrade();
    EXPECT_EQ(Select("select IS_QUIT, DEF_IS_QUIT from MESS_TYPES where MESS_TYPE = 9"), "1|0");
    EXPECT_FALSE(m_notices.join('\n').contains("517: "));
}

TEST_F(OldDatabase, LetsContactIdThroughTheMailFiltersThatAreOn)
{
    Run({"insert into OBJECTS (NOMER, RAZDEL) values (13, 1)"});
    // The earliest versions had the second table. It is moved once the first is empty.
    for (const char* table : {"OBJZ_FEEDBACK", "OBJECTS_FEEDBACK"}) {
        for (const char* statement :
             {"recreate table %1 (NOMER smallint, RAZDEL smallint, FBCK_FLAGS32 integer, "
              "FBCK_M_CS_FILTERFORMAIL_2 varchar(426))",
              "insert into %1 values (12, 3, 0x2100, 'x01xL0xS3')", "insert into %1 values (13, 1, 0x2000, 'x01')"})
            m_db.Execute(QString(statement).arg(table));

        Upgrade();

        const Row row = *m_db.QueryRow("select * from OBJZ_FEEDBACK where NOMER = 12");
        EXPECT_TRUE(
            MessFilter_ParseTexts({row.Text("FBCK_M_CS_FILTERFORMAIL_2_N"), row.Text("FBCK_M_CS_FILTERFORMAIL_2_L")}) ==
            MessFilter_ParseTexts({"x01x5DxL0xS3"}))
            << table;
        EXPECT_TRUE(row.IsNull("FBCK_M_CS_FILTERFORMAIL_1_N"));
        EXPECT_EQ(Select("select NOMER from OBJECTS where LASTCHANGETIME_UTC > 0"), "12");
        m_db.Execute("delete from OBJZ_FEEDBACK");
    }
}

TEST_F(OldDatabase, KeepsWhatCouldNotBeCopiedAndSaysSo)
{
    QDir(platform::InstallationPath("PICT")).removeRecursively();
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath("PICT"), "a file in the folder's place"));
    Run({"create table OBJZ_DATA (NOMER smallint, RAZDEL smallint, USERS_NAMES varchar(500))",
         "insert into OBJZ_DATA values (12, 3, '2|5|A|7|Too long|')",
         "create table RESPONSIBLE_PERSON (NAME varchar(4), UID_IN_DEVICE integer, NOMER integer, RAZDEL integer)",
         "insert into RESPONSIBLE_PERSON values ('Kept', 0, 1, 1)", "create table OBJZ_ADDEVE (NOMER smallint)",
         "create table POINTID_STANDART (DEVTYPE smallint)", "create table OBJECTS_FEEDBACK (NOMER smallint)",
         "insert into OBJECTS_FEEDBACK values (12)",
         "create table OBJZ_SMSR5T (NOMER smallint, RAZDEL smallint, SMSR5T_TEXT varchar(300))",
         "insert into OBJZ_SMSR5T values (12, 3, rpad('', 300, '.'))"});

    Upgrade();

    EXPECT_EQ(Select("select NAME from RESPONSIBLE_PERSON"), "Kept");
    EXPECT_EQ(Select("select USERS_NAMES from OBJZ_DATA"), "2|5|A|7|Too long|");
    EXPECT_EQ(Select("select PICTURE from OBJECTS"), "picture");
    EXPECT_EQ(Select("select * from OBJECTS_FEEDBACK"), "12");
    EXPECT_TRUE(Has("POINTID_STANDART", "DEVTYPE") && Has("OBJZ_SMSR5T", "SMSR5T_TEXT"));
    EXPECT_FALSE(Has("OBJZ_ADDEVE", "WASCONVERTEDTONEW"));
    for (const char* source :
         {"OBJZ_ADDEVE", "USERS_NAMES", "POINTID_STANDART", "SMSR5T_TEXT", "OBJECTS_FEEDBACK", "PICTURE"})
        EXPECT_TRUE(m_notices.first().contains(source)) << source;
}

TEST_F(OldDatabase, AFailedCopyOfDeletionFlagsStopsTheUpdateAndIsRepeated)
{
    m_db.Execute("update OBJECTS set OBJ_IS_DELETED = 100000");
    EXPECT_THROW(Upgrade(), DatabaseError);

    m_db.Execute("update OBJECTS set OBJ_IS_DELETED = 1");
    Upgrade();
    EXPECT_EQ(Select("select DELETED_MARK from OBJECTS"), "1");
}

TEST_F(BareDatabaseTest, ANewColumnThatAPowerCutLeftUnfilledIsFilledByTheNextRunOnly)
{
    const auto update = [&](void (*fill)(Database&)) {
        DB_EnsureTable(m_db, {"T", {{.name = "NEW_FLAG", .type = "INTEGER", .fill = fill}}, {}, {"OLD_FLAG"}});
    };
    const auto copy = [](Database& db) { db.Execute("update T set NEW_FLAG = OLD_FLAG"); };
    Run({"create table T (OLD_FLAG integer)", "insert into T values (7)"});

    // With the connection gone nothing can be tidied up.
    EXPECT_THROW(update([](Database& db) { db.Close(); }), DatabaseError);
    m_db.Reopen();
    update(copy);
    update(copy);
    EXPECT_EQ(Select("select * from T"), "7");
}

TEST_F(OldDatabase, HashesPasswordsAndAddsAChiefWhenTheOnlyOneIsDeleted)
{
    Run({"alter table OPERS add OPERID smallint, add OPERPASSWORD char(10), add RIGHTS_32SET integer, "
         "add DELETED_MARK smallint default 0 not null",
         "insert into OPERS values ('Иванов', 1, 'па роль', 0x110000, 0)",
         "insert into OPERS values ('Петров', 2, '', null, 0)",
         "insert into OPERS values ('Сидоров', 255, null, 268374014, 1)"});

    Upgrade();

    EXPECT_EQ(Select("select OPERID, char_length(trim(OPERPASSWORD)), DELETED_MARK from OPERS order by 1"),
              "1|10|0; 2|0|0; 255|10|0");
    EXPECT_EQ(Select("select OPERID from OPERS where PASSWORD_HASH is null"), "2");
    EXPECT_EQ(m_notices.size(), 1);

    // What an earlier version wrote after the upgrade is caught at the next start; hashes are left alone.
    Run({"alter table WS_RIGHTS drop PASSWORD_HASH",
         "insert into WS_RIGHTS (WS_CLIENT_NUM, PASSW_FOR) values (2, 'a b')"});
    DB_HashClearPasswords(m_db);
    EXPECT_TRUE(VerifyPassword("пароль", m_db.QueryRow("select PASSWORD_HASH from OPERS where OPERID = 1")->Text(0)));
    EXPECT_TRUE(VerifyPassword("a#b", m_db.QueryRow("select PASSWORD_HASH from WS_RIGHTS")->Text(0)));
    EXPECT_NE(Select("select PASSW_FOR from WS_RIGHTS"), "a b");
}

TEST_F(OldDatabase, AFileWithoutAJournalIsRefused)
{
    m_db.Execute("drop table MESS_LOG");
    EXPECT_THROW(Upgrade(), DatabaseError);
    EXPECT_TRUE(Has("OBJECTS", "TELEPHONE"));
}

TEST_F(BareDatabaseTest, AUniqueIndexReplacesItsNamesakeAndCostsEveryCopyOfADuplicatedKey)
{
    Run({"create table T (A integer, B integer)", "create table U (A integer)", "create index IX on T (A)"});
    for (const QString values : {"5, 1", "5, 1", "5, 2", "7, null", "7, null", "null, null", "null, null"})
        m_db.Execute("insert into T values (" + values + ")");

    EXPECT_FALSE(DB_EnsureIndex(m_db, "U", {"IX", {"A"}}));
    EXPECT_TRUE(DB_EnsureIndex(m_db, "T", {"IX", {"A", "B"}, IndexKind::Unique}));

    EXPECT_EQ(Select("select * from T order by A"), "NULL|NULL; NULL|NULL; 5|2");
    EXPECT_THROW(m_db.Execute("insert into T values (5, 2)"), DatabaseError);
}

TEST_F(BareDatabaseTest, TellsWhichProceduresAndIndicesItHas)
{
    Run({"create table T (A integer, B integer)", "create unique index IX on T (A, B)", "create index IA on T (A)",
         "create procedure P as begin end"});

    EXPECT_TRUE(DB_ProcedureExists(m_db, "p"));
    EXPECT_FALSE(DB_ProcedureExists(m_db, "T"));
    EXPECT_TRUE(DB_IndexExists(m_db, "IX"));
    EXPECT_FALSE(DB_IndexExists(m_db, "IY"));

    EXPECT_TRUE(DB_IndexMatches(m_db, "t", {"ix", {"a", "b"}, IndexKind::Unique}));
    EXPECT_FALSE(DB_IndexMatches(m_db, "T", {"IX", {"B", "A"}, IndexKind::Unique}));
    EXPECT_FALSE(DB_IndexMatches(m_db, "T", {"IX", {"A", "B"}}));
    EXPECT_FALSE(DB_IndexMatches(m_db, "U", {"IX", {"A", "B"}, IndexKind::Unique}));

    const auto listed = [this](const QString& table, const QString& column) {
        QString text;
        for (const StoredIndex& index : DB_ListIndices(m_db, table, column))
            text += index.name + " on " + index.table + '(' + index.columns.join(',') + ");";
        return text;
    };
    EXPECT_EQ(listed("t", {}), "IA on T(A);IX on T(A,B);");
    EXPECT_EQ(listed({}, "b"), "IX on T(A,B);");
    EXPECT_EQ(listed("U", "A"), "");
}

} // namespace
