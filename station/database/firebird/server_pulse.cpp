#include "station/database/firebird/server_pulse.h"

#include <algorithm>

namespace {

// Statements come in bursts, and one question is enough for a burst.
constexpr std::chrono::milliseconds kAnswerHoldsFor{100};
constexpr std::chrono::milliseconds kLeastPatience{100};

} // namespace

bool ServerPulse::Beats(Clock::duration patience)
{
    if (m_answer.valid() && m_answer.wait_for(Clock::duration::zero()) == std::future_status::ready)
        TakeAnswer();
    if (!m_answer.valid()) {
        if (Clock::now() - m_heardAt < kAnswerHoldsFor)
            return true;
        m_askedAt = Clock::now();
        m_answer = std::async(std::launch::async, [this] {
            m_ask();
            return Clock::now();
        });
    }
    if (m_answer.wait_until(m_askedAt + patience) != std::future_status::ready)
        return false;
    TakeAnswer();
    return true;
}

void ServerPulse::TakeAnswer()
{
    m_heardAt = m_answer.get();
    m_roundTrip = m_heardAt - m_askedAt;
}

ServerPulse::Clock::duration ServerPulse::ShortPatience() const
{
    return std::clamp<Clock::duration>(2 * m_roundTrip, kLeastPatience, kFullPatience);
}

void ServerPulse::EndQuestion(const std::function<void()>& cutOff)
{
    if (!m_answer.valid())
        return;
    cutOff();
    TakeAnswer();
}
