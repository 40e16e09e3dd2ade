#pragma once

#include "common/obj_addr.h"
#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"

struct EventContext;

/// On the server: keeps each object's list of the devices that have reported for it.
class ImeiRecorder {
public:
    explicit ImeiRecorder(EventContext& context) : m_context(context) {}

    /// A device that is not listed yet is stored, and is in use unless the object has one that is.
    void Record(s_ObjAddr address, quint64 imei);

private:
    EventContext& m_context;
    s_TickTimer m_failureNotices = s_TickTimer::Expired(1min);
};
