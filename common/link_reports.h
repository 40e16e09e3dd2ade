#pragma once

#include <cstdint>

/// A device's message by its code and data, to tell those that are about its links.
struct LinkReport {
    std::uint32_t code = 0;
    std::uint32_t data = 0;

    bool operator==(const LinkReport&) const = default;
};

inline constexpr LinkReport kLinkLosses[] = {{126, 241}, {126, 242}};
inline constexpr LinkReport kLinkBack{125, 245};

bool IsLinkLoss(LinkReport report);
