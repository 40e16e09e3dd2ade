#include "tests/support/idle_threads.h"

#include <QDeadlineTimer>

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr auto kPatience = 5s;
constexpr auto kPause = 200us;

/// One system call, because a slow look at all threads never finds the same state twice. Empty for a thread that ended.
std::string ReadStatus(const std::string& thread)
{
    char text[4096];
    const int file = ::open(("/proc/self/task/" + thread + "/status").c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return {};
    const ssize_t size = ::read(file, text, sizeof text);
    ::close(file);
    return {text, size > 0 ? static_cast<std::size_t>(size) : 0};
}

/// How often each other thread has left the processor so far. Nothing while one of them runs or waits for its turn.
std::optional<std::string> SwitchCountsOfSleepers()
{
    const std::string self = std::to_string(::gettid());
    std::string counts;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/task")) {
        const std::string thread = entry.path().filename();
        if (thread == self)
            continue;
        const std::string status = ReadStatus(thread);
        if (!status.empty() && status.find("(sleeping)") == std::string::npos)
            return std::nullopt;
        counts += thread + status.substr(std::min(status.find("voluntary_ctxt_switches:"), status.size()));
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
