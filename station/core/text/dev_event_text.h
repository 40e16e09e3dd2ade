#pragma once

#include <QString>

#include <cstdint>

enum class DevEventTextMode {
    Name = 1,
    PatternOrSource = 3, ///< The pattern is for `FormatText`.
    NameOrSource = 4,
};

/// The operator's text for a device's message code. For the codes of `m_a_DevEventText_SourceCodes` a data word up to
/// 255 names the reporting device, which the two "source" modes append.
QString m_a_DevEventText_ByCode(std::uint32_t code, std::uint32_t data, DevEventTextMode mode);
