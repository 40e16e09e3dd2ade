// Qt, Xlib and the session library each call exit() on finding their connection broken: in the middle of whatever the
// program is doing, with its workers running and its alarms still in memory. The last two can be told not to. Qt has
// no such hook, so the program stands in for the function from which Qt learns of the break. Qt's requests to a broken
// connection do nothing and their replies are empty, which is all that closing the windows needs. Xlib crashes on such
// a request, so the few that Qt makes through it while the program stops are left out.
//
// The functions at the end take the place of the libraries' own because the programs export them (CMakeLists.txt).

#include "platform/display_loss.h"

#include "platform/quit_signals.h"

#include <QCoreApplication>

#include <dlfcn.h>

#include <atomic>
#include <cstdlib>

// Last: their macros clash with names in Qt's headers.
#include <X11/Xutil.h>
#include <xcb/randr.h>

namespace {

constexpr auto kXcb = "libxcb.so.1";
constexpr auto kXcbRandr = "libxcb-randr.so.0";
constexpr auto kXlib = "libX11.so.6";
constexpr auto kSessionLibrary = "libICE.so.6";

// The libraries pass nothing of ours to what they call.
constinit std::atomic<bool> outliveDisplay{false};
constinit std::atomic<bool> lossReported{false};
/// The first one that worked. The sound library opens others, and must be told the truth about them.
constinit std::atomic<xcb_connection_t*> windowsConnection{nullptr};

/// Null when Qt has not loaded that library, as without X.
template <typename Function>
Function* LoadedFunction(const char* library, const char* name)
{
    void* const handle = ::dlopen(library, RTLD_LAZY | RTLD_NOLOAD);
    return handle ? reinterpret_cast<Function*>(::dlsym(handle, name)) : nullptr;
}

int OnConnectionBroken(void* /*connection*/)
{
    if (!lossReported.exchange(true)) {
        qWarning("the display or the desktop session has ended: stopping");
        platform::AskToQuit();
    }
    return 0;
}

int ErrorOf(xcb_connection_t* connection)
{
    static const auto hasError = LoadedFunction<int(xcb_connection_t*)>(kXcb, "xcb_connection_has_error");
    return hasError(connection);
}

bool IsDisplayGone()
{
    return outliveDisplay && windowsConnection && ErrorOf(windowsConnection) != 0;
}

template <typename Result, typename... Arguments>
Result CallXlib(const char* name, Arguments... arguments)
{
    return LoadedFunction<Result(Arguments...)>(kXlib, name)(arguments...);
}

void SetBreakHandler(const char* library, const char* setter)
{
    if (const auto set = LoadedFunction<void*(int (*)(void*))>(library, setter))
        set(OnConnectionBroken);
}

} // namespace

void platform::PreferXServer()
{
    constexpr auto kPlatform = "QT_QPA_PLATFORM";
    if (qEnvironmentVariableIsEmpty(kPlatform))
        qputenv(kPlatform, "xcb;wayland");
}

void platform::KeepWindowSize()
{
    constexpr auto kScaling = "QT_ENABLE_HIGHDPI_SCALING";
    if (!qEnvironmentVariableIsEmpty(kScaling))
        return;
    qputenv(kScaling, "0");
    // Qt has read it by then, and the programs that ours opens follow the desktop.
    qAddPreRoutine([] { qunsetenv(kScaling); });
}

void platform::QuitInOrderWhenDisplayEnds()
{
    outliveDisplay = true;
    SetBreakHandler(kXlib, "XSetIOErrorHandler");
    SetBreakHandler(kSessionLibrary, "IceSetIOErrorHandler");
}

extern "C" int xcb_connection_has_error(xcb_connection_t* connection)
{
    const int error = ErrorOf(connection);
    if (error == 0) {
        xcb_connection_t* none = nullptr;
        windowsConnection.compare_exchange_strong(none, connection);
    } else if (outliveDisplay && connection == windowsConnection) {
        return OnConnectionBroken(connection);
    }
    return error;
}

/// Xlib exits after its handler has returned, unless told otherwise for that very display. A desktop's theme opens one
/// of its own beside Qt's.
extern "C" Display* XOpenDisplay(const char* name)
{
    using ExitHandler = void (*)(Display*, void*);
    Display* const display = CallXlib<Display*>("XOpenDisplay", name);
    const auto setExitHandler = LoadedFunction<void(Display*, ExitHandler, void*)>(kXlib, "XSetIOErrorExitHandler");
    const ExitHandler carryOn = [](Display*, void*) {};
    if (display && setExitHandler)
        setExitHandler(display, carryOn, nullptr);
    return display;
}

extern "C" int XCloseDisplay(Display* display)
{
    return IsDisplayGone() ? 0 : CallXlib<int>("XCloseDisplay", display);
}

// These two set a window's title.
extern "C" int XmbTextListToTextProperty(Display* display, char** texts, int count, XICCEncodingStyle style,
                                         XTextProperty* property)
{
    constexpr int kFailed = -1;
    return IsDisplayGone() ? kFailed
                           : CallXlib<int>("XmbTextListToTextProperty", display, texts, count, style, property);
}

/// Not through Xlib: the display may end within the call.
extern "C" void XSetWMName(Display* /*display*/, Window window, XTextProperty* text)
{
    static const auto changeProperty = LoadedFunction<decltype(xcb_change_property)>(kXcb, "xcb_change_property");
    changeProperty(windowsConnection, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, text->encoding, text->format,
                   text->nitems, text->value);
}

/// Over DisplayPort, a monitor that is switched off is no longer there. If none is when a program starts, Qt has a
/// screen without any room, and does not show the notices and questions that open on it. Qt 6.8 even closes them,
/// unanswered, once a monitor is on. So until there has been one, Qt hears of one of the usual size.
extern "C" xcb_randr_get_monitors_reply_t* xcb_randr_get_monitors_reply(xcb_connection_t* connection,
                                                                        xcb_randr_get_monitors_cookie_t cookie,
                                                                        xcb_generic_error_t** error)
{
    static const auto getMonitors =
        LoadedFunction<decltype(xcb_randr_get_monitors_reply)>(kXcbRandr, "xcb_randr_get_monitors_reply");
    static bool hadMonitor = false;
    auto* const reply = getMonitors(connection, cookie, error);
    hadMonitor = hadMonitor || !reply || reply->nMonitors > 0;
    if (hadMonitor)
        return reply;

    struct Answer {
        xcb_randr_get_monitors_reply_t head;
        xcb_randr_monitor_info_t monitor;
    };
    auto* const answer = static_cast<Answer*>(std::realloc(reply, sizeof(Answer)));
    answer->head.nMonitors = 1;
    answer->monitor = {};
    answer->monitor.name = XCB_ATOM_STRING; // Any atom will do.
    answer->monitor.width = 1920;
    answer->monitor.height = 1080;
    return &answer->head;
}
