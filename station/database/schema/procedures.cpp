/*
 * Builds the texts of the database's stored procedures in Firebird's procedural SQL; nothing is
 * executed here. The object procedures are generated from the column lists, so that parameters,
 * inserts and selects agree with the tables. The journal procedures hand out message ids, find
 * messages and read them through a common filter, and the remaining ones serve the SMS log, lamp
 * positions and the check for changes. StoredProcedureTexts gathers all the texts for its caller.
 */
#include "station/database/schema/procedures.h"

#include "common/obj_addr.h"
#include "station/database/schema/object_columns.h"
#include "station/database/schema/tables.h"

namespace {

// Names, Variables and Declarations walk a list in the same order, which is what pairs each column
// with its variable in "insert ... values" and "select ... into". For the key they give NOMER,
// then :NOMER, then NOMER SMALLINT.
QString Names(const ColumnList& columns)
{
    return JoinColumns(columns, "{name}");
}

QString Variables(const ColumnList& columns)
{
    // Inside a query the colon marks the procedure's variable. Without it, the name would mean the
    // table's column of the same name.
    return JoinColumns(columns, ":{name}");
}

QString Declarations(const ColumnList& columns)
{
    // Only name and type are used; column options such as NOT NULL stay with the table.
    return JoinColumns(columns, "{name} {type}");
}

struct ObjectTable {
    QString name;
    // Without the key, which each user of the list adds or leaves out as needed.
    ColumnList columns;
};

std::vector<ObjectTable> ObjectTables()
{
    return {
        {"OBJECTS", ObjectMainColumns()},
        {"OBJZ_4P2", Object4p2Columns()},
        {"OBJZ_DATA", ObjectDataColumns()},
        {"OBJZ_FEEDBACK", ObjectFeedbackColumns()},
        {"OBJZ_SMSR5T", ObjectClientMessageColumns()},
    };
}

QString UpdateObject()
{
    QString writes;
    for (const ObjectTable& table : ObjectTables()) {
        // The key has to be among the inserted columns, because "matching" compares their values
        // to decide between update and insert.
        const ColumnList columns = ObjectKeyColumns() + table.columns;
        writes += QString("update or insert into %1 (%2) values (%3) matching (NOMER, RAZDEL);\n")
                      .arg(table.name, Names(columns), Variables(columns));
    }
    // The assignments come before the writes and replace what the caller passed. DELETED_MARK thus
    // remains a parameter, but saving an object always brings it back from deletion.
    return QString(R"(
        create or alter procedure pr_UPDATE_OBJECT_TABLEZ (%1) as
        begin
            DELETED_MARK = 0;
            -- A saved object has its filters in the _N and _L columns only.
            FBCK_M_CS_FILTERFORMAIL_1 = null;
            FBCK_M_CS_FILTERFORMAIL_2 = null;
            FBCK_M_CS_FILTERFORMAIL_3 = null;
            FBCK_M_CS_FILTERFORMAIL_4 = null;
            %2
        end)")
        .arg(Declarations(DB_ObjColumnsCatalogue()), writes);
}

QString ChangedObjects()
{
    QString reads;
    for (const ObjectTable& table : ObjectTables()) {
        // A select that finds no row would leave the previous object's values in the outputs.
        for (const ColumnDefinition& column : table.columns)
            reads += QString("%1 = null;\n").arg(column.name);
        // Where a table has lost its key, a second row of one object must not keep all of them from being loaded.
        reads += QString("select first 1 %1 from %2 where NOMER = :NOMER and RAZDEL = :RAZDEL into %3;\n")
                     .arg(Names(table.columns), table.name, Variables(table.columns));
    }
    // The comparison is strict: with 100 passed, a row stamped 101 is returned and one stamped 100
    // is not. Only the time in OBJECTS counts, so a change made directly in another object table
    // goes unnoticed until that time moves. Objects marked as deleted are returned too.
    return QString(R"(
        create or alter procedure pr_GET_LASTCHA_OBJECTZ (LAST_LOADED_TIME_WAS_INCLUDING BIGINT) returns (%1) as
        begin
            for select distinct NOMER, RAZDEL from OBJECTS
                where LASTCHANGETIME_UTC > :LAST_LOADED_TIME_WAS_INCLUDING
                order by NOMER, RAZDEL into :NOMER, :RAZDEL
            do begin
                %2
                suspend;
            end
        end)")
        .arg(Declarations(DB_ObjColumnsCatalogue()), reads);
}

// The light form of the query above, with the same time condition but only the key and the
// deletion mark. "distinct" covers all three columns, so rows of one key with different marks
// would each be returned.
constexpr auto kChangedObjectKeys = R"(
    create or alter procedure pr_GET_LASTCHA_LST_WITH_DEL (LAST_LOADED_TIME_WAS_INCLUDING BIGINT)
    returns (NOMER SMALLINT, RAZDEL SMALLINT, DELETED_MARK SMALLINT) as
    begin
        for select distinct NOMER, RAZDEL, DELETED_MARK from OBJECTS
            where LASTCHANGETIME_UTC > :LAST_LOADED_TIME_WAS_INCLUDING
            order by NOMER, RAZDEL into :NOMER, :RAZDEL, :DELETED_MARK
        do suspend;
    end)";

QString ClearOrphanedObjectRows()
{
    QString deletes;
    for (const ObjectTable& table : ObjectTables()) {
        // OBJECTS is the table the others are checked against, so it is left out.
        if (table.name != "OBJECTS") {
            deletes += QString("delete from %1 T where not exists "
                               "(select 1 from OBJECTS O where O.NOMER = T.NOMER and O.RAZDEL = T.RAZDEL);\n")
                           .arg(table.name);
        }
    }
    return QString("create or alter procedure pr_CLEAR_OBJECTS_FANTOMS as begin\n%1end").arg(deletes);
}

QString InsertJournalRow()
{
    const ColumnList& columns = JournalWrittenColumns();
    // DMESSAGE is overwritten with the database server's clock, whatever the caller passed. The id
    // is drawn before the insert so that it can be returned. Generators stand outside
    // transactions, so an insert that is rolled back leaves a gap in the ids.
    return QString(R"(
        create or alter procedure pr_INS_INTO_MESSLOG_GET_ID (%1) returns (MESSAGE_ID_RETURNNEW BIGINT) as
        begin
            DMESSAGE = current_date + current_time;
            MESSAGE_ID_RETURNNEW = gen_id(NEW_MESS_ID, 1);
            insert into MESS_LOG (MESSAGE_ID, %2) values (:MESSAGE_ID_RETURNNEW, %3);
            suspend;
        end)")
        .arg(Declarations(columns), Names(columns), Variables(columns));
}

// Here and below "+ 0" keeps the optimiser off an index that would lead it through the whole journal.
QString ValidAddressCondition()
{
    // A row with a null NOMER or RAZDEL fails the condition as well. The text is joined to other
    // conditions with "and", so an "or" added here would need brackets.
    return QString("RAZDEL + 0 between 1 and %1 and NOMER + 0 between 1 and %2")
        .arg(s_ObjAddr::kMaxPartition)
        .arg(s_ObjAddr::kMaxObjectNumber);
}

QString FirstObjectMessageId()
{
    // Gives the first message at or after the start that has a valid object address;
    // acknowledgement is not looked at. Without such a message it falls back to the journal's last
    // id, which may lie before the start: from 500, with 480 as the last id, it returns 480. An
    // empty journal gives 0.
    return QString(R"(
        create or alter procedure pr_GET_MIN_NONQUITED_ID (MESSAGE_ID_FROM_INCL BIGINT) returns (MESSAGE_ID BIGINT) as
        begin
            MESSAGE_ID_FROM_INCL = coalesce(MESSAGE_ID_FROM_INCL, 0);
            select min(MESSAGE_ID) from MESS_LOG where MESSAGE_ID >= :MESSAGE_ID_FROM_INCL and %1 into :MESSAGE_ID;
            if (MESSAGE_ID is null) then
                select max(MESSAGE_ID) from MESS_LOG into :MESSAGE_ID;
            MESSAGE_ID = coalesce(MESSAGE_ID, 0);
            suspend;
        end)")
        .arg(ValidAddressCondition());
}

QString UnacknowledgedObjects()
{
    // An object is returned once for each of its unacknowledged messages, in the order of their
    // ids, so the caller may meet it repeatedly.
    return QString(R"(
        create or alter procedure pr_GET_QUITING_REFRESH_LIST (MESSAGE_ID_FROM_INCL BIGINT)
        returns (NOMER INTEGER, RAZDEL INTEGER) as
        begin
            MESSAGE_ID_FROM_INCL = coalesce(MESSAGE_ID_FROM_INCL, 0);
            for select NOMER, RAZDEL from MESS_LOG
                where MESSAGE_ID >= :MESSAGE_ID_FROM_INCL and QUIT_REASON = 4 /* not acknowledged */ and %1
                order by MESSAGE_ID + 0 into :NOMER, :RAZDEL
            do suspend;
        end)")
        .arg(ValidAddressCondition());
}

// Shared by the counting and the reading procedure, which agree only when called with the same
// filter values. The tildes around each code keep 2 from matching inside '~12~'. A null
// messfilter_Rest counts as 1; with 0 the kinds 'U' and 'A' are hidden.
constexpr auto kFilterParameters =
    "messfilter_kyr VARCHAR(513), messfilter_Kovri VARCHAR(37), messfilter_Rest SMALLINT";

// The two texts list codes as '~1~2~3~'; a null filter passes everything of its kind. NUA_TYPE is the kind
// letter: 78 'N', 85 'U', 65 'A'. Messages of type 92 (4+2) are filtered by their own sub-type.
constexpr auto kFilterCondition = R"((
    (NUA_TYPE = 78 and MESS_TYPE <> 92
        and (:messfilter_kyr is null or :messfilter_kyr containing '~' || MESS_TYPE || '~'))
    or (NUA_TYPE = 78 and MESS_TYPE = 92
        and (:messfilter_Kovri is null or :messfilter_Kovri containing '~' || TYPEFOR_CLIENTFILTER || '~'))
    or (NUA_TYPE in (85, 65) and coalesce(:messfilter_Rest, 1) = 1)
    or NUA_TYPE not in (78, 85, 65)))";

QString CountNewMessages()
{
    // ID_Max is the highest id that passes the filter, not the highest in the journal. For a
    // caller at 100, a maximum of 120 gives 120 and the count between, 100 gives 0, and 90 gives
    // -2. If nothing passes, the maximum is null, the first two comparisons are not true, and the
    // third branch turns it into 0. The condition stands twice in the text, and arg fills both
    // places.
    return QString(R"(
        create or alter procedure pr_SHOWLOG_GET_NEW_COUNT (ID_toLoadrfomExcluding BIGINT, %1)
        returns (ID_Max BIGINT, NewCount INTEGER) as
        begin
            NewCount = 0;
            select max(MESSAGE_ID) from MESS_LOG where %2 into :ID_Max;
            if (ID_Max <= 0) then
                ID_Max = -1; -- the journal holds impossible ids
            else if (ID_Max < ID_toLoadrfomExcluding) then
                ID_Max = -2; -- the caller is ahead of the journal
            else if (ID_Max is null or ID_Max = ID_toLoadrfomExcluding) then
                ID_Max = 0;
            else
                select count(*) from MESS_LOG
                where MESSAGE_ID > :ID_toLoadrfomExcluding and MESSAGE_ID <= :ID_Max and %2 into :NewCount;
            suspend;
        end)")
        .arg(kFilterParameters, kFilterCondition);
}

QString ReadMessages()
{
    // The two columns that an insert does not take from its caller are added in front, so the
    // order of the outputs differs from the inputs of pr_INS_INTO_MESSLOG_GET_ID.
    const ColumnList columns =
        ColumnList{{"MESSAGE_ID", "BIGINT"}, {"QUIT_DATE", "TIMESTAMP"}} + JournalWrittenColumns();
    // The lower bound is excluded and the upper one included. With ID_Max taken from the counting
    // procedure, a message that arrives between the two calls has a higher id and waits for the
    // next round.
    return QString(R"(
        create or alter procedure pr_SHOWLOG_GET_MESSAGES (ID_toLoadrfomExcluding BIGINT, ID_Max BIGINT, %1)
        returns (%2) as
        begin
            for select %3 from MESS_LOG
                where MESSAGE_ID > :ID_toLoadrfomExcluding and MESSAGE_ID <= :ID_Max and %4
                order by MESSAGE_ID into %5
            do suspend;
        end)")
        .arg(kFilterParameters, Declarations(columns), Names(columns), kFilterCondition, Variables(columns));
}

// A step of 0 reads the generator without advancing it, so asking does not use up an id.
constexpr auto kJournalGeneratorValue = R"(
    create or alter procedure pr_GET__GENERATORz returns (NEW_MESS_ID BIGINT) as
    begin
        NEW_MESS_ID = gen_id(NEW_MESS_ID, 0);
        suspend;
    end)";

QString InsertSmsLogRow()
{
    const ColumnList& columns = SmsLogWrittenColumns();
    // UID comes from a generator of its own and is named separately, so SmsLogWrittenColumns must
    // not contain it.
    return QString(R"(
        create or alter procedure pr_INS_INTO_SMSHTTPSERV_GET_ID (%1) returns (UIDRETURNNEW BIGINT) as
        begin
            UIDRETURNNEW = gen_id(NEW_MESS_SMSHTTPSERV_GEN, 1);
            insert into SMSHTTPSERV (UID, %2) values (:UIDRETURNNEW, %3);
            suspend;
        end)")
        .arg(Declarations(columns), Names(columns), Variables(columns));
}

// The client's positions are replaced, not merged: if the server has none, the client ends with
// none. Times and deletion marks are copied unchanged. A null WS_CLIENT fails the condition and
// changes nothing.
constexpr auto kCopyServerLampPositions = R"(
    create or alter procedure pr_COPY_SERVER_WSLAMPPOS (WS_CLIENT INTEGER) as
    begin
        -- Workstation 1 is the server, whose positions must never be replaced.
        if (WS_CLIENT > 1) then begin
            delete from WS_LAM_POS where WS = :WS_CLIENT;
            insert into WS_LAM_POS (NOMER, RAZDEL, WS, LAMPOS, LASTCHANGETIME_UTC, DELETED_MARK)
                select NOMER, RAZDEL, :WS_CLIENT, LAMPOS, LASTCHANGETIME_UTC, DELETED_MARK from WS_LAM_POS where WS = 1;
        end
    end)";

QString DB_Make_pr_GET_NEW_UIDS()
{
    QString outputs;
    QString reads;
    int number = 0;
    for (const char* table : kChangeTrackedTables) {
        // The number is the table's place in kChangeTrackedTables, padded to two digits: the first
        // gives VAL_2_01 and the twelfth VAL_2_12. Reordering that list changes which table an
        // output stands for.
        const QString output = QString("VAL_2_%1").arg(++number, 2, 10, QChar('0'));
        outputs += QString(", %1 BIGINT").arg(output);
        reads += QString("select max(LASTCHANGETIME_UTC) from %1 into :%2;\n").arg(table, output);
    }
    // The generated outputs begin with a comma, which is why none stands before %1. The procedure
    // returns exactly one row; a part whose flag is 0 or null leaves its outputs null, as does an
    // empty table.
    return QString(R"(
        create or alter procedure pr_GET_NEW_UIDS (MESSLOG_ID_MIN BIGINT, MESSLOG_ID_MAX BIGINT,
            MAKE_01_xx SMALLINT, MAKE_02_xx SMALLINT, MAKE_03_xx SMALLINT)
        returns (VAL_1_01 BIGINT, VAL_3_01 BIGINT %1) as
        begin
            if (MAKE_01_xx <> 0) then -- new messages
                select max(MESSAGE_ID) from MESS_LOG into :VAL_1_01;
            if (MAKE_03_xx <> 0) then -- acknowledgements
                select max(MESS_LOG_EDITING_UTC) from MESS_LOG
                where MESSAGE_ID between :MESSLOG_ID_MIN and :MESSLOG_ID_MAX into :VAL_3_01;
            if (MAKE_02_xx <> 0) then begin -- reference tables
                %2
            end
            suspend;
        end)")
        .arg(outputs, reads);
}

} // namespace

QStringList StoredProcedureTexts()
{
    // No procedure here calls another, so their order is free. The tables must exist first,
    // because Firebird checks the columns when it compiles a procedure.
    return {
        DB_Make_pr_GET_NEW_UIDS(), UpdateObject(),     ChangedObjects(),       kChangedObjectKeys,
        ClearOrphanedObjectRows(), InsertJournalRow(), FirstObjectMessageId(), UnacknowledgedObjects(),
        CountNewMessages(),        ReadMessages(),     kJournalGeneratorValue, InsertSmsLogRow(),
        kCopyServerLampPositions,
    };
}
