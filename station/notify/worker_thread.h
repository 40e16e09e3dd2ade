#pragma once

#include "platform/time/wakeup.h"

#include <stop_token>
#include <thread>

/// The thread of a sender. Every wait of its routine must end on the stop token, because the thread is joined.
/// Declare it last in its owner, so that it ends before the members that it uses.
class CThread_xxxx {
public:
    using Routine = std::function<void(const std::stop_token&)>;

    /// Stops a routine that still runs.
    void StartThread(Routine routine);
    void StopThread() { m_thread = {}; }
    bool IsRunning() const { return m_thread.joinable(); }

    /// What the routine sleeps on. A request to quit wakes it.
    platform::Wakeup& Wakeup() { return m_wakeup; }

private:
    platform::Wakeup m_wakeup;
    std::jthread m_thread;
};
