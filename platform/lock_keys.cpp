#include "platform/lock_keys.h"

#include "platform/quit_signals.h"

#include <QSocketNotifier>

// Last: its macros clash with names in Qt's headers.
#include <X11/XKBlib.h>

namespace platform {

class LockKeysWatch::Keyboard {
public:
    Keyboard(Display* display, std::function<void(LockKeys)> report)
        : m_display(display, &XCloseDisplay), m_report(std::move(report)),
          m_news(XConnectionNumber(display), QSocketNotifier::Read)
    {
        XkbSelectEvents(display, XkbUseCoreKbd, XkbIndicatorStateNotifyMask, XkbIndicatorStateNotifyMask);
        QObject::connect(&m_news, &QSocketNotifier::activated, &m_news, [this] { Report(); });
        Report();
    }

private:
    void Report()
    {
        // The display may be gone. Its connection then calls for ever, and Xlib crashes on the requests that pile up.
        if (WasAskedToQuit())
            return m_news.setEnabled(false);
        // News that arrives together with an answer does not wake the notifier again.
        do {
            for (XEvent event{}; XPending(m_display.get()) > 0;)
                XNextEvent(m_display.get(), &event);
            m_report({IsLit("Caps Lock"), IsLit("Num Lock"), IsLit("Scroll Lock")});
        } while (XPending(m_display.get()) > 0);
    }

    bool IsLit(const char* lamp) const
    {
        int lit = 0;
        const Atom name = XInternAtom(m_display.get(), lamp, False);
        return XkbGetNamedIndicator(m_display.get(), name, nullptr, &lit, nullptr, nullptr) && lit;
    }

    std::unique_ptr<Display, decltype(&XCloseDisplay)> m_display;
    std::function<void(LockKeys)> m_report;
    QSocketNotifier m_news;
};

LockKeysWatch::LockKeysWatch(std::function<void(LockKeys)> report)
{
    if (Display* display = XkbOpenDisplay(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr))
        m_keyboard = std::make_unique<Keyboard>(display, std::move(report));
}

LockKeysWatch::~LockKeysWatch() = default;

} // namespace platform
