#pragma once

#include <QTableView>

/// What both of the station's grids share: plain rows of one height without selection or editing, a blue frame on
/// the current cell, scrolling that can bring any row to the top, and a corner mark that is red while scrolled.
class GridBase : public QTableView {
    Q_OBJECT

public:
    static constexpr int kMinColumnWidth = 12;
    static constexpr int kMaxColumnWidth = 20000;

    void setBackgroundColor(const QColor& color);
    /// The font of the cells; the header keeps its own.
    void setLogFont(const QFont& font);
    QFont logFont() const { return m_cellFont; }
    /// The height of every row, kept within 2..100 pixels.
    void setRowHeight(int height);
    int rowHeight() const;

    void setTopRow(int row);
    int topRow() const { return m_topRow; }
    /// Rows that fit the window, counting a partly visible one.
    int visibleRowCount() const;
    /// Makes the column as wide as its widest visible text; a column without text keeps its width.
    void autoFitColumn(int column);
    QRect cellScreenRect(const QModelIndex& index) const;

    /// Each is at most 30 pixels; a negative one stays as it is.
    void SetMargins(int headerHeight, int bottomBarHeight, int rightBarWidth);
    void SetHeaderFont(const QFont& font);
    /// Turns the red corner mark on or off.
    void SetScrolledMark(bool shown);

protected:
    explicit GridBase(QWidget* parent);

    enum class Corner { Top, Bottom };

    /// The cell that carries the blue frame.
    virtual QModelIndex FramedCell() const = 0;
    /// How many rows may become the top one.
    virtual int ScrollableRows() const;
    virtual void CornerMouseEvent(Corner corner, const QMouseEvent& event) = 0;
    /// By how many notches the wheel has turned towards the last row. A touchpad sends a notch in many small pieces.
    int TakeNotches(const QWheelEvent& event);

    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class CellDelegate;

    void SetUpHeaders();
    void ApplyScrollPosition();
    int WidestVisibleText(int column) const;
    void PaintTopCorner();

    QWidget* m_topCorner;
    QWidget* m_bottomCorner;
    QFont m_cellFont;
    int m_topRow = 0;
    int m_wheelTurn = 0; ///< Less than a notch.
    bool m_layingOut = false;
    bool m_scrolledMark = true;
};
