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

/// The FIREMON_ columns: what the fire-monitoring service is to be told.
struct s_FireMonMark {
    bool bIsFor = false;
    quint16 Status = 0;
    quint16 Alarm = 0;

    bool operator==(const s_FireMonMark&) const = default;
};

/// A new row of MESS_LOG, with the columns that no workstation keeps in memory and what the personal cabinet is told.
struct s_datafor_pr_INS_INTO_MESSLOG_GET_ID : CJournalElement {
    bool hasRow = false; ///< Complete, and to be inserted.
    s_FireMonMark fireMark;
    quint8 filterKind = 0; ///< TYPEFOR_CLIENTFILTER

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

/// The rows that wait for the personal-cabinet server. When it is full, the oldest gives way.
class CabinetQueue : public s_LockedQueue<JournalInsert> {
public:
    static constexpr std::size_t kMaxRows = 1000;

    CabinetQueue() : s_LockedQueue(kMaxRows) {}
};
