#pragma once

#include "station/core/records/send_way.h"

struct ObjectConfig;

/// Has every message of the object sent to `address` through a new way of the fitting type, which is returned for the
/// test to point at its server.
s_SendWay& AddRecipient(ObjectConfig& object, int index, const QString& address, s_SendWaysSetts& ways);
