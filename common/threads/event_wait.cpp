#include "common/threads/event_wait.h"

#include "platform/time/clock.h"

#include <QAbstractEventDispatcher>
#include <QEventLoop>
#include <QTimer>

#include <future>

namespace {

constexpr auto kLookPeriod = 10ms;

void RunEventLoopUntil(const std::function<bool()>& finished)
{
    QEventLoop loop;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if (finished()) {
            look.stop();
            loop.quit();
        }
    });
    look.start(kLookPeriod);
    // Qt's GLib dispatcher would overlook events that were posted before this loop began.
    QAbstractEventDispatcher::instance()->wakeUp();
    loop.exec();
}

} // namespace

bool WaitInEventLoop(const std::function<bool()>& done, std::chrono::milliseconds timeout)
{
    const auto deadline = platform::MonotonicNow() + timeout;
    bool reached = done();
    if (!reached) {
        RunEventLoopUntil([&] {
            reached = done();
            return reached || platform::MonotonicNow() >= deadline;
        });
    }
    return reached;
}

void RunBesideEventLoop(const std::function<void()>& work)
{
    auto outcome = std::async(std::launch::async, work);
    RunEventLoopUntil([&] { return outcome.wait_for(0s) == std::future_status::ready; });
    outcome.get();
}
