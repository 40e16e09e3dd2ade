#pragma once

#include "common/obj_addr.h"
#include "station/objects/event_codes.h"

/// Where the objects' timers send their events. Event processing stands behind it.
class SystemEventSink {
public:
    virtual ~SystemEventSink() = default;

    /// False while an event would be dropped: the data are not loaded, the station is starting or kind 'A' is held.
    virtual bool AcceptsSystemEvents() const = 0;
    /// With `repeatMark` the event repeats a loss already reported and needs no acknowledgement.
    virtual void ProMes_MakeSystemEvent(SystemEventCode code, s_ObjAddr address, bool repeatMark) = 0;
};
