#pragma once

#include "common/threads/tick_timer.h"
#include "station/events/event_outputs.h"

#include <deque>
#include <map>

class Journal;
class OperatorInterface;
class ReferenceData;
class StationState;

/// What the steps of event processing work on. The message processor owns it.
struct EventContext {
    StationState& state;
    ReferenceData& data;
    Journal& journal;
    OperatorInterface& operatorInterface;
    EventOutputs outputs = {};

    /// The objects whose alarms an operator has asked to ignore, each with the time that is left for it.
    std::map<s_ObjAddr, s_TickTimer> ignoredAlarms = {};
    /// The objects at which a black-listed user has acted; the server raises event 281 for each.
    std::deque<s_ObjAddr> blackListedUsers = {};
};
