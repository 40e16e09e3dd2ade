#pragma once

#include "common/repeat_filter.h"
#include "receiver/transport/received_message.h"

/// The time message filter (TMF): marks the copies among the received messages. For one thread.
class CTimeMessageFilter {
public:
    /// Flags the message as a repeat when an equal one has a device time less than `interval` before its own, or
    /// after it, unless it has been taken back since. Returns earlier repeats that are news after all, before it.
    std::vector<s_received_message_item> CheckRepeat(s_received_message_item& message, std::chrono::seconds interval);

    /// Call it every second. Returns those among the repeats that are news after all.
    std::vector<s_received_message_item> TakeLastWords() { return m_filter.TakeLastWords(); }
    /// For the exit.
    std::vector<s_received_message_item> TakeAllLastWords() { return m_filter.TakeAllLastWords(); }

private:
    /// By what a message says and about which object, without district, group and IMEI.
    RepeatFilter<AlarmAttributes, s_received_message_item> m_filter;
};
