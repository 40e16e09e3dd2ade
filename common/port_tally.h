#pragma once

#include "common/threads/tick_timer.h"

#include <QHostAddress>

/// Counts something that a stranger can cause at will on a port, and logs the count at most once a minute.
class PortTally {
public:
    explicit PortTally(QString subject);

    void Add(quint64 count, const QHostAddress& peer);
    /// Call it now and then. The first count after a quiet minute is logged at once.
    void LogIfDue();

private:
    const QString m_subject;
    quint64 m_count = 0;
    QHostAddress m_lastPeer;
    s_TickTimer m_pause;
};
