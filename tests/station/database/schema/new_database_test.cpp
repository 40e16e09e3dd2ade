#include "common/device_codes.h"
#include "station/core/rights/password_hash.h"
#include "station/database/schema/procedures.h"
#include "station/database/schema/tables.h"
#include "tests/station/database/schema/schema_fixture.h"

namespace {

using NewDatabase = BareDatabaseTest;

constexpr auto kSchemaDump = R"(
    select trim(RDB$RELATION_NAME), RDB$FORMAT from RDB$RELATIONS where RDB$SYSTEM_FLAG = 0
    union all select trim(RDB$INDEX_NAME), RDB$INDEX_ID from RDB$INDICES where RDB$SYSTEM_FLAG = 0
    union all select trim(RDB$PROCEDURE_NAME), hash(RDB$PROCEDURE_SOURCE) from RDB$PROCEDURES
    order by 1)";

TEST_F(NewDatabase, HasTheWholeSchemaAndItsDefaultRows)
{
    DB_CreateStructure(m_db, m_context);

    const std::pair<const char*, const char*> expected[] = {
        {"select distinct DEVTYPE from POINTID_ALT order by 1", "7; 18; 30"},
        {"select COLOR, COLOR_CODE from COLORS order by 1", "1|255; 2|16711680; 3|32768; 4|0"},
        {"select DEVICE_ORDER_ZB, DEVICE_DESC from DEVICES where DEVICE_TYPE = 30", "36|Ловеза-3"},
        {"select ACTION_PID from POINTID_ALT where DEVTYPE = 18 and TAG_PID_CODE = 1401", "2"},
        {"select MESS_TEXT, LOADER_TEXT, COLOR, IS_QUIT from MESS_TYPES where MESS_TYPE in (80, 517) order by MESS_TYPE",
         "Нарушена зона %s|Нарушена зона|1|1; Постановка. Оператор %d|_|4|0"},
        {"select OPERID, NAME, RIGHTS_32SET from OPERS", "255|\"аварийный\" начальник|268374014"},
        {"select UID from INTER_WS_SETTS", "0"},
        {"select GROUP1_255, DEST_WS from OBJ_GROUPS", "1|1|"},
        {"select OBJECT_TYPE, OBJECT_NAME from OBJECT_TYPES", "1|Объект"},
        {"select NEW_MESS_ID from pr_GET__GENERATORz", "0"},
    };
    for (const auto& [sql, rows] : expected)
        EXPECT_EQ(Select(sql), rows) << sql;

    const auto count = [this](const QString& things) { return m_db.QueryInt("select count(*) from " + things); };
    EXPECT_EQ(m_db.QueryInt("select DB_VERSION from SYS_PARAM"), kStructureVersion);
    EXPECT_EQ(count("RDB$PROCEDURES"), std::size(kStoredProcedures));
    EXPECT_EQ(count("MESS_TYPES where MESS_TYPE < 256"), std::ranges::count_if(DeviceCodes(), &DeviceCode::name));
    EXPECT_EQ(count("POINTID_ALT where TEXT_1_2 containing 'раздел %1'"), 0) << "%1 is the zone, %2 its partition";
    for (const TableDefinition& table : StationTables())
        EXPECT_EQ(count(QString("RDB$RELATIONS where RDB$RELATION_NAME = '%1'").arg(table.name)), 1) << table.name;

    const Row chief = *m_db.QueryRow("select OPERPASSWORD, PASSWORD_HASH from OPERS");
    EXPECT_EQ(chief.Text(0).size(), 10);
    EXPECT_TRUE(VerifyPassword("7", chief.Text(1)));
}

TEST_F(NewDatabase, AnUpdateChangesNoSchemaAndResetsOnlyWhatTheStationOwns)
{
    DB_CreateStructure(m_db, m_context);
    const std::string schema = Select(kSchemaDump);
    Run({"update MESS_TYPES set MESS_TEXT = 'x', USER_COLOR_INDX = 2 where MESS_TYPE = 517",
         "insert into MESS_TYPES (MESS_TYPE) values (1)", "insert into COLORS (COLOR) values (9)",
         "delete from POINTID_ALT where DEVTYPE = 7 or DEVTYPE = 18 and TAG_PID_CODE <> 100",
         "insert into DEVICESOFUSER (DEVICE_TYPE, DEVICE_DESC) values (100, 'own')",
         "insert into INTER_WS_SETTS (UID) values (3)", "update INTER_WS_SETTS set M_FIREMONITORING_PORT = 81",
         "update OBJ_GROUPS set DEST_WS = '-2|'"});
    m_notices.clear();

    Upgrade();

    EXPECT_EQ(Select(kSchemaDump), schema);
    EXPECT_EQ(Select("select MESS_TEXT, USER_COLOR_INDX from MESS_TYPES where MESS_TYPE in (1, 517)"),
              "Постановка. Оператор %d|2");
    EXPECT_EQ(Select("select count(*) from COLORS"), "4");
    EXPECT_EQ(Select("select DEVTYPE, count(*) from POINTID_ALT group by 1"), "7|29; 18|1; 30|44");
    EXPECT_EQ(Select("select DEVICE_DESC from DEVICESOFUSER"), "own");
    EXPECT_EQ(Select("select UID, M_FIREMONITORING_PORT from INTER_WS_SETTS"), "0|81");
    EXPECT_EQ(Select("select DEST_WS from OBJ_GROUPS"), "-2|");
    ASSERT_EQ(m_notices.size(), 1);
    EXPECT_TRUE(m_notices[0].contains("517: \"x\"")) << "The station's own text is lost";
}

} // namespace
