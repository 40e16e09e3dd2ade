#pragma once

#include <QString>

#include <cstdint>
#include <map>

/// Numbers as an operator lists them in the receiver's settings: "1,3-5".
struct s_number_ranges {
    QString text;                                       ///< As it was typed.
    std::multimap<std::uint32_t, std::uint32_t> ranges; ///< First to last, both included.

    /// "5-3" is 3 to 5, "7-" and "-7" are 7, "1-2-3" is ignored, and what is not a number counts as 0.
    void ParseNumberRanges(const QString& newText);
    QString NumberRangesToText() const;
    bool RangesContain(std::uint32_t value) const;

    bool operator==(const s_number_ranges&) const = default;
};
