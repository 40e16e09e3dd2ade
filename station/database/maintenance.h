#pragma once

#include "common/obj_addr.h"
#include "station/core/time_key.h"
#include "station/database/connection.h"

#include <map>

class Progress;
struct s_FireMonConnSetts;

/// The change time for an edit that begins now: now, unless a row of the table has that time or a later one. Throws
/// DatabaseError.
TimeKey NextChangeTimeOfTable(Database& db, const QString& table);

/// The history keeps the number under which it happened. A row that still waits, for an operator or for the
/// fire-monitoring service, is of no use to either without its object. Throws DatabaseError.
void MoveOpenJournalRows(Database& db, s_ObjAddr from, s_ObjAddr to);

// Each of these is all-or-nothing, and may be called inside the caller's transaction.

/// Gives every row of the reference tables a new change time, so that all workstations reload them.
/// A progress window runs the event loop inside the transaction: pass none while alarms are being taken in.
Status DB_InitTables_TouchAll(Database& db, Progress* progress = nullptr);

/// The time to give an object that the fire-monitoring service must hear of again: `now`, unless another object has
/// that time or a later one. The exchange takes only what is later than all it has sent, and clocks differ. Throws
/// DatabaseError.
TimeKey FireMonitoringChangeTime(Database& db, TimeKey now);

/// Removes an object from all its tables and leaves a deletion marker for the other workstations to find.
Status Objects_TouchOrDeleteInBase(Database& db, s_ObjAddr address);

/// Moves an object to the address `to`, replacing what was there, and leaves a deletion marker at `from`. Its
/// journal rows that still wait for acknowledgement or for the fire-monitoring service go along.
/// `saveLampPosition` stores the lamp under the new address with the given change time; it may throw DatabaseError.
Status Objects_RenumberInBase(Database& db, s_ObjAddr from, s_ObjAddr to,
                              const std::function<void(TimeKey changeTime)>& saveLampPosition = {});

/// Makes sure that the object of the station's own control panel exists and is live. Throws DatabaseError.
void Objects_EnsureStationPanelObject(Database& db);

/// True when the workstation has no lamp position at all; false also when that cannot be found out.
bool LampPos_WsLacksPositions(Database& db, quint8 workstation);

/// Gives a workstation without lamp positions its first ones. A client gets the server's. For the server,
/// `storeOldPositions` is handed those that earlier versions kept in OBJECTS; it adds the ones from the old positions
/// file and saves them all.
Status LampPos_CopyServerPositionsToWs(Database& db, quint8 workstation,
                                       const std::function<Status(const std::map<s_ObjAddr, int>&)>& storeOldPositions);

/// Stores the fire-monitoring connection where every workstation finds it.
Status SaveToBase(Database& db, const s_FireMonConnSetts& settings);
