#pragma once

#include "common/threads/tick_timer.h"

/// The base of an object's test, protection, access and maintenance intervals. For one thread.
/// Its due latch remembers that the interval ran out even after the timer has been restarted.
class s_IntervalXxxx {
public:
    using Duration = s_TickTimer::Duration;

    struct PollResult {
        bool due = false;
        bool newlyDue = false;
        bool operator==(const PollResult&) const = default;
    };

    virtual ~s_IntervalXxxx() = default;

    virtual bool IsEnabled() const { return m_enabled; }
    void SetEnabled(bool enabled) { m_enabled = enabled; }

    /// Starts a new period and leaves the due latch alone. With `keepElapsed` the time already passed counts towards
    /// it.
    void Start(Duration period, bool keepElapsed);
    void ForceDue();
    void ClearDueLatch() { m_due = false; }

    /// Latches an expired timer of an enabled interval, and with `restart` begins the next period.
    PollResult Poll(bool restart, Duration now = platform::MonotonicNow());
    /// Enabled, and either expired or latched.
    bool IsDue() const;
    /// Restarts the period; with `onlyWhenDue`, only if `IsDue`.
    void CheckDue(bool onlyWhenDue, bool clearLatch, Duration now = platform::MonotonicNow());
    /// `ForceDue` when `force` is set, otherwise `CheckDue` with the latch cleared.
    void CheckDueOrForce(bool force, bool onlyWhenDue);

    bool IsDueLatched() const { return m_due; }
    const s_TickTimer& Timer() const { return m_timer; }

protected:
    s_IntervalXxxx(Duration period, bool enabled) : m_timer(period), m_enabled(enabled) {}
    s_IntervalXxxx(const s_IntervalXxxx&) = default;
    s_IntervalXxxx& operator=(const s_IntervalXxxx&) = default;

private:
    s_TickTimer m_timer;
    bool m_due = false;
    bool m_enabled;
};

/// The maintenance caption with the time left, as `s_IntervalReglament::FormatRemaining` shows it.
QString FormatReglamentRemaining(const s_IntervalXxxx& interval);
