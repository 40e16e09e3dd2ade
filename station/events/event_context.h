#pragma once

#include "station/events/event_outputs.h"

#include <deque>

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

    /// The objects at which a black-listed user has acted; the server raises event 281 for each.
    std::deque<s_ObjAddr> blackListedUsers = {};
};
