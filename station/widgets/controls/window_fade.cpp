#include "station/widgets/controls/window_fade.h"

#include "platform/time/clock.h"

#include <algorithm>

namespace {

constexpr int kFinalPercent = 99;
constexpr double kOpaque = 255;

} // namespace

s_WindowLook s_WindowLook::Capture(const QWidget& window)
{
    return {window.geometry(), qRound(window.windowOpacity() * kOpaque), window.isVisible()};
}

s_WindowLook s_WindowLook::Interpolate(int percent, const s_WindowLook& start, const s_WindowLook& end)
{
    if (percent >= kFinalPercent)
        return end;
    const auto between = [share = std::max(0, percent)](int from, int to) { return from + share * (to - from) / 100; };
    const QPoint topLeft(between(start.rect.left(), end.rect.left()), between(start.rect.top(), end.rect.top()));
    const QPoint bottomRight(between(start.rect.right(), end.rect.right()),
                             between(start.rect.bottom(), end.rect.bottom()));
    return {QRect(topLeft, bottomRight), between(start.opacity, end.opacity), start.visible};
}

void s_WindowLook::Apply(QWidget& window) const
{
    window.setWindowOpacity(opacity / kOpaque);
    if (window.isWindow() && window.geometry() != rect)
        window.setGeometry(rect);
    window.setVisible(visible);
}

void CLayeredFade::Start(std::chrono::milliseconds duration, QWidget* window, const s_WindowLook& start,
                         const s_WindowLook& end)
{
    m_window = window;
    m_startTime = platform::MonotonicNow();
    m_duration = duration;
    m_start = start;
    m_end = end;
}

void CLayeredFade::Step()
{
    if (!IsActive())
        return;
    const auto elapsed = platform::MonotonicNow() - m_startTime;
    const int percent = elapsed >= m_duration ? 100 : int(100 * elapsed / m_duration);
    s_WindowLook::Interpolate(percent, m_start, m_end).Apply(*m_window);
    if (percent >= kFinalPercent)
        Reset();
}
