#include "receiver/devices/packets/packet_finder.h"

#include "platform/time/clock.h"

#include <algorithm>

namespace {

/// Devices send 0xAB 0xCD, and another receiver sends a zero.
bool IsKeepAlive(char byte)
{
    return byte == '\xAB' || byte == '\xCD' || byte == '\0';
}

} // namespace

PacketFinder::Finding PacketFinder::Next(std::string_view buffer, quint32 adminpass, bool ended)
{
    const auto now = platform::MonotonicNow();
    if (std::exchange(m_known, buffer.size()) < buffer.size())
        m_lastArrival = now;

    Finding finding{.packet = {}, .waited = now - m_lastArrival};
    for (std::size_t& start = finding.skipped; start < std::min(buffer.size(), kLongestSkip); ++start) {
        if (const auto head = ReadPacketHead(buffer.substr(start))) {
            const bool whole = head->size <= buffer.size() - start;
            if (whole && head->HasRightCrc(buffer, start, adminpass, m_crcs)) {
                finding.packet = buffer.substr(start, head->size);
                break;
            }
            if (!whole && !ended && Awaits(start, now))
                break;
        }
        finding.junk += IsKeepAlive(buffer[start]) ? 0 : 1;
    }

    m_crcs.Drop(finding.End());
    m_known -= finding.End();
    m_awaited -= std::min(m_awaited, finding.End());
    return finding;
}

bool PacketFinder::Awaits(std::size_t start, std::chrono::milliseconds now)
{
    if (start >= m_awaited) {
        m_awaited = m_known;
        m_waitStart = now;
    }
    return now - m_waitStart <= kPatience;
}
