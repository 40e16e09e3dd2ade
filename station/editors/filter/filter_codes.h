#pragma once

#include <span>

enum FilterGroup : unsigned {
    kFilterAlarms = 4,
    kFilterFaults = 8,
    kFilterAccess = 16,
    kFilterOther = 32,
    kFilterAllGroups = kFilterAlarms | kFilterFaults | kFilterAccess | kFilterOther,
};

/// An event code that a message filter can let through.
struct FilterCode {
    int code;
    unsigned groups; ///< FilterGroup bits.
    const char* caption;
};

/// The codes that the operator chooses one by one. "4+2" signals are chosen by their type instead.
std::span<const FilterCode> FilterCodes();
