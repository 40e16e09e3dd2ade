#pragma once

// Windows and grids come back as the operator left them. A `key` is the window's own part of the settings key,
// such as R"(Lamps\WPM)" or R"(Watcher\Grid)".

#include <QRect>
#include <QString>

class GridBase;
class QWidget;

/// Stores the normal rectangle of a window, or the place of a splitter bar in its parent.
void SaveWindowPlacement(const QString& key, const QWidget& window);
/// A window is moved into the screen; a bar is put back exactly. Shows nothing. False when nothing usable is stored.
bool RestoreWindowPlacement(const QString& key, QWidget& window);
/// Moves a rectangle into the screen without changing its size.
QRect FitIntoScreen(QRect window, const QSize& screen);
/// A window that is larger than the screen, less its title bar and the task bar, is made smaller and moved into it.
void ShrinkToScreen(QWidget& window);
/// Puts a dialog that is not shown yet against its parent's left edge, if the screen has room for it there.
void PlaceLeftOfParent(QWidget& dialog);

/// Stores the column widths, the row height and the font of either kind of grid.
void SaveGridLayout(const QString& key, const GridBase& grid);
/// True when the widths were restored too, which needs the same number of columns as when they were saved.
bool RestoreGridLayout(const QString& key, GridBase& grid);
