#pragma once

#include <QPointer>
#include <QWidget>

#include <chrono>

/// Where a window is and how much of it shows.
struct s_WindowLook {
    QRect rect;
    int opacity = 255; ///< 0..255; it has an effect only under a compositor
    bool visible = false;

    static s_WindowLook Capture(const QWidget& window);
    /// The look `percent` of the way; the visibility changes only at the end.
    static s_WindowLook Interpolate(int percent, const s_WindowLook& start, const s_WindowLook& end);
    void Apply(QWidget& window) const;

    bool operator==(const s_WindowLook&) const = default;
};

/// Takes a window from one look to another over a given time. The owner calls `Step` from its timer.
class CLayeredFade {
public:
    void Start(std::chrono::milliseconds duration, QWidget* window, const s_WindowLook& start, const s_WindowLook& end);
    void Step();
    void Reset() { m_window.clear(); }
    bool IsActive() const { return !m_window.isNull(); }

private:
    QPointer<QWidget> m_window;
    std::chrono::milliseconds m_startTime{};
    std::chrono::milliseconds m_duration{};
    s_WindowLook m_start;
    s_WindowLook m_end;
};
