#pragma once

#include "common/threads/tick_timer.h"

#include <QSet>
#include <QStringList>

/// Names that the operator is told once each, a few in a notice, since there may be any number of them.
class ToldOnce {
public:
    /// From one notice to the next a minute passes for each name that is known: a few come soon, and hundreds rarely.
    explicit ToldOnce(std::chrono::milliseconds longestPause = 1h) : m_longestPause(longestPause) {}

    void Note(const QString& name);
    /// The new names, as in "1, 2 и ещё 3". Empty during the pause after the last ones.
    QString TakeNew();
    /// Whoever has been told of is new again.
    void Forget() { m_known = {m_waiting.begin(), m_waiting.end()}; }
    void Forget(const QString& name);

private:
    QSet<QString> m_known; ///< Told, or waiting to be.
    QStringList m_waiting;
    std::chrono::milliseconds m_longestPause;
    s_TickTimer m_pause;
};
