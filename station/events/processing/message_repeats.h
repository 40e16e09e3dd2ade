#pragma once

#include "common/repeat_filter.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/processing_record.h"

struct s_ProgramSettings;

/// Knows the repeats among the device messages, by the numbers that the devices send.
class MessageRepeats {
public:
    /// The message must be decoded.
    bool IsRepeat(const s_MessForProcessing& message, const s_ProgramSettings& settings);

    /// Call it every second. Returns those among the repeats that are news after all.
    std::vector<s_MessForProcessing> TakeLastWords() { return m_filter.TakeLastWords(); }
    /// For the exit.
    std::vector<s_MessForProcessing> TakeAllLastWords() { return m_filter.TakeAllLastWords(); }
    /// A message that waits knows its object.
    void Renumber(s_ObjAddr from, s_ObjAddr to);

private:
    struct KeyHash {
        std::size_t operator()(const RepeatKey& key) const;
    };

    RepeatFilter<RepeatKey, KeyHash, s_MessForProcessing> m_filter;
};
