#pragma once

#include <QString>

#include <memory>

namespace platform {

class DesktopLocks;

/// Keeps the computer from falling asleep for as long as it lives, and the screen from going dark while that is asked
/// for. Nobody waits for a desktop that does not answer. For the GUI thread, once the windows are there: Qt connects to
/// the session's bus for them, and would have to wait for our connection to the system's.
class StayAwake {
public:
    /// `reason` is what a desktop tells a user who wonders why his computer does not sleep.
    explicit StayAwake(const QString& reason);
    ~StayAwake();
    Q_DISABLE_COPY_MOVE(StayAwake)

    void KeepScreenOn(bool on);

private:
    class XServer;

    std::unique_ptr<DesktopLocks> m_desktop;
    std::unique_ptr<XServer> m_xServer;
};

} // namespace platform
