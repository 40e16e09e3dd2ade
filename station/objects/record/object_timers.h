#pragma once

#include "platform/result.h"
#include "platform/time/clock.h"
#include "station/core/interval.h"

#include <optional>

/// Every interval is set in whole minutes or seconds of this range; the setters bring other values into it.
constexpr int kMinIntervalValue = 2;
constexpr int kMaxIntervalValue = 65000;

/// How often a disarmed object must send a test.
class s_IntervalTest final : public s_IntervalXxxx {
public:
    s_IntervalTest() : s_IntervalXxxx(180min, false) {}
    void SetMinutes(bool enabled, qint64 minutes, bool keepElapsed);
    int Minutes() const;
};

/// How often an armed object must send a protection periodic.
class s_IntervalZrv final : public s_IntervalXxxx {
public:
    s_IntervalZrv() : s_IntervalXxxx(700s, false) {}
    void SetSeconds(bool enabled, qint64 seconds, bool keepElapsed);
    int Seconds() const;
};

/// How long the station waits for the disarming after an entry zone has opened.
class s_IntervalAccess final : public s_IntervalXxxx {
public:
    s_IntervalAccess() : s_IntervalXxxx(30s, true) {}
    bool IsEnabled() const override { return true; }
    void SetSeconds(qint64 seconds, bool keepElapsed);
    int Seconds() const;
};

/// How long an object stays under maintenance.
class s_IntervalReglament final : public s_IntervalXxxx {
public:
    s_IntervalReglament() : s_IntervalXxxx(60min, false) {}
    void SetIntervalMinutes(bool enabled, qint64 minutes, bool keepElapsed);
    /// Ends the maintenance.
    void Stop() { SetIntervalMinutes(false, kMinIntervalValue, false); }
    bool IsRunning() const { return IsEnabled() && !IsDue(); }
    QString FormatRemaining() const { return FormatReglamentRemaining(*this); }
};

/// The configured side of the timers, as the card, the columns and the JSON document hold it.
struct ObjectIntervals {
    bool testOn = false;
    qint64 testMinutes = 180;
    bool protectionOn = false;
    qint64 protectionSeconds = 700;
    qint64 accessSeconds = 30;

    bool operator==(const ObjectIntervals&) const = default;
};

struct s_ObjTimers {
    s_IntervalTest test;
    s_IntervalZrv protection;
    s_IntervalAccess access;
    s_IntervalReglament reglament;
    /// The time that is left for it when an operator has asked to ignore the object's alarms. The server's tick
    /// journals its end.
    std::optional<s_TickTimer> ignoring;

    ObjectIntervals Intervals() const;
    /// Leaves the maintenance period, the ignoring and the due latches alone.
    void SetIntervals(const ObjectIntervals& intervals, bool keepElapsed);

    bool IsPeriodicLost() const { return test.IsDue() || protection.IsDue(); }
    bool AreAlarmsIgnored() const { return ignoring && !ignoring->IsExpired(); }
};

/// Begins the period anew and forgets that it ran out.
inline void RestartInterval(s_IntervalXxxx& interval, std::chrono::milliseconds now = platform::MonotonicNow())
{
    interval.CheckDue(false, true, now);
}

enum class IntervalKind { Protection, Test, Access };

/// Whether an operator may enter that value; the reason names the interval and its range.
Status IntervalInputCheck(IntervalKind kind, qint64 value);
