#pragma once

#include "common/obj_addr.h"
#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"
#include "station/objects/record/item_lists.h"

#include <map>

struct EventContext;

/// On the server: keeps each object's list of the devices that have reported for it.
class ImeiRecorder {
public:
    explicit ImeiRecorder(EventContext& context) : m_context(context) {}

    /// A device that is not listed yet will be, and is in use unless the object has one that is.
    void Record(s_ObjAddr address, quint64 imei);
    /// Stores the new ones together. After a power cut hundreds of devices may report over a channel that they have
    /// never used, and on a hard disk a transaction for each would keep the alarms behind them waiting for a minute.
    void Commit();

private:
    EventContext& m_context;
    std::map<s_ObjAddr, ObjImeiList> m_changed;
    s_TickTimer m_failureNotices = s_TickTimer::Expired(1min);
};
