#pragma once

#include "station/core/told_once.h"

class OperatorInterface;
struct DecodedMessage;

/// Devices that report alarms here for an object without a card: a mistyped number, or a partition that was forgotten.
/// Nobody hears them, so the operator is told, once of each object.
class UnknownObjects {
public:
    void Note(const DecodedMessage& message);
    /// Call it every second.
    void TellOperator(OperatorInterface& ui);

private:
    ToldOnce m_objects;
};
