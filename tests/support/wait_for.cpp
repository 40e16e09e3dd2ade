#include "tests/support/wait_for.h"

#include "tests/support/idle_threads.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

bool WaitFor(const std::function<bool()>& condition, std::chrono::milliseconds limit)
{
    const QDeadlineTimer deadline(limit);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QThread::msleep(1);
    }
    // The thread that brought it about may have more to do in the same breath.
    AwaitIdleThreads();
    return true;
}

void RunEventsFor(std::chrono::milliseconds span)
{
    // On a busy machine the other threads need longer to take their turn, and this one to hear of it.
    AwaitIdleThreads();
    QCoreApplication::processEvents();
    static_cast<void>(WaitFor([] { return false; }, span));
    AwaitIdleThreads();
}
