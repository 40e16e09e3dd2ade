#pragma once

#include "common/threads/tick_timer.h"

#include <QSet>
#include <QStringList>

class OperatorInterface;
struct DecodedMessage;

/// Devices that report alarms here for an object without a card: a mistyped number, or a partition that was forgotten.
/// Nobody hears them, so the operator is told, once of each object.
class UnknownObjects {
public:
    void Note(const DecodedMessage& message);
    /// Call it every second. Rarely speaks, since a stranger can make up any number of objects.
    void TellOperator(OperatorInterface& ui);

private:
    QSet<QString> m_known; ///< Told, or waiting to be.
    QStringList m_waiting;
    s_TickTimer m_notices = s_TickTimer::Expired(10min);
};
