/*
 * Defines the columns of an object once, as one list for the shared key and one for each of the
 * five object tables. The lists are joined into a catalogue that gives the save procedure its
 * inputs and the load procedure its outputs, and by which the argument list is put in order. A
 * change here therefore reaches the tables, both procedures and the code that passes values to
 * them. Each list is built on the first call and then shared by reference for the rest of the run.
 */
#include "station/database/schema/object_columns.h"

#include "station/database/schema/conversions/conversions.h"
#include "station/database/schema/conversions/mail_filter_conversion.h"

// The key is kept out of the table lists because the procedures add it themselves. Repeated in one
// of them, NOMER would be named twice in the same insert.
const ColumnList& ObjectKeyColumns()
{
    // A static inside the function is built on first use, so another file may ask for the list
    // even while its own globals are being initialised.
    static const ColumnList columns = {{"NOMER", "SMALLINT"}, {"RAZDEL", "SMALLINT"}};
    return columns;
}

const ColumnList& ObjectMainColumns()
{
    // Entries that set more than name, type and options use designated initialisers, which C++
    // accepts only in the order of the struct's fields. Options such as DEFAULT do not reach the
    // save procedure: its parameters are declared by name and type, and it writes every column
    // explicitly. A value that is not supplied is therefore stored as NULL and not as the default.
    // LASTCHANGETIME_UTC is NOT NULL, so each save has to supply it, while DELETED_MARK is set to
    // 0 by the procedure itself.
    static const ColumnList columns = {
        {.name = "DELETED_MARK", .type = "SMALLINT", .options = "DEFAULT 0 NOT NULL", .fill = CopyObjectDeletionFlags},
        {"LASTCHANGETIME_UTC", "BIGINT", "DEFAULT 0 NOT NULL"},
        {"IS_NOT_IGNORED", "SMALLINT"},
        {"IS_DOLZHNIK", "SMALLINT", "DEFAULT 0"},
        {"IS_TEST", "SMALLINT"},
        {.name = "TEST_INT",
         .type = "INTEGER",
         .comment = "интервал для тестовой периодики (минуты)",
         .wasNarrower = true},
        {"IS_MIN", "SMALLINT"},
        {.name = "MIN_INT",
         .type = "INTEGER",
         .comment = "интервал для охранной периодики (секунды)",
         .wasNarrower = true},
        {"IS_ACCESS", "SMALLINT"},
        {.name = "ACCESS_INT",
         .type = "INTEGER",
         .comment = "интервал задержки на вход (секунды)",
         .wasNarrower = true},
        {.name = "CHANCTRL_ON",
         .type = "SMALLINT",
         .options = "DEFAULT 0",
         .comment = "важность объекта ee_ObjectImportance (CHANCTRL_ON - название поля старое)"},
        {"ZONE_BEING_MASK", "INTEGER"},
        {"ZONE_PASSAGE_MASK", "INTEGER", "DEFAULT 0"},
        {"ZONE_ENTER_MASK", "INTEGER"},
        {"ZONE_ODS_MASK", "INTEGER", "DEFAULT 0"},
        {"ZONE_FIRE_MASK", "INTEGER"},
        {"ZONE_ALARM_BUTTON_MASK", "INTEGER"},
        {"ZONE_SHUTDOWN_MASK", "INTEGER"},
        {"DEVICE_TYPE", "SMALLINT"},
        {"CRD_LAT", "FLOAT", "DEFAULT 0"},
        {"CRD_LON", "FLOAT", "DEFAULT 0"},
        {"NAME", "VARCHAR(100)"},
        {"ADDRESS", "VARCHAR(100)"},
        {"DESCRIBE_", "VARCHAR(10000)"},
        {"OBJECT_TYPE", "SMALLINT"},
        {.name = "WORKSTATION",
         .type = "SMALLINT",
         .comment = "РАБОЧАЯ ГРУППА СТАНЦИИ (название поля старое и некорректное)"},
        {"HARD_PERIODICS", "SMALLINT", "DEFAULT 0"},
        {"AUTOOFFBYTEST_OBJ", "SMALLINT", "DEFAULT 0"},
        {"AUTOOFFBYACCS_OBJ", "SMALLINT", "DEFAULT 0"},
        {"DONTSTANDBYOHRNSIGNAL_OBJ", "SMALLINT", "DEFAULT 0"},
        {"SENDSMSIF_TT_BR_ONLY_OBJ", "SMALLINT", "DEFAULT 0"},
        {"OBX", "VARCHAR(9400)", "DEFAULT '0|'"},
        {"USE_TECHNIC", "SMALLINT", "DEFAULT 1"},
        {"TECHNIC_NUM", "SMALLINT", "DEFAULT 4"},
        {"M_PARTSISUSED", "SMALLINT", "DEFAULT 0"},
        {"M_PARTSCOUNT", "SMALLINT", "DEFAULT 16"},
        {"M_BREPPERIODALARMS", "SMALLINT", "DEFAULT 1"},
        {"M_BCALMDOWNTEMPERS", "SMALLINT", "DEFAULT 0"},
        {"M_BCALMBATTRDNKEYRINGS", "SMALLINT", "DEFAULT 0"},
        {.name = "M_BIS_J_SERIES", .type = "SMALLINT", .options = "DEFAULT 0", .formerName = "M_BIS_ZH_SERIES"},
        {"M_BIS_KOMMERCE", "SMALLINT", "DEFAULT 0"},
        {"HIDE_SPECIAL_SYMB", "SMALLINT", "DEFAULT 0"},
        {"DONT_SHOW_OFFED_PERIODICS", "SMALLINT", "DEFAULT 0"},
        {"FIREMON_ISON", "SMALLINT"},
        {"FIREMON_LATITUDE", "VARCHAR(20)"},
        {"FIREMON_LONGITUDE", "VARCHAR(20)"},
        {"FIREMON_LASTSENT_SERV_UTC", "BIGINT"},
        {"TT_01_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_02_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_03_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_04_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_05_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_06_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_07_ONZNVH1M1H2M2", "BIGINT"},
        {"TT_HD_ONZNVH1M1H2M2", "BIGINT"},
    };
    return columns;
}

const ColumnList& Object4p2Columns()
{
    // A list of one column, so that this table passes through the same loops as the other four.
    // The outer braces are the list and the inner ones its single entry.
    static const ColumnList columns = {
        {.name = "F_4P2", .type = "VARCHAR(20000)", .wasNarrower = true},
    };
    return columns;
}

const ColumnList& ObjectDataColumns()
{
    // The spelling of the type matters beyond the database: DB_ObjTablesValueList recognises text
    // columns by a type that starts with "VARCHAR" in capitals and refuses an empty text in any
    // other.
    static const ColumnList columns = {
        {"JOINED_ZONEZ", "VARCHAR(100)"}, {"JOINED_OBJECTZ", "VARCHAR(100)"}, {"BLACK_CHANNZ_DIR", "INTEGER"},
        {"BLACK_CHANNZ_RET", "INTEGER"},  {"USERSBLACKLIST", "VARCHAR(32)"},  {"ENTERZONEZ17MORE", "VARCHAR(256)"},
    };
    return columns;
}

const ColumnList& ObjectFeedbackColumns()
{
    // Suffixes _1 to _4 number parallel sets of settings, so a new setting of that kind needs four
    // columns. The plain FBCK_M_CS_FILTERFORMAIL_1 to _4 stay in the list although the save
    // procedure sets them to NULL: the filters of a saved object are in the _N and _L columns.
    // Both forms are still returned on loading, which matters for rows that have not been saved
    // since.
    static const ColumnList columns = {
        {"FBCK_SMS_NOAUTOASKPERIOD", "VARCHAR(255)"},
        {"FBCK_SMS_POSTNAOHRSPULTA", "VARCHAR(255)"},
        {"FBCK_SMS_OUTLETSDIRR", "VARCHAR(255)"},
        {"FBCK_FLAGS32", "INTEGER"},
        {"FBCK_M_FB14_BIP1_CN0", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BPASSOBXNUM", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BTHRUOBX", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BTHRUCAN", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BTHRUINT", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BTHRDRV0", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BYSYSNUMOBX", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_BYSYSNUMCAN", "SMALLINT", "DEFAULT 0"},
        {"FBCK_M_FB14_ALLOWCALLING", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_FB14_ALLOWSMS1", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_FB14_ALLOWSMS2", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_FB14_ALLOWSMS3", "INTEGER", "DEFAULT 0"},
        {.name = "FBCK_M_FB14_DWDOBJIP", .type = "BIGINT", .options = "DEFAULT 0", .wasNarrower = true},
        {.name = "FBCK_M_FB14_PCHOBJCELLNUM", .type = "VARCHAR(80)", .wasNarrower = true},
        {"FBCK_BLACKLIST_TOSTAND", "VARCHAR(150)"},
        {"FBCK_BLACKLIST_TOUNSTAND", "VARCHAR(150)"},
        {"FBCK_OBX_OUTLETS", "SMALLINT"},
        {"FBCK_M_CS_AUTOSEND_TOMAIL_1", "VARCHAR(80)"},
        {"FBCK_M_CS_AUTOSEND_TOMAIL_2", "VARCHAR(80)"},
        {"FBCK_M_CS_AUTOSEND_TOMAIL_3", "VARCHAR(80)"},
        {"FBCK_M_CS_AUTOSEND_TOMAIL_4", "VARCHAR(80)"},
        {"FBCK_SMSMAILWAYGUID_1", "VARCHAR(40)"},
        {"FBCK_SMSMAILWAYGUID_2", "VARCHAR(40)"},
        {"FBCK_SMSMAILWAYGUID_3", "VARCHAR(40)"},
        {"FBCK_SMSMAILWAYGUID_4", "VARCHAR(40)"},
        {"FBCK_M_SMS_USERNUM_1", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_SMS_USERNUM_2", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_SMS_USERNUM_3", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_SMS_USERNUM_4", "INTEGER", "DEFAULT 0"},
        {"FBCK_M_CS_FILTERFORMAIL_1", "VARCHAR(426)"},
        {"FBCK_M_CS_FILTERFORMAIL_2", "VARCHAR(426)"},
        {"FBCK_M_CS_FILTERFORMAIL_3", "VARCHAR(426)"},
        {"FBCK_M_CS_FILTERFORMAIL_4", "VARCHAR(426)"},
        {"FBCK_M_CS_FILTERFORMAIL_1_N", "VARCHAR(150)"},
        {"FBCK_M_CS_FILTERFORMAIL_1_L", "VARCHAR(30)"},
        {"FBCK_M_CS_FILTERFORMAIL_2_N", "VARCHAR(150)"},
        {"FBCK_M_CS_FILTERFORMAIL_2_L", "VARCHAR(30)"},
        {"FBCK_M_CS_FILTERFORMAIL_3_N", "VARCHAR(150)"},
        {"FBCK_M_CS_FILTERFORMAIL_3_L", "VARCHAR(30)"},
        {"FBCK_M_CS_FILTERFORMAIL_4_N", "VARCHAR(150)"},
        {"FBCK_M_CS_FILTERFORMAIL_4_L", "VARCHAR(30)"},
        {"FBCK_M_ZONEFILTER_1_N", "VARCHAR(20)"},
        {"FBCK_M_ZONEFILTER_2_N", "VARCHAR(20)"},
        {"FBCK_M_ZONEFILTER_3_N", "VARCHAR(20)"},
        {"FBCK_M_ZONEFILTER_4_N", "VARCHAR(20)"},
        {.name = "FBCK_M_POINTIDFILTER_1", .type = "VARCHAR(256)", .fill = DB_FeedbackMailFilters_AddType93},
        {"FBCK_M_POINTIDFILTER_2", "VARCHAR(256)"},
        {"FBCK_M_POINTIDFILTER_3", "VARCHAR(256)"},
        {"FBCK_M_POINTIDFILTER_4", "VARCHAR(256)"},
        {"FBCK_M_CIDFILTERPARTS_1", "VARCHAR(2048)"},
        {"FBCK_M_CIDFILTERPARTS_2", "VARCHAR(2048)"},
        {"FBCK_M_CIDFILTERPARTS_3", "VARCHAR(2048)"},
        {"FBCK_M_CIDFILTERPARTS_4", "VARCHAR(2048)"},
    };
    return columns;
}

const ColumnList& ObjectClientMessageColumns()
{
    // As in the other lists, a name must not occur in a second table's list. The catalogue would
    // then declare one procedure parameter twice, and the values, which are looked up by name
    // alone, could not be told apart.
    static const ColumnList columns = {
        {"SMSR5T_ON", "SMALLINT"},         {"SMSR5T_SENDWAY", "VARCHAR(40)"}, {"SMSR5T_A_TEXT", "VARCHAR(255)"},
        {"SMSR5T_F_TEXT", "VARCHAR(255)"}, {"SMSR5T_A_ON", "SMALLINT"},       {"SMSR5T_F_ON", "SMALLINT"},
    };
    return columns;
}

const ColumnList& DB_ObjColumnsCatalogue()
{
    // The sum sets the order of the parameters: first the key, then the tables in the order used
    // by ObjectTables. The sizes are 2 + 55 + 1 + 6 + 57 + 6 = 127. Code that reads or passes
    // these values by position depends on this order, so a column inserted in the middle shifts
    // all that follow it, and the procedures have to be made again.
    static const ColumnList columns = ObjectKeyColumns() + ObjectMainColumns() + Object4p2Columns() +
                                      ObjectDataColumns() + ObjectFeedbackColumns() + ObjectClientMessageColumns();
    return columns;
}
