#pragma once

#include "station/widgets/colors.h"
#include "station/widgets/grids/grid_base.h"

#include <functional>
#include <optional>
#include <vector>

struct GridColumn {
    QString caption;
    int width = 20;
};

/// What happened in a CGridEditVyx. For the presses, the cell is the grid's current one.
enum class GridEvent {
    LeftDoubleClick,
    RightDoubleClick, ///< anywhere in the grid
    LeftPress,
    RightPress,
    MiddlePress,
    BothButtons,
    CellPressed, ///< follows each of the four presses above
    CornerClick,
    ThumbDragged, ///< this and the next four come before the rows move
    LineUp,
    LineDown,
    PageUp,
    PageDown,
    ScrolledSideways,
    ColumnResized,
    KeyPressed,
    KeyReleased,
};

/// The table of the editors. It stores its texts and colours itself and edits nothing: the owner decides what a
/// click means and writes new texts back. A cell outside the table reads as empty and ignores writes.
class CGridEditVyx : public GridBase {
    Q_OBJECT

public:
    static constexpr int kMaxRows = 10'000'000;
    static constexpr int kMaxColumns = 100;

    explicit CGridEditVyx(QWidget* parent = nullptr);

    /// Gives an empty grid its shape; false when it has cells already, a count is out of range or a caption is too
    /// long.
    bool Init(int rows, const std::vector<GridColumn>& columns, std::optional<int> longestCaption = {});
    /// Removes all rows, and the columns too unless they are kept.
    void Clear(bool keepHeader = false);
    /// Replaces all rows by `rows` blank ones (0 is allowed); columns, widths and position stay. For refilling.
    void ResetRows(int rows);
    /// Empties the texts of the rows first..last; colours stay.
    void ClearRows(int first, int last);

    bool IsEmpty() const { return GetRowCount() == 0; }
    int GetRowCount() const;
    int GetColumnCount() const;
    bool IsCellValid(int row, int column) const;

    void SetCellText(int row, int column, const QString& text);
    void SetCellInt(int row, int column, qint64 value);
    /// Writes a row from its first column on.
    void SetRowTexts(int row, const QStringList& texts);
    QString GetCellText(int row, int column) const;
    /// The decimal number at the start of the text, 0 when there is none.
    qint64 GetCellInt(int row, int column) const;

    void SetCellTextColor(int row, int column, ColorValue color);
    void SetCellBkColor(int row, int column, ColorValue color);
    void SetCellTextColor(int, int, Qt::GlobalColor) = delete;
    void SetCellBkColor(int, int, Qt::GlobalColor) = delete;
    ColorValue GetCellTextColor(int row, int column) const;
    /// Leaves only the lines and the frames on the screen; the cells keep what they hold.
    void SetCellsHidden(bool hidden);

    /// The current cell keeps its numbers when the grid is refilled, so it may lie outside the table.
    int GetCurRow() const { return m_current.y(); }
    int GetCurColumn() const { return m_current.x(); }
    void SetCurRow(int row);
    void SetCurColumn(int column);
    /// Makes the row current and scrolls to it when it is out of sight.
    void ShowRow(int row);

    /// The cell last pointed at or pressed, and whether the pointer has missed the cells since.
    int GetMarkRow() const { return m_mark.y(); }
    int GetMarkColumn() const { return m_mark.x(); }
    bool LastHitFailed() const { return m_lastHitFailed; }
    void SetMarkCell(int row, int column);
    /// Draws a green frame around the cell under the pointer.
    void SetHoverFrame(bool shown);

    /// A cell's place on the screen; empty outside the table.
    QRect GetCellRect(int row, int column) const;
    /// Keeps scrolling within the first `rows` rows, for a grid with more rows than entries.
    void SetScrollableRows(int rows);
    /// True when the top row changed.
    bool ScrollRows(int delta);
    /// Lets the wheel scroll one row per turn; otherwise the wheel goes to the owner.
    void SetWheelScrolls(bool scrolls) { m_wheelScrolls = scrolls; }
    /// Lets a right click on the lower corner open the menu "Настройки". No command is tied to its item.
    void SetSettingsMenu(bool enabled) { m_settingsMenu = enabled; }

    /// Calls `handler` whenever `Notified` reports this event.
    void On(GridEvent event, std::function<void()> handler);

    QSize sizeHint() const override;

signals:
    /// `key` is a Qt::Key for the two key events.
    void Notified(GridEvent event, int key = 0);

protected:
    QModelIndex FramedCell() const override;
    int ScrollableRows() const override;
    void CornerMouseEvent(Corner corner, const QMouseEvent& event) override;

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    class Cells;

    bool MarkCellAt(const QPoint& point);

    Cells* m_cells;
    QPoint m_current;
    QPoint m_mark;
    std::optional<int> m_scrollableRows;
    bool m_lastHitFailed = true;
    bool m_hoverFrame = false;
    bool m_wheelScrolls = false;
    bool m_settingsMenu = false;
};

/// A named grid as the editors use it: Times New Roman 15, rows of 20 pixels, scrolled by the wheel, and no rows
/// until `ResetRows`.
CGridEditVyx* MakeGrid(const QString& name, const std::vector<GridColumn>& columns);
