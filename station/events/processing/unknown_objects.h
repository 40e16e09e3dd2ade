#pragma once

#include "common/obj_addr.h"
#include "station/core/told_once.h"

class OperatorInterface;
struct DecodedMessage;

/// Devices that report alarms here for an object without a card: a mistyped number, or a partition that was forgotten.
/// Nobody hears them, so the operator is told, once of each object.
class UnknownObjects {
public:
    void Note(const DecodedMessage& message);
    /// For an object that has lost its card: the operator may have been told before it had one.
    void Forget(s_ObjAddr address);
    /// Call it every second.
    void TellOperator(OperatorInterface& ui);

private:
    ToldOnce m_objects;
};
