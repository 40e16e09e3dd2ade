#pragma once

#include "common/repeat_filter.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/processing_record.h"

class ReferenceData;
struct s_ProgramSettings;

/// Knows the repeats among the device messages, by the numbers that the devices send.
class MessageRepeats {
public:
    /// Marks the message, which must be decoded, when it is a repeat. Returns earlier repeats that are news after all,
    /// before it.
    std::vector<s_MessForProcessing> Check(s_MessForProcessing& message, const s_ProgramSettings& settings,
                                           const ReferenceData& data);

    /// Call it every second. Returns those among the repeats that are news after all.
    std::vector<s_MessForProcessing> TakeLastWords() { return m_filter.TakeLastWords(); }
    /// For the exit.
    std::vector<s_MessForProcessing> TakeAllLastWords() { return m_filter.TakeAllLastWords(); }
    /// Before an operator arms or disarms the object.
    std::vector<s_MessForProcessing> TakeLastWordsOf(s_ObjAddr object);
    /// A message that waits knows its object.
    void Renumber(s_ObjAddr from, s_ObjAddr to);

private:
    RepeatFilter<RepeatKey, s_MessForProcessing> m_filter;
};
