#pragma once

#include "common/threads/locked_queue.h"
#include "station/events/journal/journal_element.h"
#include "station/objects/record/object_condition.h"

#include <QByteArray>

#include <optional>

class CEventCodeDict;
class Database;

/// The state of a row's object, for the personal cabinet.
struct ObjectStatusBlock {
    quint32 statusBits = 0;
    quint32 ZONE_BEING_MASK = 0;
    quint32 ZONE_ENTER_MASK = 0;
    quint32 ZONE_SHUTDOWN_MASK = 0;
    quint32 ZONE_FIRE_MASK = 0;
    quint32 ZONE_ALARM_BUTTON_MASK = 0;
    quint32 ZONE_PASSAGE_MASK = 0;
    quint32 ZONE_ODS_MASK = 0;
    quint32 ma_BZM = 0;
    quint32 ma_AZM = 0;
    quint32 ma_GZM = 0;
};

/// The values of one new row of MESS_LOG, and what the personal cabinet is told beside them.
struct s_datafor_pr_INS_INTO_MESSLOG_GET_ID {
    bool hasRow = false; ///< Complete, and to be inserted.

    TimeKey DMESSAGE_UTC = 0;
    TimeKey M_TIME_DEV_UTC = 0;
    bool M_TIME_DEV_WAS_NULL = false;
    bool M_TIME_DEV_WAS_OLD = false;
    bool CREATED_BY_IP_RECEIVER = false;
    s_ObjAddr address; ///< NOMER and RAZDEL.
    quint16 MESS_TYPE = 0;
    quint8 QUIT_REASON = kQuitNotSet;
    quint16 COLOR = 0;
    char NUA_TYPE = 0;
    quint8 NEW_COD_X77_MESS = 0;
    bool FIREMON_IS_FOR = false;
    bool FIREMON_IS_SENT = false;
    quint16 FIREMON_STATUS = 0;
    quint16 FIREMON_ALARM = 0;
    quint16 DATAWORD = 0;
    quint8 CANAL_NUMBER = kNoPrimaryChannel;
    quint8 CANALNUMBER_PER = kNoTransmitChannel;
    quint8 GSM_SIG_LVL = 0;
    QString POWER_LEVEL;
    QString MESS_COMMENT;
    quint8 USERID = 0;
    quint16 OPERID = 0;
    bool F_18_ZORVANEDNOW = false;
    quint32 TAGPOINTID32 = 0;
    bool BISLEVEL_FORRD = false;
    quint8 BYLEVEL__FORRD = 0;
    quint16 GBR_NUM_ZN = 0;
    quint32 GR_ID__REAL_NOMER = 0;
    quint32 GR_ID__REGION____ = 0;
    quint32 GR_ID__REGGROUPID = 0;
    quint8 TYPEFOR_CLIENTFILTER = 0;

    // Only for the personal cabinet.
    std::optional<ObjectStatusBlock> status;
    std::optional<DeviceVersion> cpuReset;
    quint16 deviceType = 10;
    quint32 colorRgb = 0;     ///< Red in the low byte.
    quint8 panelLevel = 0;    ///< "SIG_LVL_RSV"
    quint8 repeaterLevel = 0; ///< "SIG_LVL_RET"
    QString rowIdText;        ///< "ZORVAN_UID": the row that was written or acknowledged.
    QString operatorIdText;   ///< "OPER_ID"

    /// Writes the row and returns its id. Throws DatabaseError.
    qint64 InsertIntoMessLog(Database& db) const;
    /// One line of UTF-8 for the personal cabinet. May be called from any thread.
    QByteArray ToJsonLine(const CEventCodeDict& signalTable) const;
};

using JournalInsert = s_datafor_pr_INS_INTO_MESSLOG_GET_ID;

/// The rows that wait for the personal-cabinet server. When it is full, new rows are refused.
class CabinetQueue : public s_LockedQueue<JournalInsert> {
public:
    static constexpr std::size_t kMaxRows = 1000;

    CabinetQueue() : s_LockedQueue(kMaxRows) {}
};
