#pragma once

#include "tests/support/test_clock.h"

#include <QTimer>

/// A test clock that gains `step` for each millisecond in which the test's event loop runs. The fake devices answer
/// from that loop, so a busy machine holds time up with them and causes no time-outs.
class PacedClock {
public:
    explicit PacedClock(std::chrono::milliseconds step)
    {
        QObject::connect(&m_ticker, &QTimer::timeout, [this, step] { Advance(step); });
        m_ticker.start(1);
    }

    void Advance(std::chrono::milliseconds span) { m_clock.Advance(span); }
    void Freeze() { m_ticker.stop(); }
    std::chrono::milliseconds Monotonic() const { return m_clock.Monotonic(); }

private:
    TestClock m_clock;
    QTimer m_ticker;
};
