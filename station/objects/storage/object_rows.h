#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"
#include "station/core/time_key.h"
#include "station/objects/record/object_config.h"
#include "station/objects/record/object_timers.h"

class CZV3ObjectsList;
class Database;
class Row;

// An object as the database holds it. A database failure is thrown as DatabaseError.

/// Writes the five object tables and the three item lists, all or nothing. A text that is too long for its column is an
/// error.
void WriteObjectToBase(Database& db, s_ObjAddr address, const ObjectConfig& object, const ObjectIntervals& intervals,
                       TimeKey changeTime);

/// Replaces an object's IMEIs for all workstations, all or nothing. Does not throw.
Status StoreObjectImeis(Database& db, s_ObjAddr address, const ObjImeiList& list);

/// Reads a row of pr_GET_LASTCHA_OBJECTZ over `object`. Most NULL columns leave their member alone; the item lists
/// are not in the row. A way that is not in `ways` is replaced by the rule that chooses by the address.
void ReadObjectRow(const Row& row, const s_SendWaysSetts& ways, ObjectConfig& object);
ObjectIntervals ReadObjectIntervals(const Row& row);

/// NOMER and RAZDEL of a row; the null address unless they form a valid one.
s_ObjAddr ValidAddressOfRow(const Row& row);

/// Replaces the three item lists of the given objects by what their tables hold.
void LoadItemLists(Database& db, CZV3ObjectsList& objects, const std::set<s_ObjAddr>& addresses);
