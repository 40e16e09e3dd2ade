#pragma once

#include "platform/time/clock.h"

#include <atomic>

/// Stands in for the system's clocks while it lives. Make it before the timers and threads that are to follow it.
/// Its wall clock starts at ten past noon tomorrow, whenever the test is run.
class TestClock final : public platform::Clock {
public:
    enum class Mode {
        Frozen,  ///< moves only by Advance
        Running, ///< also moves with real time, for code whose short time-outs must still work
    };

    explicit TestClock(Mode mode = Mode::Frozen);
    ~TestClock() override;

    /// Moves both clocks on, once the other threads sleep. Timers of this thread that fall due have fired, once each,
    /// when it returns; what the other threads make of it needs a WaitFor.
    void Advance(std::chrono::milliseconds span);
    /// Only moves them: for time that passes inside a handler.
    void Skip(std::chrono::milliseconds span);
    /// Advances in steps, so that a periodic timer fires as often as it would in that time.
    void AdvanceInSteps(std::chrono::milliseconds span, std::chrono::milliseconds step);
    /// Sets the wall clock alone, as an administrator would.
    void SetWallTime(const QDateTime& time);

    std::chrono::milliseconds Monotonic() const override;
    QDateTime Utc() const override;

private:
    const Mode m_mode;
    const std::chrono::milliseconds m_start;
    std::atomic<qint64> m_skippedMs{0};
    std::atomic<qint64> m_wallOffsetMs{0};
};
