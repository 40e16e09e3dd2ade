#include "common/bytes/crc16_spans.h"

#include "common/bytes/crc16.h"

#include <array>

// A CRC is the remainder of a division of polynomials, and so it is linear: the state after some bytes is the state
// after as many zeros, plus the CRC of those bytes alone. Two states of a running CRC thus stand for all between them.

namespace {

constexpr std::size_t kMarkDistance = 8;
constexpr std::size_t kZerosPeriod = 32767; ///< So many zero bytes bring any state back.

std::uint16_t Continue(std::uint16_t state, std::string_view bytes)
{
    return Crc16Update(state, bytes.data(), bytes.size());
}

/// The same as `Continue` over `count` zero bytes.
std::uint16_t ContinueOverZeros(std::uint16_t state, std::size_t count)
{
    static const auto factors = [] {
        std::array<std::uint16_t, kZerosPeriod> table{1};
        for (std::size_t zeros = 1; zeros < table.size(); ++zeros)
            table[zeros] = Continue(table[zeros - 1], {"\0", 1});
        return table;
    }();

    const std::uint32_t factor = factors[count % kZerosPeriod];
    std::uint32_t product = 0;
    for (int bit = 0; bit < 16; ++bit)
        product ^= factor * (state & (1U << bit));
    const std::uint16_t remainderOfHighHalf = Continue(std::uint16_t(product >> 16), {"\0\0", 2});
    return std::uint16_t(product ^ remainderOfHighHalf);
}

std::size_t MarksWithin(std::size_t bytes)
{
    return (bytes + kMarkDistance - 1) / kMarkDistance;
}

} // namespace

std::uint16_t Crc16Spans::Of(std::string_view buffer, std::size_t start, std::size_t size)
{
    if (size < 2 * kMarkDistance)
        return Continue(0, buffer.substr(start, size));

    const auto place = [this](std::size_t mark) { return m_firstMark + mark * kMarkDistance; };
    const std::size_t end = start + size;
    const std::size_t first = start > m_firstMark ? MarksWithin(start - m_firstMark) : 0;
    const std::size_t last = (end - m_firstMark) / kMarkDistance;
    if (m_marks.empty())
        m_marks.push_back(0);
    while (m_marks.size() <= last)
        m_marks.push_back(Continue(m_marks.back(), buffer.substr(place(m_marks.size() - 1), kMarkDistance)));

    const std::uint16_t atFirst = Continue(0, buffer.substr(start, place(first) - start));
    const std::uint16_t atLast =
        ContinueOverZeros(atFirst ^ m_marks[first], place(last) - place(first)) ^ m_marks[last];
    return Continue(atLast, buffer.substr(place(last), end - place(last)));
}

void Crc16Spans::Drop(std::size_t count)
{
    for (; !m_marks.empty() && m_firstMark < count; m_firstMark += kMarkDistance)
        m_marks.pop_front();
    m_firstMark = m_marks.empty() ? 0 : m_firstMark - count;
}
