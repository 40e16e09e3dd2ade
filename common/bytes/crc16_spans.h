#pragma once

#include <cstdint>
#include <deque>
#include <string_view>

/// The `Crc16Ccitt` of any part of a buffer, at a cost that does not depend on the part's length. Whoever looks for
/// packets in a stranger's bytes needs this: every few of them may claim to begin a long packet.
/// It follows one buffer, which grows at its end and is consumed from its front, but holds none of its bytes.
class Crc16Spans {
public:
    std::uint16_t Of(std::string_view buffer, std::size_t start, std::size_t size);
    /// The buffer has lost its first `count` bytes.
    void Drop(std::size_t count);

private:
    /// The state of one running CRC at every few bytes, as far as a span has reached.
    std::deque<std::uint16_t> m_marks;
    std::size_t m_firstMark = 0; ///< Where the first of them stands in the buffer.
};
