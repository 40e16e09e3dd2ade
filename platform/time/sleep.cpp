#include "platform/time/sleep.h"

#include <atomic>
#include <ctime>

namespace platform {
namespace {

constexpr std::chrono::milliseconds kNotReplaced{-1};

constinit std::atomic<std::chrono::milliseconds> replacement{kNotReplaced};

std::chrono::nanoseconds Read(clockid_t clock)
{
    timespec time{};
    ::clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

} // namespace

std::chrono::milliseconds TimeAsleep()
{
    if (const auto replaced = replacement.load(); replaced != kNotReplaced)
        return replaced;
    // In whole seconds, because the two clocks are never read at quite the same moment.
    const auto awake = Read(CLOCK_MONOTONIC);
    return std::chrono::floor<std::chrono::seconds>(Read(CLOCK_BOOTTIME) - awake);
}

void ReplaceTimeAsleep(std::optional<std::chrono::milliseconds> time)
{
    replacement = time.value_or(kNotReplaced);
}

} // namespace platform
