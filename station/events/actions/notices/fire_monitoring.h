#pragma once

#include "station/events/journal/insert_record.h"

struct EventContext;

// What the fire-monitoring service can be told, as its status and alarm numbers.

constexpr s_FireMonMark kFireMarkWarning{true, 101, 501};
constexpr s_FireMonMark kFireMarkFire{true, 103, 501};
constexpr s_FireMonMark kFireMarkFault{true, 101, 505};
constexpr s_FireMonMark kFireMarkRestored{true, 104, 0};
constexpr s_FireMonMark kFireMarkLinkLost{true, 0, 504};
constexpr s_FireMonMark kFireMarkLinkRestored{true, 0, 506};

/// `mark` on the server for an object under fire monitoring; the empty mark for every other, and for the end of a fire
/// while another partition of the object burns.
s_FireMonMark FireMon_MarkRowForService(const EventContext& context, s_ObjAddr address, s_FireMonMark mark);
