#pragma once

#include <QString>

#include <cstdint>

/// Any other mode names a source too, but gives the bare numbers in place of a name.
enum class DevEventTextMode : int {
    Name = 1,
    SameAsNameOrSource = 2,
    PatternOrSource = 3, ///< The pattern is for `FormatText`.
    NameOrSource = 4,
};

/// The operator's text for a device's message code. For a code that names its source a data word up to 255
/// is that device, which every mode but `Name` appends.
QString m_a_DevEventText_ByCode(std::uint32_t code, std::uint32_t data, DevEventTextMode mode);
