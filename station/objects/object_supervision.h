#pragma once

#include "common/obj_addr.h"
#include "station/objects/record/security_schedule.h"

#include <chrono>
#include <set>

class CObjectCondition;
class CZV3ObjectsList;
class SystemEventSink;
struct s_ObjTimers;
struct s_ProgramSettings;

/// The server's tick, once a second: raises the events of expired intervals and of pending flags, and ends
/// maintenance periods. No interval of an ignored object runs out, and none on a client: it shows only the losses that
/// the server sends.
void CZorvanNView_ticktimers(CZV3ObjectsList& objects, const s_ProgramSettings& settings, SystemEventSink& sink);

/// Begins all periods anew, for a server that has heard no device since it loaded its objects. What was lost stays so.
void BeginObjectIntervals(CZV3ObjectsList& objects);

/// Lets maintenance and the ignoring of alarms run out as they would have, had the computer not slept: their timers
/// stand still meanwhile, and would keep the alarms quiet for longer than the operator has set.
void CountSleep(CZV3ObjectsList& objects, std::chrono::milliseconds slept);

/// Before its time, or when that is over. The next tick journals it.
void StopIgnoringAlarms(CObjectCondition& object, s_ObjTimers& timers);

/// A client's interval may be of any age: the server tells it when the maintenance is over.
bool IsUnderMaintenance(const s_ObjTimers& timers, quint8 workstation);

/// On the server, for every message of a device: the object is alive, so its periodic intervals begin anew.
/// The panel's own report of a loss makes the protection interval due instead.
void CZorvanNView_ResetSomeTimersByNewMessage_N(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key,
                                                quint16 messageCode);

// The schedule checks are for the time when an operator is on shift and the database is not being worked on; the
// caller sees to that. An object whose schedule has just become violated is added to `newlyViolated`, from which
// the server raises the event.

/// Updates `m_bTimeTableAlarm` and returns it; always false for an ignored object.
bool CheckObjectTimeTableState(CObjectCondition& object, s_ObjAddr key, int minute, DayType day,
                               std::set<s_ObjAddr>& newlyViolated);
/// One object, now.
bool CheckTimeTableForAnObject(CZV3ObjectsList& objects, s_ObjAddr key, const HolidaySet& holidays,
                               std::set<s_ObjAddr>& newlyViolated);
bool CZorvanNView_CheckTimeTableForAllObjects_retIfAnyAlarmed(CZV3ObjectsList& objects, const HolidaySet& holidays,
                                                              std::set<s_ObjAddr>& newlyViolated);
/// True for the null address, false for an unknown object.
bool CZorvanNView_CheckTimeTableForAnObject_retIfCanUseReglament(const CZV3ObjectsList& objects, s_ObjAddr key,
                                                                 const HolidaySet& holidays);
