#pragma once

#include "station/console/view/view_tool.h"
#include "station/editors/configurator/configurator_dialog.h"
#include "station/editors/settings/settings_windows.h"
#include "station/editors/tools/fast_find_dialog.h"

/// The configurator, the object search and the fast find, which hand objects and the focus to each other. The settings
/// pages, which open from the configurator, reach the station's windows through it.
class ConfiguratorTool : public ViewTool, private SettingsWindows {
public:
    /// `connections` is the window of the network connections; it must outlive the tool.
    ConfiguratorTool(CZorvanNView& view, QWidget& connections);

    void OnHotKey(HotKey key) override;
    void OnSearchRequested(s_ObjAddr address) override;
    void OnWorkStopping() override;
    QWidget* EditingWindow() override;

private:
    void SetLampPanelHidden(bool hidden) override;
    void HideWorkWindows() override;
    void SetConfiguratorHidden(bool hidden) override;
    void RedrawMainWindow() override;
    QFont Font(StationFont which) const override;
    void SetFont(StationFont which, const QFont& font) override;
    int RowHeight(StationTable table) const override;
    void SetRowHeight(StationTable table, int pixels) override;

    void BindCommands();
    void ConnectWindows();
    void OpenConfigurator();
    void ToggleSearch();
    void ShowFastFind();
    /// Both grids of the journal, or the tables of both windows.
    std::array<GridBase*, 2> GridsOf(StationTable table) const;

    QWidget& m_connections;
    ObjectCardMemory m_cardMemory;
    CPConfDialog m_configurator;
    CPConfDialog m_search;
    CFastFindDialog m_fastFind;
};
