#include "platform/awake/stay_awake.h"

#include "platform/awake/desktop_locks.h"
#include "platform/leave_behind.h"
#include "platform/quit_signals.h"

// Last: its macros clash with names in Qt's headers.
#include <X11/extensions/scrnsaver.h>

namespace platform {

/// Its own screen saver and the monitor's power-off, for desktops without a service for that.
class StayAwake::XServer {
public:
    void KeepScreenOn(bool on)
    {
        // The display may be gone, and Xlib crashes on the requests that pile up.
        if (!m_display || WasAskedToQuit())
            return;
        XScreenSaverSuspend(m_display.get(), on);
        XFlush(m_display.get());
    }

private:
    std::unique_ptr<Display, decltype(&XCloseDisplay)> m_display{XOpenDisplay(nullptr), &XCloseDisplay};
};

StayAwake::StayAwake(const QString& reason)
    : m_desktop(std::make_unique<DesktopLocks>(reason)), m_xServer(std::make_unique<XServer>())
{
}

StayAwake::~StayAwake()
{
    if (!m_desktop->Stop())
        LeaveBehind(std::move(m_desktop));
}

void StayAwake::KeepScreenOn(bool on)
{
    m_desktop->KeepScreenOn(on);
    m_xServer->KeepScreenOn(on);
}

} // namespace platform
