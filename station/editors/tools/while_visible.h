#pragma once

#include "platform/time/timer.h"

/// Refreshes a window when it is shown and then once in every period, until it is hidden.
class WhileVisible : public QObject {
public:
    WhileVisible(QWidget& window, std::chrono::milliseconds period, std::function<void()> refresh);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    const std::chrono::milliseconds m_period;
    const std::function<void()> m_refresh;
    platform::Timer m_timer{m_refresh};
};
