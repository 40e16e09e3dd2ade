#pragma once

#include "receiver/transport/loop_waker.h"

#include <QThread>

#include <vector>

class PushNotifier;

/// A thread of the receiver. Its `run` is a loop: `while (WaitForWork(untilNextTimer)) { ... }`.
/// The most derived class calls Stop() in its destructor, while the members that `run` uses still exist.
class CWorkerThread : public QThread {
public:
    ~CWorkerThread() override;

    /// Stands in for QThread's, since a thread's event loop can only be chosen before it starts.
    void start();

    /// Makes the loop take another pass. From any thread.
    void Wake() { m_waker.Wake(); }

    /// Asks the loop to end, without waiting: lets several threads wind down side by side.
    void RequestStop();
    /// Asks the loop to end and waits for it. The thread can be started again.
    void Stop();

protected:
    /// Such a thread gets an event loop whose waits do not grow with the number of its sockets.
    virtual bool HoldsManySockets() const { return false; }

    /// Every push to `queue` wakes this thread from now on. The queue must outlive the thread object.
    void WakeOnPush(PushNotifier& queue);

    /// Sleeps until a wake-up, news from a socket container or the time-out. False once the loop must end.
    /// Connect the signals of any other socket or port to Wake().
    bool WaitForWork(std::chrono::milliseconds timeout);

    CLoopWaker& Waker() { return m_waker; }

private:
    CLoopWaker m_waker;
    std::vector<PushNotifier*> m_watchedQueues;
};
