#pragma once

#include "receiver/devices/packets/packet_head.h"

#include <chrono>
#include <vector>

/// Finds the intact packets in one peer's bytes, and passes over all else at a small, fixed cost per byte. A head whose
/// packet proves false or never comes costs only its first byte, since a real packet may begin inside it.
/// The bytes stay in the caller's buffer, which may grow between the calls.
class PacketFinder {
public:
    /// How long the rest of a packet is waited for, from the arrival of its head. So false heads wait side by side.
    static constexpr std::chrono::seconds kPatience{5};
    /// One call looks for a head no further than this.
    static constexpr std::size_t kLongestSkip = 4096;

    /// The caller must drop the skipped bytes and the packet before the next call. If there are neither, nothing can
    /// be done until more bytes come or the patience ends.
    struct Finding {
        std::size_t skipped = 0;
        std::size_t junk = 0;    ///< How many of the skipped bytes no device would send.
        std::string_view packet; ///< The one that follows them, if any.
        /// It has lain in the buffer for so long, behind a false head.
        std::chrono::milliseconds waited{0};

        std::size_t End() const { return skipped + packet.size(); }
    };

    /// `ended` says that no more bytes will come.
    Finding Next(std::string_view buffer, quint32 adminpass, bool ended);

private:
    /// The peer's bytes up to `end`, counted from its very first, were there at `time`.
    struct Arrival {
        quint64 end;
        std::chrono::milliseconds time;
    };

    void NoteArrival(std::size_t bufferSize, std::chrono::milliseconds now);
    /// When the byte at `position` of the buffer came.
    std::chrono::milliseconds ArrivalOf(std::size_t position) const;

    Crc16Spans m_crcs;
    quint64 m_dropped = 0;
    std::vector<Arrival> m_arrivals;
};
