#include "platform/time/clock.h"

#include <atomic>
#include <mutex>
#include <vector>

namespace platform {
namespace {

class RealClock final : public Clock {
public:
    std::chrono::milliseconds Monotonic() const override
    {
        using namespace std::chrono;
        return duration_cast<milliseconds>(steady_clock::now().time_since_epoch());
    }
    QDateTime Utc() const override { return QDateTime::currentDateTimeUtc(); }
};

std::atomic<const Clock*>& Replacement()
{
    static std::atomic<const Clock*> clock{nullptr};
    return clock;
}

const Clock& CurrentClock()
{
    const Clock* replacement = Replacement().load();
    return replacement ? *replacement : SystemClock();
}

struct Listeners {
    std::mutex mutex;
    std::vector<const ClockJumpListener*> all; ///< Oldest first, so that a jump has the same effect in every run.
};

Listeners& JumpListeners()
{
    static Listeners listeners;
    return listeners;
}

} // namespace

std::chrono::milliseconds MonotonicNow()
{
    return CurrentClock().Monotonic();
}

QDateTime UtcNow()
{
    return CurrentClock().Utc();
}

QDateTime LocalNow()
{
    return UtcNow().toLocalTime();
}

const Clock& SystemClock()
{
    static const RealClock clock;
    return clock;
}

void ReplaceClock(const Clock* clock)
{
    Replacement() = clock;
    AnnounceClockJump();
}

void AnnounceClockJump()
{
    const std::scoped_lock lock(JumpListeners().mutex);
    for (const auto* listener : JumpListeners().all)
        listener->m_onJump();
}

ClockJumpListener::ClockJumpListener(std::function<void()> onJump) : m_onJump(std::move(onJump))
{
    const std::scoped_lock lock(JumpListeners().mutex);
    JumpListeners().all.push_back(this);
}

ClockJumpListener::~ClockJumpListener()
{
    const std::scoped_lock lock(JumpListeners().mutex);
    std::erase(JumpListeners().all, this);
}

} // namespace platform
