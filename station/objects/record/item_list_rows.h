#pragma once

#include "common/obj_addr.h"
#include "station/objects/record/item_lists.h"

class Database;

// Each replaces all rows of one object, or throws DatabaseError and leaves the old ones. None touches the object's
// change time, so other workstations see the rows only when the object itself is saved.

void ObjZoneTexts_SaveToBase(Database& db, s_ObjAddr key, const ObjAddEventsList& list);
void ObjUsers_SaveToBase(Database& db, s_ObjAddr key, const s_RespPersonList& list);
void ObjImei_SaveToBase(Database& db, s_ObjAddr key, const ObjImeiList& list);
