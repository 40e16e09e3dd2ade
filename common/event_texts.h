#pragma once

#include <QString>

#include <cstdint>
#include <map>
#include <optional>
#include <set>

struct s_DevEventTextEntry {
    QString name;    ///< Without placeholders.
    QString pattern; ///< To be filled with `FormatText`.
};

/// The texts of the devices' message codes. The station seeds its message types from them, so every blank counts.
/// For a source code both texts are the prefix that stands before the name of the source.
const std::map<std::uint32_t, s_DevEventTextEntry>& m_a_DevEventText_EventsTable();

/// The nine codes whose data word names a device on the object's bus or radio channel.
const std::set<std::uint32_t>& m_a_DevEventText_SourceCodes();

/// The name of a message code, if it has one.
std::optional<QString> DevEventName(std::uint32_t code);
