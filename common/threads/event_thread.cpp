#include "common/threads/event_thread.h"

#include <QDeadlineTimer>

EventThread::EventThread(const QString& name)
{
    m_thread.setObjectName(name);
    m_context.moveToThread(&m_thread);
}

void EventThread::Start()
{
    m_thread.start();
}

bool EventThread::StopWithin(std::chrono::milliseconds patience)
{
    if (!IsRunning())
        return true;
    // The children go once the loop has ended: one of them may be waiting in a loop of its own.
    const auto cleanUp = QObject::connect(
        &m_thread, &QThread::finished, &m_context,
        [this] {
            while (!m_context.children().isEmpty())
                delete m_context.children().last();
        },
        Qt::DirectConnection);
    Post([this] {
        // Qt wakes the event loop after it has queued a task. The loop must not be gone by then.
        const std::lock_guard nobodyPosts(m_posting);
        m_thread.quit();
    });
    const bool ended = m_thread.wait(QDeadlineTimer(patience));
    if (ended)
        QObject::disconnect(cleanUp);
    return ended;
}

void EventThread::Post(std::function<void()> task)
{
    const std::lock_guard posting(m_posting);
    QMetaObject::invokeMethod(&m_context, std::move(task), Qt::QueuedConnection);
}

void EventThread::Call(const std::function<void()>& task)
{
    const bool onThread = QThread::currentThread() == &m_thread;
    QMetaObject::invokeMethod(&m_context, task, onThread ? Qt::DirectConnection : Qt::BlockingQueuedConnection);
}
