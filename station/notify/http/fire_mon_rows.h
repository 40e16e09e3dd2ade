#pragma once

// What the fire-monitoring exchange reads from and writes to OBJECTS and MESS_LOG. Everything throws DatabaseError.
//
// A batch is oldest first and never ends inside a run of equal times, since the next one starts after its last time.
// It holds at most 500 objects or 2500 events, unless one such run alone is longer.

#include "station/notify/http/fire_mon_records.h"

#include <map>
#include <set>

class Database;

/// The objects whose data changed after the one time, but not after the other. In place of one that is no longer
/// monitored comes another partition of its number that is, if there is one.
std::vector<s_FireMonObjectDescribe> SelectFireMonObjects(Database& db, TimeKey after,
                                                          const std::map<qint16, QString>& objectTypes,
                                                          TimeKey until = std::numeric_limits<TimeKey>::max());
/// The different times of change after the given one.
std::set<TimeKey> FireMonObjectTimes(Database& db, TimeKey after);
/// Unsent events later than `after`, and those whose id is above `afterId` whatever their time.
std::vector<s_FireMonObjectEvent> SelectFireMonEvents(Database& db, TimeKey after, qint64 afterId);
/// The highest id among those that are marked as sent; 0 when there is none.
qint64 LastSentFireMonEvent(Database& db);

/// An object that has been edited since keeps its newer time, and so is selected again.
void MarkFireMonObjectsSent(Database& db, const std::vector<s_FireMonObjectDescribe>& objects, TimeKey mark);
void MarkFireMonEventsSent(Database& db, const std::vector<s_FireMonObjectEvent>& events);
