#pragma once

#include "station/core/settings/program_settings.h"

constexpr auto kCommonSettingsFile = "settings_common.json";
constexpr auto kNetworkSettingsFile = "settings_zv3network.json";

/// The keys of the settings store.
constexpr auto kSettingsStoreKey = R"(SOFTWARE\_Zorvan2_Settings\)";
constexpr auto kSettingsStoreVarsKey = R"(SOFTWARE\_Zorvan2_Settings\VARS\)";

/// Writes both documents, the second also when the first failed. First mends an empty log folder or copy count.
Status SaveSettingsDocuments(s_ProgramSettings& settings, const s_SendWaysSetts& ways);

/// Reads both documents; for one that is missing, the values that older versions kept in the settings store.
void LoadSettingsDocuments(s_ProgramSettings& settings);
