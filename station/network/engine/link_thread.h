#pragma once

#include "common/threads/event_thread.h"
#include "common/threads/mutexed.h"
#include "station/network/engine/socket_engine.h"

#include <atomic>

/// A network link of the station: a thread with a socket engine in its event loop. The object itself belongs to the
/// GUI thread. The destructor of a derived class must call `Stop`, because the thread uses its members.
class CThread_link : public QObject {
    Q_OBJECT

public:
    /// Stops a running thread first.
    void Start();
    /// Closes every socket and joins the thread.
    void Stop();
    bool IsRunning() const { return m_running; }
    /// Another program has the port. Any thread.
    bool IsPortRefused() const { return m_running && m_portRefused; }

    /// The connections as they were at most half a second ago. Any thread.
    s_InOutIndicatorMaps Snapshot() const { return m_snapshot.Get(); }

protected:
    CThread_link(const QString& threadName, const SocketEngineOptions& options);

    /// The first thing on the link's thread: connects to the fresh `Engine` and applies the settings. With the engine
    /// as their context or parent, handlers and timers run on that thread and end with it.
    virtual void Run() = 0;
    /// The last thing on the link's thread, while the connections are still open.
    virtual void Finish() {}

    /// For the link's thread only.
    C_SOCKET_native_link& Engine() { return *m_engine; }
    /// Runs `task` on the link's thread, between `Run` and `Finish`; a stopped link drops it. Any thread.
    void Post(std::function<void()> task);

private:
    void BuildEngine();
    void DestroyEngine();

    const SocketEngineOptions m_options;
    std::atomic<bool> m_running{false};
    std::atomic<bool> m_portRefused{false};
    s_MutexedValue<s_InOutIndicatorMaps> m_snapshot;
    C_SOCKET_native_link* m_engine = nullptr;
    EventThread m_thread;
};

/// The port that a settings text names; 0, which no link uses, when it names none.
quint16 PortFromText(const QString& text);
