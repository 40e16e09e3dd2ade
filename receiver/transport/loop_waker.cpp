#include "receiver/transport/loop_waker.h"

#include "platform/time/timer.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>

void CLoopWaker::Wake()
{
    if (m_woken.exchange(true))
        return;
    const std::lock_guard lock(m_mutex);
    if (m_sleeper)
        m_sleeper->wakeUp();
}

void CLoopWaker::Wait(std::chrono::milliseconds timeout)
{
    QAbstractEventDispatcher* const dispatcher = QAbstractEventDispatcher::instance();
    if (m_woken || timeout <= 0ms) {
        dispatcher->processEvents(QEventLoop::AllEvents);
    } else {
        platform::Timer deadline([this] { Wake(); });
        deadline.StartOnce(timeout);
        SetSleeper(dispatcher);
        while (!m_woken)
            dispatcher->processEvents(QEventLoop::WaitForMoreEvents);
        SetSleeper(nullptr);
    }
    m_woken = false;

    // Only QEventLoop::exec does this unasked, and Qt's sockets leave helpers behind for it.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void CLoopWaker::SetSleeper(QAbstractEventDispatcher* sleeper)
{
    const std::lock_guard lock(m_mutex);
    m_sleeper = sleeper;
}
