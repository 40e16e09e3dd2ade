#pragma once

#include <QFont>

enum class StationFont {
    ObjectDescription,       ///< The main window's two description panes and its address field.
    JournalTable,            ///< The journal and the table below it.
    ConfiguratorDescription, ///< In the configurator and in the object search.
    ObjectsTable,            ///< In the configurator and in the object search.
};

enum class StationTable { Journal, Objects };

/// The station's other windows, as the settings pages need them. The console implements it.
class SettingsWindows {
public:
    virtual ~SettingsWindows() = default;

    /// The lamp panel stays on top of other windows, so it is hidden while a page asks or reports something.
    virtual void SetLampPanelHidden(bool hidden) = 0;
    /// Before a restart: hides the lamp panel and the window of the network connections.
    virtual void HideWorkWindows() = 0;
    /// Hides the configurator, or shows it again on top. The sheet above it stays open.
    virtual void SetConfiguratorHidden(bool hidden) = 0;
    /// A save has changed what the journal or the lamps show: repaint them.
    virtual void RedrawMainWindow() = 0;

    // The windows apply these at once and keep them from run to run.
    virtual QFont Font(StationFont which) const = 0;
    virtual void SetFont(StationFont which, const QFont& font) = 0;
    virtual int RowHeight(StationTable table) const = 0;
    /// The table may take another height than the one asked for.
    virtual void SetRowHeight(StationTable table, int pixels) = 0;
};
