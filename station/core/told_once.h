#pragma once

#include "common/threads/tick_timer.h"

#include <QSet>
#include <QStringList>

/// Names that the operator is told once each, a few in a notice, since there may be any number of them.
class ToldOnce {
public:
    void Note(const QString& name);
    /// The new names, as in "1, 2 и ещё 3". Empty within ten minutes of the last ones.
    QString TakeNew();

private:
    QSet<QString> m_known; ///< Told, or waiting to be.
    QStringList m_waiting;
    s_TickTimer m_pause = s_TickTimer::Expired(10min);
};
