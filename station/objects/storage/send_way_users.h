#pragma once

#include "station/core/records/send_way.h"

class CZV3ObjectsList;
class Database;

/// Whose notifications would end with a send way: a line for each rule that stands for it, and for the first objects
/// whose recipients or emergency SMS use it. Empty when nobody does.
QString NamesOfSendWayUsers(const CZV3ObjectsList& objects, const s_SendWaysSetts& ways, const QUuid& way);

/// Has the objects in the database use `to` wherever they use `from`. Throws DatabaseError.
void ReplaceSendWayOfObjects(Database& db, const QUuid& from, const QUuid& to);
