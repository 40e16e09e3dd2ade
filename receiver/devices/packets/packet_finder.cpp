#include "receiver/devices/packets/packet_finder.h"

#include "platform/time/clock.h"

#include <algorithm>

namespace {

// Or a peer that sends byte by byte would have a time kept for each.
constexpr auto kArrivalPrecision = 250ms;

/// Devices send 0xAB 0xCD, and another receiver sends a zero.
bool IsKeepAlive(char byte)
{
    return byte == '\xAB' || byte == '\xCD' || byte == '\0';
}

} // namespace

PacketFinder::Finding PacketFinder::Next(std::string_view buffer, quint32 adminpass, bool ended)
{
    const auto now = platform::MonotonicNow();
    NoteArrival(buffer.size(), now);

    Finding finding;
    for (std::size_t& start = finding.skipped; start < std::min(buffer.size(), kLongestSkip); ++start) {
        const auto head = ReadPacketHead(buffer.substr(start));
        if (head && head->readable) {
            if (head->IsIntact(buffer, start, adminpass, m_crcs)) {
                finding.packet = buffer.substr(start, head->size);
                finding.waited = now - ArrivalOf(finding.End() - 1);
                break;
            }
            if (head->size > buffer.size() - start && !ended && now - ArrivalOf(start) <= kPatience)
                break;
        } else if (head && head->IsIntact(buffer, start, adminpass, m_crcs)) {
            // An empty packet, or a frame that is not for us. Its bytes may look like a head, and hold up an alarm.
            finding.junk += head->crcCoversPassword ? 0 : head->size;
            start += head->size;
            break;
        }
        finding.junk += IsKeepAlive(buffer[start]) ? 0 : 1;
    }

    m_crcs.Drop(finding.End());
    m_dropped += finding.End();
    std::erase_if(m_arrivals, [this](const Arrival& arrival) { return arrival.end <= m_dropped; });
    return finding;
}

void PacketFinder::NoteArrival(std::size_t bufferSize, std::chrono::milliseconds now)
{
    const quint64 end = m_dropped + bufferSize;
    if (m_arrivals.empty() || (end > m_arrivals.back().end && now - m_arrivals.back().time > kArrivalPrecision))
        m_arrivals.push_back({end, now});
    m_arrivals.back().end = end;
}

std::chrono::milliseconds PacketFinder::ArrivalOf(std::size_t position) const
{
    return std::ranges::upper_bound(m_arrivals, m_dropped + position, {}, &Arrival::end)->time;
}
