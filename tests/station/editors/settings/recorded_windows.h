#pragma once

#include "station/editors/settings/settings_windows.h"

#include <map>

/// Remembers what the pages ask of the other windows.
struct RecordedWindows : SettingsWindows {
    bool lampPanelHidden = false;
    bool workWindowsHidden = false;
    bool configuratorHidden = false;
    std::map<StationFont, QFont> fonts;
    std::map<StationTable, int> rowHeights{{StationTable::Journal, 20}, {StationTable::Objects, 18}};

    void SetLampPanelHidden(bool hidden) override { lampPanelHidden = hidden; }
    void HideWorkWindows() override { workWindowsHidden = true; }
    void SetConfiguratorHidden(bool hidden) override { configuratorHidden = hidden; }
    void RedrawMainWindow() override {}
    QFont Font(StationFont which) const override { return fonts.contains(which) ? fonts.at(which) : QFont(); }
    void SetFont(StationFont which, const QFont& font) override { fonts[which] = font; }
    int RowHeight(StationTable table) const override { return rowHeights.at(table); }
    void SetRowHeight(StationTable table, int pixels) override { rowHeights[table] = std::min(pixels, 100); }
};
