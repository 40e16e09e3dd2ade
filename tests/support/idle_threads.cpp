#include "tests/support/idle_threads.h"

#include <QDeadlineTimer>

#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr auto kPatience = 5s;
constexpr auto kPause = 200us;

/// How often each other thread has left the processor so far. Nothing while one of them runs or waits for its turn.
std::optional<std::string> SwitchCountsOfSleepers()
{
    const std::string self = std::to_string(::gettid());
    std::string counts;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        if (thread.path().filename() == self)
            continue;
        counts += thread.path().filename();
        std::ifstream status(thread.path() / "status");
        for (std::string line; std::getline(status, line);) {
            if (line.starts_with("State:") && line.find("(sleeping)") == std::string::npos)
                return std::nullopt;
            if (line.find("ctxt_switches:") != std::string::npos)
                counts += line;
        }
    }
    return counts;
}

} // namespace

void AwaitIdleThreads()
{
    for (const QDeadlineTimer deadline(kPatience); !deadline.hasExpired(); std::this_thread::sleep_for(kPause)) {
        // One look could miss a thread that is woken by another, which then falls asleep before it is looked at.
        const auto counts = SwitchCountsOfSleepers();
        if (counts && (counts->empty() || counts == SwitchCountsOfSleepers()))
            return;
    }
}
