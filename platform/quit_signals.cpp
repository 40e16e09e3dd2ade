#include "platform/quit_signals.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>

namespace platform {
namespace {

// A signal handler can reach nothing but a global.
constinit std::atomic<int> signalEvent{-1};

void OnSignal(int)
{
    const int savedError = errno;
    ::eventfd_write(signalEvent, 1);
    errno = savedError;
}

void HandleQuitSignalsWith(void (*handler)(int))
{
    struct sigaction action = {};
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    ::sigaction(SIGTERM, &action, nullptr);
    ::sigaction(SIGINT, &action, nullptr);
}

} // namespace

QuitSignals::QuitSignals(std::function<void()> onQuit)
{
    signalEvent = ::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    m_notifier = std::make_unique<QSocketNotifier>(signalEvent.load(), QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [onQuit = std::move(onQuit)] {
        eventfd_t count = 0;
        if (::eventfd_read(signalEvent, &count) == 0)
            onQuit();
    });
    HandleQuitSignalsWith(OnSignal);
    std::signal(SIGPIPE, SIG_IGN);
}

QuitSignals::~QuitSignals()
{
    HandleQuitSignalsWith(SIG_DFL);
    m_notifier.reset();
    ::close(signalEvent.exchange(-1));
}

void KeepQuitSignalHandlers(const std::function<void()>& work)
{
    struct sigaction onTerminate {};
    struct sigaction onInterrupt {};
    ::sigaction(SIGTERM, nullptr, &onTerminate);
    ::sigaction(SIGINT, nullptr, &onInterrupt);
    work();
    ::sigaction(SIGTERM, &onTerminate, nullptr);
    ::sigaction(SIGINT, &onInterrupt, nullptr);
}

} // namespace platform
