#include "receiver/transport/worker_thread.h"

#include "common/threads/locked_queue.h"
#include "platform/epoll_dispatcher.h"

CWorkerThread::~CWorkerThread()
{
    Stop();
    for (PushNotifier* queue : m_watchedQueues)
        queue->SetOnPush({});
}

void CWorkerThread::start()
{
    if (HoldsManySockets())
        platform::PrepareForManySockets(*this);
    QThread::start();
}

void CWorkerThread::RequestStop()
{
    requestInterruption();
    Wake();
}

void CWorkerThread::Stop()
{
    RequestStop();
    wait();
}

void CWorkerThread::WakeOnPush(PushNotifier& queue)
{
    queue.SetOnPush([this] { Wake(); });
    m_watchedQueues.push_back(&queue);
}

bool CWorkerThread::WaitForWork(std::chrono::milliseconds timeout)
{
    if (!isInterruptionRequested())
        m_waker.Wait(timeout);
    return !isInterruptionRequested();
}
