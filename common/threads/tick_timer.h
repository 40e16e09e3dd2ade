#pragma once

#include "common/threads/mutexed.h"
#include "platform/time/clock.h"

#include <QString>

#include <chrono>

class QTime;

/// A period on the monotonic clock that its owner asks about; it calls nobody. For one thread.
/// It expires once more than the period has passed, and a period of 0 is always expired.
/// A walk over many timers reads the clock once and passes it as `now`.
class s_TickTimer {
public:
    using Duration = std::chrono::milliseconds;

    s_TickTimer() = default;
    /// Runs from now.
    explicit s_TickTimer(Duration period);
    /// A timer that is expired until its first restart, for a step that must also run at once.
    static s_TickTimer Expired(Duration period);

    void Start(Duration period);
    void Restart(Duration now = platform::MonotonicNow())
    {
        m_start = now;
        m_forced = false;
    }
    /// Continues a period of which `elapsed` has already passed.
    void RestartWithElapsed(Duration elapsed);
    void ForceExpired() { m_forced = true; }
    void Clear() { *this = {}; }

    bool IsExpired(Duration now = platform::MonotonicNow()) const
    {
        return m_forced || m_period == 0ms || now - m_start > m_period;
    }
    /// For a periodic step: true when the period is over, and then the next one starts now.
    bool RestartIfExpired();

    Duration Period() const { return m_period; }
    /// Never more than the period.
    Duration GetElapsed() const;
    Duration GetRemaining() const { return m_period - GetElapsed(); }
    /// How long a worker may sleep before `IsExpired` turns true.
    Duration TimeToExpiry() const;
    /// 0 to 1; 0 for a period of 0.
    float GetProgress() const;
    /// Invalid from 24 hours on.
    QTime ElapsedAsTime() const;
    /// "name<percent%/expired/period>", for debug windows.
    QString FormatState(const QString& name) const;

private:
    Duration m_period{0};
    Duration m_start{0};
    bool m_forced = false;
};

/// A tick timer that threads share. It is expired until its first restart.
class s_MutexedTickTimer {
public:
    explicit s_MutexedTickTimer(s_TickTimer::Duration period = std::chrono::seconds(10));

    void Restart();
    bool IsExpired() const { return m_timer.Get().IsExpired(); }
    s_TickTimer::Duration GetElapsed() const { return m_timer.Get().GetElapsed(); }

private:
    s_MutexedValue<s_TickTimer> m_timer;
};
