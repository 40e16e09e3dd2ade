#include "platform/quit_signals.h"

#include <sys/eventfd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <thread>

namespace platform {
namespace {

constexpr std::array kQuitSignals{SIGTERM, SIGINT, SIGHUP};
constexpr std::chrono::milliseconds kDestructionPatience{500};

// A signal handler can reach nothing but a global. The event is never closed, as a signal may come at any moment.
constinit std::atomic<int> quitEvent{-1};
constinit std::atomic<bool> askedToQuit{false};

int QuitEvent()
{
    if (quitEvent < 0)
        quitEvent = ::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    return quitEvent;
}

void OnSignal(int)
{
    const int savedError = errno;
    AskToQuit();
    errno = savedError;
}

struct sigaction HandlingOf(int signal)
{
    struct sigaction action = {};
    ::sigaction(signal, nullptr, &action);
    return action;
}

} // namespace

QuitSignals::QuitSignals(std::function<void()> onQuit) : m_notifier(QuitEvent(), QSocketNotifier::Read)
{
    QObject::connect(&m_notifier, &QSocketNotifier::activated, [onQuit = std::move(onQuit)] {
        eventfd_t count = 0;
        if (::eventfd_read(quitEvent, &count) == 0)
            onQuit();
    });

    struct sigaction action = {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : kQuitSignals) {
        if (signal != SIGHUP || HandlingOf(signal).sa_handler != SIG_IGN)
            ::sigaction(signal, &action, nullptr);
    }
    std::signal(SIGPIPE, SIG_IGN);
}

void AskToQuit()
{
    askedToQuit = true;
    ::eventfd_write(quitEvent, 1);
}

bool WasAskedToQuit()
{
    return askedToQuit;
}

void KeepQuitSignalHandlers(const std::function<void()>& work)
{
    std::array<struct sigaction, kQuitSignals.size()> kept{};
    std::ranges::transform(kQuitSignals, kept.begin(), HandlingOf);
    work();
    for (std::size_t i = 0; i < kept.size(); ++i)
        ::sigaction(kQuitSignals[i], &kept[i], nullptr);
}

void DestroyOrExit(std::unique_ptr<QObject> application, int exitCode)
{
    // It outlives this call: the libraries wait for their threads once more after the end of main.
    std::thread([exitCode] {
        std::this_thread::sleep_for(kDestructionPatience);
        std::_Exit(exitCode);
    }).detach();
    application.reset();
}

} // namespace platform
