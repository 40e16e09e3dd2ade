#pragma once

#include "platform/time/clock.h"

#include <atomic>
#include <mutex>

class QAbstractEventDispatcher;

/// What a worker's loop sleeps on. Unlike platform::Wakeup it keeps the thread's sockets and ports served meanwhile.
class CLoopWaker {
public:
    /// From any thread. A wake-up given before the wait is not lost.
    void Wake();

    /// Runs this thread's events until a wake-up or until `timeout` has passed on the replaceable clock.
    /// Pending events are handled even when it does not have to wait.
    void Wait(std::chrono::milliseconds timeout);

private:
    void SetSleeper(QAbstractEventDispatcher* sleeper);

    std::atomic<bool> m_woken = false;
    std::mutex m_mutex;
    QAbstractEventDispatcher* m_sleeper = nullptr;
};
