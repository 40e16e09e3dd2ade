#pragma once

#include "common/obj_addr.h"
#include "station/core/told_once.h"

struct DecodedMessage;
struct EventContext;

/// Devices that report alarms here for an object without a card: a mistyped number, or a partition that was forgotten.
/// Nobody hears them, so the operators at the server and the clients are told once of each object, and in the next
/// shift once more: the first alarm may have been a technician's test, and the card forgotten.
class UnknownObjects {
public:
    void Note(const DecodedMessage& message);
    /// For an object that has lost its card: the operator may have been told before it had one.
    void Forget(s_ObjAddr address);
    /// Call it every second.
    void TellOperators(const EventContext& context);

private:
    ToldOnce m_objects;
    quint16 m_listener = 0;  ///< The operator at the server.
    s_TickTimer m_shift{8h}; ///< Of the clients' operators, who change unseen.
};
