#include "station/core/outbox.h"

using namespace std::chrono_literals;

namespace {

/// There are few further attempts, and they must not fall into the same outage.
constexpr auto kPauseAfterDoubt = 1min;
constexpr int kMaxRefusals = 3;
constexpr int kMaxDoubts = 2;
constexpr int kMaxEmergencyDoubts = 5; // Rather five times than never.

} // namespace

bool SendHistory::AllowsRetryAfter(SendOutcome outcome, bool isEmergency, quint64 sentByNow,
                                   std::chrono::milliseconds pause)
{
    ++m_attempts;
    m_isDeferred = outcome == SendOutcome::Deferred;
    if (outcome == SendOutcome::Doubtful) {
        m_pause.Start(kPauseAfterDoubt);
        return ++m_doubts < (isEmergency ? kMaxEmergencyDoubts : kMaxDoubts);
    }
    if (outcome == SendOutcome::PutOff || m_isDeferred) {
        m_pause.Start(pause);
        return true;
    }
    // While nothing gets through, the network is at fault and not the message.
    if (m_refusals == 0 || sentByNow != m_sentBefore)
        ++m_refusals;
    m_sentBefore = sentByNow;
    m_pause.Start(pause);
    return outcome == SendOutcome::Refused && m_refusals < kMaxRefusals;
}
