#pragma once

#include "receiver/devices/packets/packet_head.h"

#include <chrono>

/// Finds the intact packets in one peer's bytes, and passes over all else at a small, fixed cost per byte. A head whose
/// packet proves false or never comes costs only its first byte, since a real packet may begin inside it.
/// The bytes stay in the caller's buffer, which may grow between the calls.
class PacketFinder {
public:
    /// How long the rest of a packet is waited for.
    static constexpr std::chrono::seconds kPatience{5};
    /// One call passes over no more than this.
    static constexpr std::size_t kLongestSkip = 4096;

    /// The caller must drop the skipped bytes and the packet before the next call. If there are neither, nothing can
    /// be done until more bytes come or the patience ends.
    struct Finding {
        std::size_t skipped = 0;
        std::size_t junk = 0;    ///< How many of the skipped bytes are not keep-alive markers.
        std::string_view packet; ///< The one that follows them, if any.
        /// It has lain in the buffer for at least so long, behind a false head.
        std::chrono::milliseconds waited{0};

        std::size_t End() const { return skipped + packet.size(); }
    };

    /// `ended` says that no more bytes will come.
    Finding Next(std::string_view buffer, quint32 adminpass, bool ended);

private:
    /// Whether the incomplete packet at `start` is still worth waiting for.
    bool Awaits(std::size_t start, std::chrono::milliseconds now);

    Crc16Spans m_crcs;
    std::size_t m_known = 0; ///< So many bytes of the buffer were there at the last call.
    std::chrono::milliseconds m_lastArrival{0};
    /// The heads among so many bytes of the buffer share one wait, or each false one would take a wait of its own.
    std::size_t m_awaited = 0;
    std::chrono::milliseconds m_waitStart{0};
};
