#include "station/database/schema/object_columns.h"
#include "station/database/schema/object_record_sql.h"
#include "station/database/schema/tables.h"
#include "tests/station/database/schema/schema_fixture.h"
#include "tests/support/station/test_database.h"

namespace {

class Procedures : public DatabaseTest {
protected:
    std::string Select(const QString& sql) { return Table(db, sql); }

    qint64 AddMessage(const ObjectColumnValues& values)
    {
        SqlParams params;
        for (const ColumnDefinition& column : JournalWrittenColumns())
            params.push_back(values.contains(column.name) ? values.at(column.name) : SqlValue());
        return db.QueryInt(QString("select MESSAGE_ID_RETURNNEW from pr_INS_INTO_MESSLOG_GET_ID(%1)")
                               .arg(SqlPlaceholders(params.size())),
                           params);
    }
};

/// Every column gets a value of its own, every text its full length.
ObjectColumnValues FullObject(int seed)
{
    ObjectColumnValues values;
    for (const ColumnDefinition& column : DB_ObjColumnsCatalogue()) {
        const QString type = column.type;
        ++seed;
        if (type.startsWith("VARCHAR"))
            values[column.name] = QString("д'%1").arg(seed).leftJustified(type.mid(8).chopped(1).toInt(), QChar(u'Ё'));
        else if (type == "FLOAT")
            values[column.name] = seed + 0.5;
        else
            values[column.name] = type == "BIGINT" ? 20260102030405000 + seed : seed;
    }
    values["NOMER"] = 16000;
    values["RAZDEL"] = 16;
    return values;
}

TEST_F(Procedures, AnObjectSavedTwiceHasOneRowPerTableAndReadsBackEqual)
{
    DB_WriteObjectRecord(db, FullObject(0));
    ObjectColumnValues saved = FullObject(500);
    DB_WriteObjectRecord(db, saved);

    for (const QString table : {"OBJECTS", "OBJZ_4P2", "OBJZ_DATA", "OBJZ_FEEDBACK", "OBJZ_SMSR5T"})
        EXPECT_EQ(Select("select count(*) from " + table), "1") << table.toStdString();

    saved["DELETED_MARK"] = 0;
    for (int list = 1; list <= 4; ++list)
        saved[QString("FBCK_M_CS_FILTERFORMAIL_%1").arg(list)] = SqlValue();
    const Row row = *db.QueryRow("select * from pr_GET_LASTCHA_OBJECTZ(0)");
    ASSERT_EQ(row.ColumnCount(), DB_ObjColumnsCatalogue().size());
    for (const auto& [column, value] : saved)
        EXPECT_TRUE(row.Value(column) == value) << column.toStdString();
}

TEST_F(Procedures, AnObjectWithABadValueIsNotSavedAtAll)
{
    EXPECT_THROW(DB_WriteObjectRecord(db, {{"NOMER", 1}, {"RAZDEL", 1}, {"LASTCHANGETIME_UTC", 1}, {"TEST_INT", ""}}),
                 DatabaseError);
    EXPECT_THROW(
        DB_WriteObjectRecord(
            db, {{"NOMER", 1}, {"RAZDEL", 1}, {"LASTCHANGETIME_UTC", 1}, {"SMSR5T_A_TEXT", QString(256, 'x')}}),
        DatabaseError);
    EXPECT_EQ(Select("select * from OBJECTS"), "");
}

TEST_F(Procedures, ChangedObjectsAreThoseAfterTheGivenTimeEachWithItsOwnValues)
{
    DB_WriteObjectRecord(db, {{"NOMER", 1}, {"RAZDEL", 1}, {"LASTCHANGETIME_UTC", 10}});
    DB_WriteObjectRecord(db, {{"NOMER", 2}, {"RAZDEL", 1}, {"LASTCHANGETIME_UTC", 11}, {"JOINED_ZONEZ", "1|"}});
    db.Execute("insert into OBJECTS (NOMER, RAZDEL, LASTCHANGETIME_UTC, DELETED_MARK) values (3, 1, 12, 1)");

    EXPECT_EQ(Select("select NOMER, DELETED_MARK, JOINED_ZONEZ from pr_GET_LASTCHA_OBJECTZ(10)"), "2|0|1|; 3|1|NULL");
    EXPECT_EQ(Select("select * from pr_GET_LASTCHA_LST_WITH_DEL(10)"), "2|1|0; 3|1|1");

    db.Execute("delete from OBJECTS where NOMER = 1");
    db.Execute("execute procedure pr_CLEAR_OBJECTS_FANTOMS");
    EXPECT_EQ(Select("select NOMER from OBJZ_FEEDBACK"), "2");
}

TEST_F(Procedures, AnObjectWithTwoRowsInTablesWithoutTheirKeysIsSavedAndLoadedAsOne)
{
    const ObjectColumnValues object{{"NOMER", 1}, {"RAZDEL", 1}, {"LASTCHANGETIME_UTC", 10}, {"JOINED_ZONEZ", "1|"}};
    DB_WriteObjectRecord(db, object);
    for (const char* change :
         {"drop index PK_OBJECTS", "drop index PK_DATA", "insert into OBJECTS select * from OBJECTS",
          "insert into OBJZ_DATA select * from OBJZ_DATA"})
        db.Execute(change);
    DB_WriteObjectRecord(db, object);
    EXPECT_EQ(Select("select NOMER, DELETED_MARK, JOINED_ZONEZ from pr_GET_LASTCHA_OBJECTZ(0)"), "1|0|1|");
}

TEST_F(Procedures, JournalRowsGetConsecutiveIdsAndTheServersTime)
{
    EXPECT_EQ(Select("select * from pr_GET_MIN_NONQUITED_ID(null)"), "0");
    EXPECT_EQ(AddMessage({{"NOMER", 0}, {"RAZDEL", 0}, {"QUIT_REASON", 4}, {"DMESSAGE", "2001-01-01"}}), 1);
    EXPECT_EQ(AddMessage({{"NOMER", 5}, {"RAZDEL", 1}, {"QUIT_REASON", 1}}), 2);
    EXPECT_EQ(AddMessage({{"NOMER", 6}, {"RAZDEL", 16}, {"QUIT_REASON", 4}}), 3);
    EXPECT_EQ(AddMessage({{"NOMER", 7}, {"RAZDEL", 17}, {"QUIT_REASON", 4}}), 4);

    EXPECT_EQ(Select("select count(*) from MESS_LOG where DMESSAGE >= current_date - 1"), "4");
    EXPECT_EQ(Select("select * from pr_GET_MIN_NONQUITED_ID(null)"), "2");
    EXPECT_EQ(Select("select * from pr_GET_MIN_NONQUITED_ID(9)"), "4");
    EXPECT_EQ(Select("select * from pr_GET_QUITING_REFRESH_LIST(null)"), "6|16");
}

TEST_F(Procedures, TheJournalIsReadThroughAFilter)
{
    AddMessage({{"NUA_TYPE", 78}, {"MESS_TYPE", 80}});
    AddMessage({{"NUA_TYPE", 78}, {"MESS_TYPE", 92}, {"TYPEFOR_CLIENTFILTER", 3}});
    AddMessage({{"NUA_TYPE", 81}, {"MESS_TYPE", 1}});
    AddMessage({{"NUA_TYPE", 85}, {"MESS_TYPE", 517}});

    const std::pair<const char*, const char*> cases[] = {
        {"MESSAGE_ID from pr_SHOWLOG_GET_MESSAGES(0, 4, null, null, null)", "1; 2; 3; 4"},
        {"MESSAGE_ID from pr_SHOWLOG_GET_MESSAGES(1, 3, null, null, null)", "2; 3"},
        {"MESSAGE_ID from pr_SHOWLOG_GET_MESSAGES(0, 4, '~8~92~180~', '~1~', 0)", "3"},
        {"MESSAGE_ID from pr_SHOWLOG_GET_MESSAGES(0, 4, '~80~', '~3~', 1)", "1; 2; 3; 4"},
        {"* from pr_SHOWLOG_GET_NEW_COUNT(0, '~80~', '~', 0)", "3|2"},
        {"* from pr_SHOWLOG_GET_NEW_COUNT(4, null, null, null)", "0|0"},
        {"* from pr_SHOWLOG_GET_NEW_COUNT(5, null, null, null)", "-2|0"},
    };
    for (const auto& [query, rows] : cases)
        EXPECT_EQ(Select(QString("select ") + query), rows) << query;
}

TEST_F(Procedures, ThePollReportsTheNewestMarksOfTheKindsAskedFor)
{
    for (int i = 0; i < 3; ++i)
        AddMessage({});
    db.Execute("update MESS_LOG set MESS_LOG_EDITING_UTC = MESSAGE_ID * 100");
    db.Execute("update OPERS set LASTCHANGETIME_UTC = 9");
    db.Execute("insert into BRELOK11_14_DATA (LASTCHANGETIME_UTC) values (18)");

    const QString poll = "select VAL_1_01, VAL_3_01, VAL_2_01, VAL_2_09, VAL_2_18 from pr_GET_NEW_UIDS(%1)";
    EXPECT_EQ(Select(poll.arg("1, 2, 1, 1, 1")), "3|200|NULL|9|18");
    EXPECT_EQ(Select(poll.arg("2, 1, 0, 1, 1")), "NULL|NULL|NULL|9|18");
    EXPECT_EQ(Select(poll.arg("1, 2, 1, 0, 0")), "3|NULL|NULL|NULL|NULL");
}

TEST_F(Procedures, SmsRowsGetConsecutiveIds)
{
    const QString insert = "select * from pr_INS_INTO_SMSHTTPSERV_GET_ID(1, 2, 3, 4, 5, 'text', '+7', 'way', 6, 7)";
    EXPECT_EQ(Select(insert), "1");
    EXPECT_EQ(Select(insert), "2");
    EXPECT_EQ(Select("select STATUS, CREATED_DATETIME_UTC, PROVIDER, NEXTTRYSEND_DATETIME_UTC, "
                     "CONTROL_INTERVAL_USED_MINUTES, MESSTEXT, PHONENUM, SENDWAYGUID, NOMER, RAZDEL "
                     "from SMSHTTPSERV where UID = 2"),
              "1|2|3|4|5|text|+7|way|6|7");
}

TEST_F(Procedures, LampPositionsAreCopiedToClientsOnly)
{
    const QString insert =
        "insert into WS_LAM_POS (WS, NOMER, RAZDEL, LAMPOS, LASTCHANGETIME_UTC) values (?, ?, 1, ?, 7)";
    db.Execute(insert, {1, 10, 0});
    db.Execute(insert, {2, 11, 5});

    for (const int workstation : {0, 1, 2})
        db.Execute("execute procedure pr_COPY_SERVER_WSLAMPPOS(?)", {workstation});

    EXPECT_EQ(Select("select WS, NOMER, LAMPOS, LASTCHANGETIME_UTC from WS_LAM_POS order by WS"), "1|10|0|7; 2|10|0|7");
}

} // namespace
