#include "station/database/schema/tables.h"

#include "station/database/schema/conversions/conversions.h"
#include "station/database/schema/object_columns.h"

#include <algorithm>
#include <stdexcept>

namespace {

using enum IndexKind;

constexpr ColumnDefinition kChangeTime = {"LASTCHANGETIME_UTC", "BIGINT", "DEFAULT 0 NOT NULL"};
constexpr ColumnDefinition kDeletedMark = {"DELETED_MARK", "SMALLINT", "DEFAULT 0 NOT NULL"};
constexpr auto kReplacedByQuitReason = "поле не используется, оставлено для совместимости. См. QUIT_REASON";

TableDefinition Version()
{
    return {"SYS_PARAM",
            {{"DB_VERSION", "INTEGER", "DEFAULT 0"}},
            {},
            {"VERSION_", "MESSAGES_VERSION", "COMMON_NOT_QUITED", "SRV_PICT_PATH__"}};
}

TableDefinition Journal()
{
    // The old flags come first: QUIT_REASON is filled from them.
    const ColumnList notInserted = {
        {.name = "MESSAGE_ID", .type = "BIGINT", .wasNarrower = true},
        {"QUIT_DATE", "TIMESTAMP", "", "дата квитирования"},
        {"IS_QUITED", "SMALLINT", "", kReplacedByQuitReason},
        {"AUTO_QUITED", "SMALLINT", "", kReplacedByQuitReason},
        {"MESS_LOG_EDITING_UTC", "BIGINT"},
    };
    return {"MESS_LOG",
            notInserted + JournalWrittenColumns(),
            {
                {"PK_MESS_LOG", {"MESSAGE_ID"}, Unique},
                // Every workstation asks for the largest id and the latest acknowledgement once a second.
                {"IX_MLOG_EDITING_DESC", {"MESS_LOG_EDITING_UTC"}, Descending},
                {"IX_MLOG_ID_DESC", {"MESSAGE_ID"}, Descending},
                {"PK_MLOG_NOMER", {"NOMER"}},
                {"PK_MLOG_RAZDEL", {"RAZDEL"}},
                {"PK_MLOG_QUIT_REASON", {"QUIT_REASON"}},
                {"PK_FIREMON_IS_FOR", {"FIREMON_IS_FOR"}},
                {"PK_FIREMON_IS_SENT", {"FIREMON_IS_SENT"}},
                {"PK_DMESSAGE_UTC", {"DMESSAGE_UTC"}},
                {"PK_MESS_LOG_EDITING_UTC", {"MESS_LOG_EDITING_UTC"}},
            },
            {"DATA32_DATCH_TAGPID", "WORKSTATION", "GR", "WS", "B_WASNOTREG", "B_WASDISABL", "NON_TECH_SMS_COUNT",
             "TECH_SMS_COUNT", "ADR_GUID_R5T", "CHOP_NUM_R5T", "DELTA_TIME_CHOP_R5T"}};
}

TableDefinition SmsLog()
{
    const ColumnList id = {{"UID", "BIGINT", "NOT NULL"}};
    const ColumnList answer = {{"ID_IN_SERVICE", "BIGINT"}, {"DEVICEANSWER", "VARCHAR(100)"}};
    return {"SMSHTTPSERV",
            id + SmsLogWrittenColumns() + answer,
            {
                {"PK_SMSHTTPSERV_UID", {"UID"}, Unique},
                {"PK_SMSHTTPSERV_NR", {"RAZDEL", "NOMER"}},
                {"PK_SMSHTTPSERV_STATUS", {"STATUS"}},
                {"PK_SMSHTTPSERV_ID_IN_SERVICE", {"ID_IN_SERVICE"}},
                {"PK_SMSHTTPSERV_CREATED_UTC", {"CREATED_DATETIME_UTC"}},
                {"PK_NEXTTRYSEND_UTC", {"NEXTTRYSEND_DATETIME_UTC"}},
            },
            {"NAMING"}};
}

TableDefinition Objects()
{
    const ColumnList unused = {
        {"LAMP_POS", "INTEGER", "",
         "Не используется. Оставлено для совместимости. Раньше тут иногда хранилась позиция лампочки на окне объектов"},
        {"CHANCTRL_INT", "SMALLINT", "DEFAULT 0"},
        {"CHANCTRL_NUM", "SMALLINT", "DEFAULT 0"},
    };
    return {"OBJECTS",
            ObjectKeyColumns() + ObjectMainColumns() + unused,
            {{"PK_FIREMON_LASTSENT_IX", {"FIREMON_LASTSENT_SERV_UTC"}}, {"PK_FIREMON_ISON", {"FIREMON_ISON"}}},
            {"HOLY_WEEK_HOUR1", "HOLY_WEEK_MIN1", "HOLY_WEEK_HOUR2", "HOLY_WEEK_MIN2", "HOLY_WEEK_ON",
             "HOLY_REST_HOUR1", "HOLY_REST_MIN1", "HOLY_REST_HOUR2", "HOLY_REST_MIN2", "HOLY_REST_ON",
             "TELEPHONE",       "OBXSYSNUM",      "CHANNELTYPE",     "AUTOASK",        "HANDASK",
             "FB_TEST_TR",      "FB_MIN_TR",      "ADDEVENTS",       "TIMETABL_COUNT", "TIMETABL_ALARM",
             "F_4P2_DECODER",   "F_4P2_CODES",    "IS_TIMETABLE",    "IS_TIMETABL",    "IS_MOVING_OBJECT",
             "TEST_COUNT",      "TEST_ALARM",     "MIN_COUNT",       "MIN_ALARM",      "ACCESS_COUNT",
             "ACCESS_ALARM",    "OBJ_R5T_GUID",   "IS_FOR_R5T",      "OBJ_IS_DELETED"}};
}

/// A table with one row for each object.
TableDefinition ObjectPart(const char* name, const char* keyIndex, const ColumnList& columns,
                           const std::vector<const char*>& obsoleteColumns = {})
{
    return {name, ObjectKeyColumns() + columns, {{keyIndex, {"NOMER", "RAZDEL"}, Unique}}, obsoleteColumns};
}

TableDefinition ObjectFeedback()
{
    return ObjectPart(
        "OBJZ_FEEDBACK", "PK_FEEDBACK", ObjectFeedbackColumns() + ColumnList{{"FBCK_SYS_NUM_RADIO", "INTEGER"}},
        {"FBCK_M_INTERNETCHANNEL_1", "FBCK_M_INTERNETCHANNEL_2", "FBCK_SYS_NUM_GSM_SMS_GPRS", "FBCK_SYS_NUM_SOUND",
         "FBCK_HEAR_TIME", "FBCK_SYS_TELE_GSM_SMS_GPRS", "FBCK_SYS_TELE_SOUND", "FBCK_AUTOSENDGSM_TELE1",
         "FBCK_AUTOSENDGSM_TELE2", "FBCK_AUTOSENDGSM_TELE3", "FBCK_AUTOSENDGSM_TELE4", "FBCK_AUTOSENDGSM_SYS_NUM"});
}

TableDefinition ZoneTexts()
{
    return {"OBJZ_ADD_EVE_NEW",
            {
                {"NOMER", "INTEGER", "NOT NULL"},
                {"RAZDEL", "INTEGER", "NOT NULL"},
                {"ZONE", "INTEGER", "NOT NULL"},
                {"BREAK_TEXT", "VARCHAR(100)"},
                {"BREAK_COLOR", "SMALLINT"},
                {"BREAK_QUIT", "SMALLINT"},
                {"RESTORE_TEXT", "VARCHAR(100)"},
                {"RESTORE_COLOR", "SMALLINT"},
                {"RESTORE_QUIT", "SMALLINT"},
            },
            {{"OBJZ_ADD_EVE_NEW_IDX_N_R_Z", {"NOMER", "RAZDEL", "ZONE"}, Unique}}};
}

TableDefinition ResponsiblePersons()
{
    return {"RESPONSIBLE_PERSON",
            {
                {"UID_IN_DEVICE", "INTEGER", "NOT NULL"},
                {"NOMER", "INTEGER", "NOT NULL"},
                {"RAZDEL", "INTEGER", "NOT NULL"},
                {"NAME", "VARCHAR(100)"},
                {"PHONE_1", "VARCHAR(100)"},
                {"PHONE_2", "VARCHAR(100)"},
                {"PHONE_3", "VARCHAR(100)"},
                {"PHONE_4", "VARCHAR(100)"},
                {"PHONE_5", "VARCHAR(100)"},
                {"USERNUM_FORDEV", "SMALLINT", "DEFAULT 0"},
                {"SER_MOBILE_ALARM_BUT", "SMALLINT", "DEFAULT 0"},
            },
            {{"RESPONSIBLE_PERSON_IDX_N_R_U", {"NOMER", "RAZDEL", "UID_IN_DEVICE"}, Unique}}};
}

TableDefinition ObjectImeis()
{
    return {"IMEI_OF_OBJECT",
            {
                {"NOMER", "INTEGER", "NOT NULL"},
                {"RAZDEL", "INTEGER", "NOT NULL"},
                {"IMEI", "BIGINT", "NOT NULL"},
                {"IN_USE", "SMALLINT", "DEFAULT 0"},
            },
            {{"IMEI_OF_OBJECT_IDX_N_R_I", {"NOMER", "RAZDEL", "IMEI"}, Unique}}};
}

TableDefinition ObjectTypes()
{
    return {"OBJECT_TYPES",
            {
                {"OBJECT_TYPE", "SMALLINT"},
                {"OBJECT_NAME", "VARCHAR(50)"},
                kChangeTime,
                kDeletedMark,
            },
            {}};
}

TableDefinition ObjectGroups()
{
    return {"OBJ_GROUPS",
            {
                {"GROUP1_255", "SMALLINT"},
                {"DEST_WS", "VARCHAR(1500)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_OBJGROUP_IX", {"GROUP1_255"}, Unique}}};
}

TableDefinition KeyFobs()
{
    return {"BRELOK11_14_DATA",
            {
                {"BREL_ID", "INTEGER"},
                {"USER_NAME", "VARCHAR(256)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_BRELOK11_14_DATA", {"BREL_ID"}, Unique}}};
}

TableDefinition DeviceTypes(const char* name, const char* keyIndex)
{
    return {name,
            {
                {"DEVICE_TYPE", "SMALLINT"},
                {"DEVICE_SUB_TYPE", "SMALLINT"},
                {"DEVICE_DESC", "VARCHAR(20)", "NOT NULL"},
                {"ZONES_NUM", "SMALLINT"},
                {"DEV_BZ_MASK", "INTEGER"},
                {"DEV_ALW_EZ_MASK", "INTEGER"},
                {"DEV_ALW_SZ_MASK", "INTEGER"},
                {"DEV_ALW_FZ_MASK", "INTEGER"},
                {"DEV_ALW_ABZ_MASK", "INTEGER"},
                {"DEV_ALW_UZ_MASK", "INTEGER"},
                {"DEVICE_ORDER_ZB", "INTEGER", "DEFAULT 0"},
                {"M_DECR_ZONE_NUM", "SMALLINT", "DEFAULT 0"},
                kChangeTime,
                kDeletedMark,
            },
            {{keyIndex, {"DEVICE_TYPE"}, Unique}}};
}

TableDefinition BusActions()
{
    return {"OBX_MESS_ACTIONS",
            {
                {"ACTION_CODE", "SMALLINT"},
                {"ACTION_TEXT", "VARCHAR(150)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_OBXACT_ACODE_IX", {"ACTION_CODE"}, Unique}}};
}

TableDefinition EventCodes()
{
    return {"POINTID_ALT",
            {
                {"TAG_PID_CODE", "INTEGER"},
                {"DEVTYPE", "SMALLINT"},
                {"NEEDQUIT", "SMALLINT"},
                {"COLOR_INDX", "SMALLINT"},
                {"SOUND_ON", "SMALLINT"},
                {"ACTION_PID", "INTEGER"},
                {"TEXT_1_2", "VARCHAR(255)"},
                kChangeTime,
                {.name = "DELETED_MARK",
                 .type = "SMALLINT",
                 .options = "DEFAULT 0 NOT NULL",
                 .fill = CopyEventCodeDeletionFlags},
            },
            {{"PK_PIDALT__DT_PIDCODE_IX", {"DEVTYPE", "TAG_PID_CODE"}, Unique}},
            {"IS_DELETED"}};
}

TableDefinition Holidays()
{
    return {"HOLIDAYS_ZV23",
            {
                {"H_DAY", "SMALLINT"},
                {"H_MONTH", "SMALLINT"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_HOLIDAYS_M_D_IX", {"H_MONTH", "H_DAY"}, Unique}}};
}

TableDefinition NumberShifts()
{
    return {"NUMBERSHIFTS",
            {
                {"REGGROUPID", "INTEGER"},
                {"NUMBERSHIFT", "INTEGER"},
                {"REGIONNAME", "INTEGER"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_REGGROUPID", {"REGGROUPID"}, Unique}}};
}

TableDefinition SendWays()
{
    return {"SMSWAYS_LIST",
            {
                {"M_GUID", "VARCHAR(40)", "NOT NULL"},
                {"M_DEFAULTNESS", "INTEGER"},
                {"M_ISON", "INTEGER", "DEFAULT 0"},
                {"M_WAY_CAPTION", "VARCHAR(255)"},
                {"M_GUID_REFERENT_", "VARCHAR(40)"},
                {"M_SENDTYPE", "INTEGER"},
                {"M_SMS_SETTS__M_PROVIDER", "INTEGER"},
                {"M_SMS_SETTS__M_HOST_ADDR", "VARCHAR(1024)"},
                {"M_SMS_SETTS__M_HOST_PORT", "INTEGER"},
                {"M_SMS_SETTS__M_NAMING", "VARCHAR(1024)"},
                {"M_SMS_SETTS__M_USER", "VARCHAR(512)"},
                {"M_SMS_SETTS__M_USERPASS", "VARCHAR(1024)"},
                {"M_MAILSETS_SMTP_SECURITY_TYPE", "INTEGER"},
                {"M_MAILSETS_M_MAILSERVER", "VARCHAR(1024)"},
                {"M_MAILSETS_M_MAILPORT", "INTEGER", "DEFAULT 0"},
                {"M_MAILSETS_M_MAILLOGIN", "VARCHAR(512)"},
                {"M_MAILSETS_M_MAILSUBJECT", "VARCHAR(512)"},
                {"M_MAILSETS_M_BUSETRANSLIT", "INTEGER", "DEFAULT 0"},
                {"M_MAILSETS_CELLLOGON", "INTEGER", "DEFAULT 0"},
                {"M_MAILSETS_PASSWORDARCHIV", "BLOB SUB_TYPE 0 SEGMENT SIZE 80"},
                {"M_WEAK_ORDER", "INTEGER", "DEFAULT 0 NOT NULL"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_SMSWAYS_LIST_M_GUID", {"M_GUID"}, Unique}, {"PK_SMSWAYS_LIST_M_WEAK_ORDER", {"M_WEAK_ORDER"}}}};
}

TableDefinition LampPositions()
{
    return {"WS_LAM_POS",
            {
                {"NOMER", "INTEGER", "NOT NULL"},
                {"RAZDEL", "INTEGER", "NOT NULL"},
                {"WS", "INTEGER", "NOT NULL"},
                {"LAMPOS", "INTEGER", "NOT NULL"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_N_R_WS", {"NOMER", "RAZDEL", "WS"}, Unique}, {"PK_LAMPOS_WS", {"LAMPOS", "WS"}, Unique}}};
}

TableDefinition SharedSettings()
{
    return {"INTER_WS_SETTS",
            {
                {"UID", "INTEGER", "DEFAULT 0 NOT NULL"},
                {"M_FIREMONITORING_ISON", "INTEGER", "DEFAULT 0"},
                {"M_FIREMONITORING_WS", "INTEGER", "DEFAULT 0"},
                {"M_FIREMONITORING_PORT", "INTEGER", "DEFAULT 0"},
                {"M_FIREMONITORING_HOST", "VARCHAR(1024)"},
                {"M_FIREMONITORING_PAR_USER", "VARCHAR(100)"},
                {"M_FIREMONITORING_PAR_PASS", "VARCHAR(100)"},
                {"M_FIREMONITORING_PAR_HOST", "VARCHAR(1024)"},
                {"M_FIREMONITORING_PAR_PORT", "VARCHAR(10)"},
                {"M_FIREMONITORING_SER_CONNECTED", "INTEGER", "DEFAULT 0"},
                {"M_FIREMONITORING_SER_TRIG_LOST", "INTEGER", "DEFAULT 0"},
                {"M_FIREMONITORING_SER_TRIG_GOOD", "INTEGER", "DEFAULT 0"},
                {"INDIC_FOR_CLI_IPRECEIVER_ON", "INTEGER"},
                {"INDIC_FOR_CLI_PRIVCABINET_ON", "INTEGER"},
                {"INDIC_FOR_CLI_MODEM_ON", "INTEGER"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_INTER_WS_SETTS_UID", {"UID"}, Unique}}};
}

TableDefinition MessageTypes()
{
    return {"MESS_TYPES",
            {
                {"MESS_TYPE", "SMALLINT", "DEFAULT 0 NOT NULL"},
                {"LOADER_TEXT", "VARCHAR(100)"},
                {"COLOR", "SMALLINT", "DEFAULT 0"},
                {"IS_QUIT", "SMALLINT", "DEFAULT 0"},
                {"MESS_TEXT", "VARCHAR(100)"},
                {"SHOW_MASK1_OR_ZONE0", "SMALLINT", "DEFAULT 0"},
                {"SHOW_USER", "SMALLINT", "DEFAULT 0"},
                {"SHOW_DATA", "SMALLINT", "DEFAULT 0"},
                {"USER_COLOR_INDX", "SMALLINT", "DEFAULT 0"},
                {"USER_COLOR_USED", "SMALLINT", "DEFAULT 0"},
                {"DEF_IS_QUIT", "SMALLINT", "DEFAULT 0"},
                {"DEF_MESS_TEXT", "VARCHAR(100)"},
                {"MESS_IS_TEMP", "SMALLINT", "DEFAULT 0"},
                {"MESS_SOUND_ISON", "SMALLINT", "DEFAULT 0"},
                {"MESS_SOUND_PACK", "SMALLINT", "DEFAULT 0"},
                {"MESS_SOUND_BODY", "BLOB SUB_TYPE 0 SEGMENT SIZE 80", "DEFAULT NULL"},
                {"MESS_ORIG_SOUND_BODY_SIZE", "INTEGER"},
                {"MESS_ORIG_SOUND_BODY_CRC16", "INTEGER"},
                {"MESS_ORIG_SOUND_EXT", "VARCHAR(10)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_MESS_TYPES", {"MESS_TYPE"}, Unique}}};
}

TableDefinition WorkstationRights()
{
    return {"WS_RIGHTS",
            {
                {"WS_CLIENT_NUM", "SMALLINT"},
                {"CAN_QUIT", "SMALLINT"},
                {"CAN_OPEN_PCONF", "SMALLINT"},
                {"CAN_EDIT_BASE", "SMALLINT"},
                {"CAN_REPORT", "SMALLINT"},
                {"ISENABLETOCONNECT", "SMALLINT", "DEFAULT 0"},
                {"INADDRIP_FOR", "INTEGER", "DEFAULT 0"},
                {"LOGIN_FOR", "VARCHAR(20)"},
                {"PASSW_FOR", "VARCHAR(10)"},
                kPasswordHashColumn,
                {"WS_NAME", "VARCHAR(255)", "DEFAULT '?'"},
                {"MESS_FILTER", "VARCHAR(426)"},
                {"MESS_FILTER_N", "VARCHAR(426)"},
                {"MESS_FILTER_L", "VARCHAR(426)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_WS_RIGHT_CLNUM_IX", {"WS_CLIENT_NUM"}, Unique}}};
}

TableDefinition ResponseTeams()
{
    return {"GBRS",
            {
                {"GBR_NUM", "SMALLINT"},
                {"GBR_NAME", "VARCHAR(300)"},
                {"GBR_CELL", "VARCHAR(80)"},
                kChangeTime,
                kDeletedMark,
            },
            {{"PK_GBRS_NUM_IX", {"GBR_NUM"}, Unique}}};
}

TableDefinition Colors()
{
    return {"COLORS",
            {
                {"COLOR", "SMALLINT"},
                {"COLOR_NAME", "CHAR(10)"},
                {"COLOR_CODE", "INTEGER"},
                kChangeTime,
                kDeletedMark,
            },
            {{.name = "PK_COLORS", .columns = {"COLOR"}, .kind = Unique, .anyDefinitionWillDo = true}}};
}

TableDefinition Operators()
{
    return {"OPERS",
            {
                {"OPERID", "SMALLINT", "DEFAULT 0 NOT NULL"},
                {"NAME", "VARCHAR(30)"},
                {"OPERPASSWORD", "CHAR(10)"},
                kPasswordHashColumn,
                // kFullOperatorRights
                {"RIGHTS_32SET", "INTEGER", "DEFAULT 268374014"},
                {"CANREADONLY", "SMALLINT", "DEFAULT 0"},
                {"CANEDITBASE", "SMALLINT", "DEFAULT 1"},
                {"CANQUIT", "SMALLINT", "DEFAULT 1"},
                {"CANSHUTDOWNZONES", "SMALLINT", "DEFAULT 1"},
                {"CANSHUTDOWNOBJECTS", "SMALLINT", "DEFAULT 1"},
                {"CANDIRECTPERIODICS", "SMALLINT", "DEFAULT 1"},
                kChangeTime,
                kDeletedMark,
            },
            {{"IX_OPERS", {"NAME", "OPERPASSWORD"}, Unique}, {"PK_OPERS", {"OPERID"}, Unique}}};
}

std::vector<TableDefinition> WithChangeTimeIndices(std::vector<TableDefinition> tables)
{
    for (TableDefinition& table : tables) {
        if (std::ranges::count(kChangeTrackedTables, QString(table.name)) > 0)
            table.indices.push_back({QString(table.name) + "_UTCX", {kChangeTime.name}});
        // The others are small enough to be read whole by the poll for the latest change.
        if (table.name == QString("OBJECTS") || table.name == QString("WS_LAM_POS"))
            table.indices.push_back({QString(table.name) + "_UTC_DESC", {kChangeTime.name}, Descending});
    }
    return tables;
}

} // namespace

const std::vector<TableDefinition>& StationTables()
{
    // OBJECTS precedes OBJZ_FEEDBACK, whose conversion sets the change time of the objects it touches.
    static const std::vector<TableDefinition> tables = WithChangeTimeIndices({
        Journal(),
        Version(),
        Objects(),
        ObjectPart("OBJZ_4P2", "PK_4P2", Object4p2Columns()),
        ObjectPart("OBJZ_DATA", "PK_DATA", ObjectDataColumns()),
        ObjectFeedback(),
        ObjectPart("OBJZ_SMSR5T", "PK_OBJZ_SMSR5T", ObjectClientMessageColumns(), {"SMSR5T_CELL"}),
        ZoneTexts(),
        ResponsiblePersons(),
        ObjectImeis(),
        ObjectTypes(),
        ObjectGroups(),
        KeyFobs(),
        DeviceTypes("DEVICES", "PK_DEV_TYPE_IX"),
        DeviceTypes("DEVICESOFUSER", "PK_DEVOFUSER_TYPE_IX"),
        BusActions(),
        EventCodes(),
        Holidays(),
        NumberShifts(),
        SendWays(),
        LampPositions(),
        SharedSettings(),
        MessageTypes(),
        WorkstationRights(),
        ResponseTeams(),
        Colors(),
        Operators(),
        SmsLog(),
    });
    return tables;
}

const TableDefinition& StationTable(const QString& name)
{
    const auto found = std::ranges::find(StationTables(), name, &TableDefinition::name);
    if (found == StationTables().end())
        throw std::invalid_argument("no table " + name.toStdString());
    return *found;
}

const ColumnList& JournalWrittenColumns()
{
    static const ColumnList columns = {
        {"DMESSAGE", "TIMESTAMP"},
        {"DMESSAGE_UTC", "BIGINT"},
        {"M_TIME_DEV_UTC", "BIGINT"},
        {"M_TIME_DEV_WAS_NULL", "SMALLINT"},
        {"M_TIME_DEV_WAS_OLD", "SMALLINT"},
        {"CREATED_BY_IP_RECEIVER", "SMALLINT"},
        {"NOMER", "SMALLINT"},
        {"RAZDEL", "SMALLINT"},
        {"MESS_TYPE", "SMALLINT"},
        {.name = "QUIT_REASON",
         .type = "SMALLINT",
         .options = "DEFAULT 0",
         .comment = "статус квитирования. Смотри enum QUIT_REASON в программе",
         .fill = DeriveQuitReasons},
        {"COLOR", "SMALLINT"},
        {"NUA_TYPE", "SMALLINT"},
        {"NEW_COD_X77_MESS", "SMALLINT", "DEFAULT 0"},
        {"FIREMON_IS_FOR", "SMALLINT"},
        {"FIREMON_IS_SENT", "SMALLINT"},
        {"FIREMON_STATUS", "SMALLINT"},
        {"FIREMON_ALARM", "SMALLINT"},
        {"DATAWORD", "INTEGER"},
        {"CANAL_NUMBER", "SMALLINT"},
        {"CANALNUMBER_PER", "SMALLINT"},
        {"GSM_SIG_LVL", "SMALLINT"},
        {"POWER_LEVEL", "VARCHAR(2)"},
        {"MESS_COMMENT", "VARCHAR(128)"},
        {"USERID", "SMALLINT"},
        {"OPERID", "SMALLINT"},
        {"F_18_ZORVANEDNOW", "SMALLINT", "DEFAULT 0"},
        {.name = "TAGPOINTID32", .type = "INTEGER", .options = "DEFAULT 0", .formerName = "DATA32_DATCH_TAGPID"},
        {"BISLEVEL_FORRD", "SMALLINT", "DEFAULT 0"},
        {"BYLEVEL__FORRD", "SMALLINT", "DEFAULT 0"},
        {"GBR_NUM_ZN", "SMALLINT", "DEFAULT 0"},
        {"GR_ID__REAL_NOMER", "INTEGER", "DEFAULT 0"},
        {"GR_ID__REGION____", "INTEGER", "DEFAULT 0"},
        {"GR_ID__REGGROUPID", "INTEGER", "DEFAULT 0"},
        {"TYPEFOR_CLIENTFILTER", "SMALLINT", "DEFAULT 0"},
    };
    return columns;
}

const ColumnList& SmsLogWrittenColumns()
{
    static const ColumnList columns = {
        {"STATUS", "SMALLINT", "DEFAULT 0"},
        {"CREATED_DATETIME_UTC", "BIGINT", "DEFAULT 0 NOT NULL"},
        {"PROVIDER", "SMALLINT", "DEFAULT 0 NOT NULL"},
        {"NEXTTRYSEND_DATETIME_UTC", "BIGINT", "DEFAULT 0 NOT NULL"},
        {"CONTROL_INTERVAL_USED_MINUTES", "SMALLINT", "DEFAULT 0 NOT NULL"},
        {"MESSTEXT", "VARCHAR(200)"},
        {"PHONENUM", "VARCHAR(12)"},
        {"SENDWAYGUID", "VARCHAR(40)"},
        {"NOMER", "INTEGER"},
        {"RAZDEL", "INTEGER"},
    };
    return columns;
}
