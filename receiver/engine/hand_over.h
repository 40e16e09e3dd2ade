#pragma once

#include "common/threads/locked_queue.h"
#include "receiver/transport/objects_registry.h"
#include "receiver/transport/time_message_filter.h"

class s_loader_items_store;
class s_shared_state;
struct s_settings;

/// Which of those that take messages are there at the moment.
struct s_consumers_up {
    bool station = false;
    bool cidRelay = false;
    bool kyr2000Relay = false;

    bool Any() const { return station || cidRelay || kyr2000Relay; }
};

/// Moves received messages from the device servers to the message table, the station and the relays. For one thread.
class HandOver {
public:
    HandOver(s_shared_state& shared, const s_settings& settings, s_loader_items_store& table,
             s_LockedQueue<QByteArray>& cidLines, s_LockedQueue<QByteArray>& kyr2000Frames);

    /// One run, of three seconds at the worst; what it has no time for stays for the next. While no consumer is up,
    /// the newest messages are held back. True when the table has something new to show.
    bool Run(const s_consumers_up& consumers);
    /// Whether another run would move anything.
    bool HasWork(const s_consumers_up& consumers) const;

    /// Call these two every second.
    void TakeStationTables();
    void PassOnLastWords() { PassOn(m_TimeMessageFilter.TakeLastWords()); }
    /// At the exit, once all else is under way.
    void PassOnAllLastWords() { PassOn(m_TimeMessageFilter.TakeAllLastWords()); }

    bool IsPending(quint64 messageNumber) const;
    std::size_t PendingCount() const { return m_pending.size(); }
    /// How many messages are held back at most, and so how many one run may hand on.
    std::size_t MaxCount() const;
    const s_objects_hash& ObjectsRegistry() const { return m_objectsRegistry; }
    const s_headers_table& HeadersTable() const { return m_headersTable; }

private:
    struct PendingMessage {
        quint64 number = 0;
        s_decoded_six_bytes record;
        QUuid ruleGuid;
        bool isRepeat = false;
    };

    /// These two return how many messages they have dealt with.
    std::size_t ForwardMessagesToLinks(const s_consumers_up& consumers);
    std::size_t ConvertMessagesForRelays();

    void Admit(s_received_message_item message, bool stationIsUp);
    void PassOn(const std::vector<s_received_message_item>& lastWords);
    bool Register(const s_decoded_six_bytes& record, bool stationIsUp);
    void Distribute(const PendingMessage& message);
    /// Returns how many it dropped besides repeats and signs of life.
    std::size_t TrimPending();
    void LogLosses(std::size_t droppedFromPending);

    s_shared_state& m_shared;
    const s_settings& m_settings;
    s_loader_items_store& m_table;
    s_LockedQueue<QByteArray>& m_cidLines;
    s_LockedQueue<QByteArray>& m_kyr2000Frames;

    CTimeMessageFilter m_TimeMessageFilter;
    std::deque<PendingMessage> m_pending; ///< In ascending order of the numbers.
    s_objects_hash m_objectsRegistry;
    std::optional<s_objects_hash> m_stationObjects; ///< Once the station has sent its objects table.
    s_headers_table m_headersTable;
};
