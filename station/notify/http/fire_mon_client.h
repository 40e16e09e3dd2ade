#pragma once

#include "common/threads/locked_queue.h"
#include "common/threads/tick_timer.h"
#include "station/notify/http/fire_mon_records.h"
#include "station/notify/http/refused_records.h"
#include "station/notify/worker_thread.h"

#include <atomic>

/// One kind of record on its way to the service. The GUI thread fills `queue` only when it is empty, and the client
/// empties it only when the batch is settled, so batches pass whole.
template <typename Item>
struct FireMonStream {
    s_LockedQueue<Item> queue{kWholeQueue};
    /// What the service has taken and the database does not know of yet.
    s_LockedQueue<Item> sent{kWholeQueue};
    /// The latest time of all settled batches; the next selection starts after it.
    std::atomic<TimeKey> mark = 0;

    // Used by the client's thread alone.
    bool failing = false;      ///< The batch in `queue` has failed.
    s_TickTimer nextPing;      ///< While it fails.
    bool pingAnswered = false; ///< Since it last failed.
    RefusedRecords<Item> refused;
};

/// The service has not taken the object's card, or the news that it burns.
struct FireMonRefusal {
    s_ObjAddr object;
    bool isFire = false;
};

/// Posts objects, events and pings to the fire-monitoring service, and keeps both marks in a file across restarts.
///
/// While the service is down a batch is repeated and the later ones wait, so all arrive in order. A batch that fails
/// both before and after a ping that is answered is itself at fault. It is set aside, in a second file, and tried in
/// parts between the later batches.
class CThread_FIREMONITORING_client {
public:
    /// `exchangeOk` tells whether the service answered 200 to the last batch or ping, and no batch is held up. A
    /// refusal of records does not count, and a record that was set aside counts against it only that once.
    CThread_FIREMONITORING_client(const s_MutexedValue<s_FireMonConnSetts>& settings, s_MutexedBool& exchangeOk);

    void StartThread();
    void StopThread();
    bool IsRunning() const { return m_thread.IsRunning(); }

    void SetThisWorkstation(quint8 number) { m_thisWorkstation = number; }
    /// The settings allow the exchange here and have not changed for a second.
    bool IsActive() const { return m_FireMonActive; }

    FireMonStream<s_FireMonObjectDescribe>& Objects() { return m_objects; }
    FireMonStream<s_FireMonObjectEvent>& Events() { return m_events; }
    /// What the operator should hear of: each record once, although it may be taken yet.
    s_LockedQueue<FireMonRefusal>& Refusals() { return m_refusals; }

    /// Gives the events of `from` that have been handed over and still wait the address `to`.
    void Renumber(s_ObjAddr from, s_ObjAddr to) { m_renumberings.Push({from, to}); }
    /// Not before every renumbering has been applied: its old number may be another object's by now.
    bool TakesEvents() const { return m_renumberings.IsEmpty() && m_events.queue.IsEmpty(); }

private:
    struct Renumbering {
        s_ObjAddr from;
        s_ObjAddr to;
    };

    void Run(const std::stop_token& stop);
    void RunCycle(const std::stop_token& stop);
    void FollowRenumberings();
    template <typename Item>
    void PostBatch(FireMonStream<Item>& stream, const QString& path, const std::stop_token& stop);
    template <typename Item>
    bool IsBatchAtFault(FireMonStream<Item>& stream, const std::stop_token& stop);
    template <typename Item>
    void RetryRefused(FireMonStream<Item>& stream, const QString& path, const std::stop_token& stop);
    int Post(const QString& path, const QByteArray& body, const std::stop_token& stop) const;
    int Ping(const std::stop_token& stop);
    void Report(int status, const std::stop_token& stop);
    void LoadState();
    void SaveState() const;
    void LoadRefused();
    void SaveRefused() const;

    const s_MutexedValue<s_FireMonConnSetts>& m_sharedSettings;
    s_MutexedBool& m_exchangeOk;
    std::atomic<quint8> m_thisWorkstation = 0;
    std::atomic<bool> m_FireMonActive = false;
    FireMonStream<s_FireMonObjectDescribe> m_objects;
    FireMonStream<s_FireMonObjectEvent> m_events;
    s_LockedQueue<FireMonRefusal> m_refusals{kWholeQueue};
    s_LockedQueue<Renumbering> m_renumberings{kWholeQueue};

    // Used by the thread alone.
    s_FireMonConnSetts m_settings;
    s_TickTimer m_ping;

    CThread_xxxx m_thread;
};
