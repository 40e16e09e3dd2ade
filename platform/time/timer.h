#pragma once

#include "platform/time/clock.h"

#include <QBasicTimer>
#include <QObject>

namespace platform {

/// An event-loop timer that follows the replaceable clock, so that a test can skip a period instead of sleeping
/// through it. Like any Qt timer it is used from its own thread only, and does not fire inside its own handler.
class Timer : public QObject {
    Q_OBJECT

public:
    static constexpr auto kBeat = 100ms;

    explicit Timer(QObject* parent = nullptr);
    explicit Timer(std::function<void()> onTimeout, QObject* parent = nullptr);

    /// Fires every `period` from now on. Periods that were missed are not made up for.
    void Start(std::chrono::milliseconds period);
    /// For the steps that run all day, with a period of whole beats. They all fall due on the beat, so that an idle
    /// program wakes once for many of them; to get there, the first period is cut short by less than a beat.
    void StartOnBeat(std::chrono::milliseconds period);
    void StartOnce(std::chrono::milliseconds delay);
    void Stop();
    bool IsActive() const { return m_timer.isActive(); }

signals:
    void Timeout();

private:
    void timerEvent(QTimerEvent* event) override;
    void Arm();
    void Repeat(std::chrono::milliseconds period, bool onBeat);
    std::chrono::milliseconds PeriodAfter(std::chrono::milliseconds now) const;

    QBasicTimer m_timer;
    std::chrono::milliseconds m_period{};
    std::chrono::milliseconds m_deadline{};
    bool m_repeats = false;
    bool m_onBeat = false;
    bool m_firing = false;
    ClockJumpListener m_jumpListener;
};

} // namespace platform
