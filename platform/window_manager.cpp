#include "platform/window_manager.h"

#include <memory>

// Last: its macros clash with names in Qt's headers.
#include <X11/Xlib.h>

namespace platform {
namespace {

using PropertyData = std::unique_ptr<unsigned char, decltype(&XFree)>;

/// Null when the window has no such property. A text comes with a closing zero.
PropertyData ReadProperty(Display* display, Window window, const char* name)
{
    constexpr long kMostWords = 64;
    Atom type = 0;
    int format = 0;
    unsigned long count = 0;
    unsigned long unread = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, kMostWords, False, AnyPropertyType, &type,
                       &format, &count, &unread, &data);
    return {data, &XFree};
}

} // namespace

QString WindowManagerName()
{
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), &XCloseDisplay);
    if (!display)
        return {};
    const PropertyData manager =
        ReadProperty(display.get(), XDefaultRootWindow(display.get()), "_NET_SUPPORTING_WM_CHECK");
    if (!manager)
        return {};
    // The window of a manager that has crashed is gone, and Xlib's own answer to that is to exit.
    const XErrorHandler before = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    const PropertyData name = ReadProperty(display.get(), *reinterpret_cast<Window*>(manager.get()), "_NET_WM_NAME");
    XSetErrorHandler(before);
    return QString::fromUtf8(reinterpret_cast<const char*>(name.get()));
}

} // namespace platform
