#pragma once

#include <QObject>
#include <QThread>

#include <chrono>
#include <functional>
#include <mutex>

/// A worker thread with an event loop, for work that waits on sockets, ports and timers.
/// Make those objects inside Post or Call as children of Context(): they then live and die on the thread.
class EventThread {
public:
    explicit EventThread(const QString& name);
    ~EventThread() { Stop(); }
    Q_DISABLE_COPY_MOVE(EventThread)

    void Start();
    /// Runs what was posted so far, deletes the children of Context() and joins. The thread can be started again.
    void Stop() { StopWithin(std::chrono::milliseconds::max()); }
    /// The same, but false when a task still hangs after `patience`. The thread then goes on using this object, which
    /// must be left to it for good.
    bool StopWithin(std::chrono::milliseconds patience);
    bool IsRunning() const { return m_thread.isRunning(); }

    QObject* Context() { return &m_context; }

    /// Runs `task` on the thread, in the order of posting. Any thread may post; a stopped thread keeps the task.
    void Post(std::function<void()> task);
    /// Runs `task` on the running thread and waits for it. For short tasks only.
    void Call(const std::function<void()>& task);

private:
    QThread m_thread;
    QObject m_context;
    std::mutex m_posting; ///< Held while a task is being queued.
};
