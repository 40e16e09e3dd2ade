#pragma once

#include "platform/time/clock.h"
#include "station/events/processing_record.h"

#include <chrono>
#include <map>
#include <vector>

/// Some messages wait a little for what follows them, unless they have waited already or come from another workstation.
enum class Hold { Allowed, Over };

/// A device's report that it has lost one of its links.
bool IsLinkLoss(const DecodedMessage& message);
bool IsLinkBack(const DecodedMessage& message);

/// Links come and go. A loss is worth the operator's time only when the link is not back within a few seconds.
class PendingLinkLosses {
public:
    static constexpr std::chrono::seconds kWait{15};

    /// True when the device message is not to be written now: a loss, which is kept, or the return that cancels one.
    bool Absorbs(const s_MessForProcessing& message);
    /// The losses whose wait is over.
    std::vector<s_MessForProcessing> TakeDue() { return TakeDueBy(platform::MonotonicNow()); }
    std::vector<s_MessForProcessing> TakeAll() { return TakeDueBy(std::chrono::milliseconds::max()); }
    std::vector<s_MessForProcessing> TakeDueOf(s_ObjAddr address);
    void Renumber(s_ObjAddr from, s_ObjAddr to);

private:
    struct Pending {
        s_MessForProcessing message;
        std::chrono::milliseconds deadline;
    };

    bool Cancel(s_ObjAddr address);
    std::vector<s_MessForProcessing> TakeDueBy(std::chrono::milliseconds moment);

    std::map<std::pair<s_ObjAddr, quint16>, Pending> m_pending; ///< By object and link.
};
