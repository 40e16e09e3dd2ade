#pragma once

#include "station/database/schema/table_definition.h"

/// Every table of the current version, in the order in which they are brought up to date.
const std::vector<TableDefinition>& StationTables();

const TableDefinition& StationTable(const QString& name);

/// The tables whose rows carry LASTCHANGETIME_UTC and DELETED_MARK, so that every workstation can follow
/// them. pr_GET_NEW_UIDS reports them in this order, as VAL_2_01 to VAL_2_18.
inline constexpr const char* kChangeTrackedTables[] = {
    "OBJECTS",       "POINTID_ALT",  "OBJ_GROUPS", "WS_RIGHTS",      "GBRS",         "OBX_MESS_ACTIONS",
    "HOLIDAYS_ZV23", "NUMBERSHIFTS", "OPERS",      "COLORS",         "DEVICES",      "DEVICESOFUSER",
    "OBJECT_TYPES",  "MESS_TYPES",   "WS_LAM_POS", "INTER_WS_SETTS", "SMSWAYS_LIST", "BRELOK11_14_DATA",
};

/// The columns of MESS_LOG that an insert writes, which are the inputs of pr_INS_INTO_MESSLOG_GET_ID.
const ColumnList& JournalWrittenColumns();

/// The inputs of pr_INS_INTO_SMSHTTPSERV_GET_ID, in order.
const ColumnList& SmsLogWrittenColumns();

/// The salted hash of the password, in OPERS and WS_RIGHTS; null when there is no password.
inline constexpr ColumnDefinition kPasswordHashColumn = {"PASSWORD_HASH", "VARCHAR(128)"};
