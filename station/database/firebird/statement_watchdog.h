#pragma once

#include <ibase.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

/// Cancels a call that takes too long. Firebird 3 has no statement timeout, and one stuck query on the GUI thread
/// would hold up every alarm. It runs on the real clock, as the engine's work does.
class StatementWatchdog {
public:
    /// A `remote` server that does not even answer the cancellation is cut off, which loses the connection.
    StatementWatchdog(isc_db_handle db, bool remote);
    ~StatementWatchdog();

    /// Watches the calls made during its lifetime; a zero timeout watches nothing.
    class Watch {
    public:
        Watch(StatementWatchdog& watchdog, std::chrono::milliseconds timeout);
        ~Watch();
        Watch(const Watch&) = delete;
        Watch& operator=(const Watch&) = delete;

        /// For the time that the caller spends on a fetched row.
        void Pause();
        /// Grants the whole timeout again.
        void Restart();

    private:
        StatementWatchdog& m_watchdog;
        std::chrono::milliseconds m_timeout;
    };

private:
    using TimePoint = std::chrono::steady_clock::time_point;

    void Run();
    void Interrupt();

    isc_db_handle m_db;
    const bool m_remote;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::optional<TimePoint> m_deadline;
    TimePoint m_sleepsUntil = TimePoint::max();
    bool m_cancelled = false;
    bool m_quit = false;
    std::thread m_thread;
};
