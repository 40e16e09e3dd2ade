#include "common/port_tally.h"

#include "platform/time/clock.h"

#include <utility>

namespace {

constexpr auto kLogPause = 60s;

} // namespace

PortTally::PortTally(QString subject) : m_subject(std::move(subject)), m_pause(s_TickTimer::Expired(kLogPause)) {}

void PortTally::Add(quint64 count, const QHostAddress& peer)
{
    m_count += count;
    m_lastPeer = peer;
}

void PortTally::LogIfDue()
{
    if (m_count > 0 && m_pause.RestartIfExpired())
        qWarning("%s: %llu, the last from %s", qUtf8Printable(m_subject), std::exchange(m_count, 0),
                 qUtf8Printable(m_lastPeer.toString()));
}
