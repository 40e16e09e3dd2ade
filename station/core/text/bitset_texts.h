#pragma once

#include "station/core/text/number_lists.h"

#include <QString>

#include <bitset>

// Sets of users, zones and message classes, in which number n is bit n - 1, as the columns and the editors hold them.

/// '0' and '1' with number 1 last and no leading zeros; empty for an empty set.
template <std::size_t N>
QString BitsetToBitString(const std::bitset<N>& set)
{
    const QString text = QString::fromStdString(set.to_string());
    return set.none() ? QString() : text.mid(text.indexOf('1'));
}

/// Reads from the end of the text, up to the first character that is neither '0' nor '1'.
template <std::size_t N>
std::bitset<N> BitsetFromBitString(const QString& text)
{
    std::bitset<N> set;
    std::size_t bit = 0;
    for (auto digit = text.rbegin(); digit != text.rend() && bit < N && (*digit == '0' || *digit == '1'); ++digit)
        set[bit++] = *digit == '1';
    return set;
}

/// "1,3-5".
template <std::size_t N>
QString BitsetToNumberList(const std::bitset<N>& set)
{
    return IndexSetToRangesText(N, 1, [&](int slot) { return set[slot]; });
}

template <std::size_t N>
std::bitset<N> BitsetFromNumberList(const QString& text)
{
    std::bitset<N> set;
    ParseNumberList(text, N, 1, [&](int slot) { set.set(slot); });
    return set;
}
