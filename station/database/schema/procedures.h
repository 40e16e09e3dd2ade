#pragma once

#include <QStringList>

/// Every stored procedure of the database. The last eight only ever have an empty body.
inline constexpr const char* kStoredProcedures[] = {
    "PR_GET__GENERATORZ",
    "PR_UPDATE_OBJECT_TABLEZ",
    "PR_GET_LASTCHA_OBJECTZ",
    "PR_GET_LASTCHA_LST_WITH_DEL",
    "PR_GET_QUITING_REFRESH_LIST",
    "PR_GET_MIN_NONQUITED_ID",
    "PR_SHOWLOG_GET_NEW_COUNT",
    "PR_SHOWLOG_GET_MESSAGES",
    "PR_CLEAR_OBJECTS_FANTOMS",
    "PR_INS_INTO_MESSLOG_GET_ID",
    "PR_GET_NEW_UIDS",
    "PR_INS_INTO_SMSHTTPSERV_GET_ID",
    "PR_COPY_SERVER_WSLAMPPOS",
    "PR_GET__CAN_WS_EDIT_OBJ_EXCLUS",
    "PR_GET__END_WS_EDIT_OBJ_EXCLUS",
    "PR_INS_INTO_ADDRGUIDZ_GET_ID",
    "PR_GET_LASTCHA_LST_WITHOUT_DEL",
    "PR_RECALC_LAMPS_ON_SERVER_ONLY",
    "PR_ADDPULTOBJECT",
    "PR_CHANGE_NUMRAZDEL_OF_OBJECT",
    "PR_DEL_OBJECT_AND_MAKE_TEMPLATE",
};

/// The "create or alter procedure" statements of the procedures that have a body.
QStringList StoredProcedureTexts();
