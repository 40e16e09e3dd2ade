#pragma once

#include "station/core/settings/program_settings.h"

constexpr auto kCommonSettingsFile = "settings_common.json";
constexpr auto kNetworkSettingsFile = "settings_zv3network.json";

/// The keys of the settings store.
constexpr auto kSettingsStoreKey = R"(SOFTWARE\_Zorvan2_Settings\)";
constexpr auto kSettingsStoreVarsKey = R"(SOFTWARE\_Zorvan2_Settings\VARS\)";

/// Writes both documents, the second also when the first failed. First mends an empty log folder or copy count.
Status SaveSettingsDocuments(s_ProgramSettings& settings, const s_SendWaysSetts& ways);

/// What was wrong with the documents, by file name and in words for the operator.
struct DocumentFaults {
    std::map<QString, QString> unread;   ///< Not JSON or not readable. See OpenSecrets for what that means.
    std::map<QString, QString> mistyped; ///< Read only as far as a number that is none, or with a wrong workstation.
    bool isWorkstationLost = false;      ///< Nothing tells any more whether this is the server or a client.
};

/// Reads both documents; for one that is missing, the values that older versions kept in the settings store.
DocumentFaults LoadSettingsDocuments(s_ProgramSettings& settings);

/// The journal's row limit of the station that wrote the common document. It also kept the limit in its settings store,
/// which does not come along when the station moves to another machine.
std::optional<quint32> ReadEarlierRowsLimit();
