#pragma once

#include "receiver/transport/received_message.h"

#include <deque>

/// Which received messages the table shows. A number that is set must match exactly.
struct s_message_criteria {
    bool m_showPeriodics = true; ///< Modem registrations, tests and protection messages.
    bool m_showRepeats = true;
    std::optional<quint32> m_district;
    std::optional<quint32> m_number;
    std::optional<quint32> m_group;
    std::optional<quint32> m_partition;
    std::optional<quint64> m_identity; ///< IMEI or MAC address.
    bool m_showAll = false;            ///< Sets all of the above aside.

    bool Passes(const s_received_message_item& message) const;
    bool operator==(const s_message_criteria&) const = default;
};

/// The messages of the table in their order of arrival, with an index of those that pass the filter.
class s_loader_items_list {
public:
    void Append(s_received_message_item message, std::size_t maxCount);
    /// Drops the oldest messages beyond `maxCount`.
    void TrimTo(std::size_t maxCount);

    /// True when the criteria, and so possibly the rows, have changed.
    bool SetCriteria(const s_message_criteria& criteria);

    /// All messages, whatever the filter.
    std::size_t Size() const { return m_list.size(); }
    int RowCount() const { return static_cast<int>(m_index.size()); }
    /// Row 0 is the newest message that passes the filter; null when there is no such row.
    /// The message stays valid until it is dropped.
    const s_received_message_item* ItemAtRow(int row) const;

private:
    std::deque<s_received_message_item> m_list;
    s_message_criteria m_criteria;
    /// Positions count from the first message ever appended, so dropping old ones shifts nothing.
    std::deque<quint64> m_index;
    quint64 m_frontPosition = 0;
};

/// The table's messages and those held back while the operator has paused it. For one thread.
class s_loader_items_store {
public:
    void AddMessage(s_received_message_item message);

    bool IsPaused() const { return m_paused; }
    /// Resuming moves the held messages into the table.
    void SetPaused(bool paused);

    /// Bounds the table and the held messages, each to 10..1000000.
    void SetMaxCount(quint32 count);

    /// True when the criteria, and so possibly the rows, have changed.
    bool SetCriteria(const s_message_criteria& criteria) { return m_shown.SetCriteria(criteria); }
    const s_loader_items_list& Shown() const { return m_shown; }

    QString MessageListStatusText() const;

private:
    void TrimHeld();

    quint32 m_maxCount = kDefaultMessageCount;
    bool m_paused = false;
    std::deque<s_received_message_item> m_held;
    s_loader_items_list m_shown;
};
