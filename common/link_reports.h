#pragma once

#include "common/device_codes.h"

#include <cstdint>

/// A device's message by its code and data, to tell those that are about its links.
struct LinkReport {
    std::uint32_t code = 0;
    std::uint32_t data = 0;

    bool operator==(const LinkReport&) const = default;
};

/// A short circuit and a break of the object's bus, and the end of either.
inline constexpr LinkReport kLinkLosses[] = {{kMessBusError, 241}, {kMessBusError, 242}};
inline constexpr LinkReport kLinkBack{kMessBusMessage, 245};

bool IsLinkLoss(LinkReport report);
