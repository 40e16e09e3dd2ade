#pragma once

#include "common/threads/tick_timer.h"
#include "receiver/transport/received_message.h"

#include <unordered_map>

/// The time message filter (TMF). A device sends one event again until it is acknowledged, and over each of its
/// channels; this recognises the copies. For one thread.
class CTimeMessageFilter {
public:
    static constexpr std::size_t kMaxEntries = 100000;

    /// Flags the message as a repeat when an equal one has a device time less than `interval` before its own, or
    /// after it. Otherwise remembers it for `interval`. A repeat does not prolong that.
    /// The loss of a link is new again from the device time of its return, and the other way round.
    void CheckRepeat(s_received_message_item& message, std::chrono::seconds interval);

    /// Forgets the messages whose time is up. Call it every second.
    void RemoveExpired();

private:
    /// What a message says and about which object, without district, group and IMEI.
    using s_tmf_key = AlarmAttributes;

    struct s_key_hash {
        std::size_t operator()(const s_tmf_key& key) const;
    };

    struct s_tmf_entry {
        s_TickTimer lifetime;
        QDateTime deviceTime;
        std::chrono::milliseconds takenBackAfter = std::chrono::milliseconds::max(); ///< By the device's clock.
    };

    static s_tmf_key KeyOf(const s_decoded_six_bytes& record);
    void TakeBackContraries(s_tmf_key key, const QDateTime& deviceTime);

    std::unordered_map<s_tmf_key, s_tmf_entry, s_key_hash> m_entries;
};
