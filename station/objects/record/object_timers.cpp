#include "station/objects/record/object_timers.h"

#include <algorithm>

namespace {

qint64 InRange(qint64 value)
{
    return std::clamp<qint64>(value, kMinIntervalValue, kMaxIntervalValue);
}

const char* IntervalName(IntervalKind kind)
{
    switch (kind) {
    case IntervalKind::Protection:
        return "охранный";
    case IntervalKind::Test:
        return "тестовый";
    case IntervalKind::Access:
        break;
    }
    return "задержка на снятие -";
}

} // namespace

void s_IntervalTest::SetMinutes(bool enabled, qint64 minutes, bool keepElapsed)
{
    Start(InRange(minutes) * 1min, keepElapsed);
    SetEnabled(enabled);
}

int s_IntervalTest::Minutes() const
{
    return int(Timer().Period() / 1min);
}

void s_IntervalZrv::SetSeconds(bool enabled, qint64 seconds, bool keepElapsed)
{
    Start(InRange(seconds) * 1s, keepElapsed);
    SetEnabled(enabled);
}

int s_IntervalZrv::Seconds() const
{
    return int(Timer().Period() / 1s);
}

void s_IntervalAccess::SetSeconds(qint64 seconds, bool keepElapsed)
{
    Start(InRange(seconds) * 1s, keepElapsed);
}

int s_IntervalAccess::Seconds() const
{
    return int(Timer().Period() / 1s);
}

void s_IntervalReglament::SetIntervalMinutes(bool enabled, qint64 minutes, bool keepElapsed)
{
    Start(InRange(minutes) * 1min, keepElapsed);
    if (!keepElapsed)
        ClearDueLatch();
    SetEnabled(enabled);
}

ObjectIntervals s_ObjTimers::Intervals() const
{
    return {test.IsEnabled(), test.Minutes(), protection.IsEnabled(), protection.Seconds(), access.Seconds()};
}

void s_ObjTimers::SetIntervals(const ObjectIntervals& intervals, bool keepElapsed)
{
    test.SetMinutes(intervals.testOn, intervals.testMinutes, keepElapsed);
    protection.SetSeconds(intervals.protectionOn, intervals.protectionSeconds, keepElapsed);
    access.SetSeconds(intervals.accessSeconds, keepElapsed);
}

Status IntervalInputCheck(IntervalKind kind, qint64 value)
{
    if (value == InRange(value))
        return {};
    return Failure{QString("%1 интервал должен быть = %2...%3")
                       .arg(IntervalName(kind))
                       .arg(kMinIntervalValue)
                       .arg(kMaxIntervalValue)};
}
