#pragma once

#include "platform/time/timer.h"

#include <QLabel>

#include <optional>

class GridBase;

/// Keeps a press on the row that the operator has read, in a grid that grows at its top. The rows stand still while the
/// mouse is at work in it, for seconds at most and until a page of new ones waits; the header counts those. A press
/// right after rows have moved is meant for what stood there before.
class StillRows : public QObject {
    Q_OBJECT

public:
    explicit StillRows(GridBase& grid);

    /// The mouse has moved, or a button or its wheel was used.
    void Hold();
    bool AreHeld() const { return m_timer.IsActive(); }
    /// Not right after rows have moved. They stand still then and the header says why, so that the next press is taken.
    bool TakesPress();
    bool HaveRefusedPress() const { return m_pressRefused; }

    /// Rows were inserted above the others. A grid that is scrolled or held stays on the rows it shows.
    void OnRowsAddedAtTop(int count);
    /// All rows are about to be replaced. Waiting rows no longer count as scrolled past.
    void OnReset();
    /// Scrolls without the operator's doing.
    void ScrollTo(int row);

signals:
    /// The grid is back at its newest row, unless it was scrolled.
    void Released();

private:
    void ShowFullPage(int added);
    void ShowNewest();
    void UpdateMark();

    GridBase& m_grid;
    QLabel m_mark;
    platform::Timer m_timer;
    std::chrono::milliseconds m_heldSince{};
    std::optional<std::chrono::milliseconds> m_movedAt;
    bool m_pressRefused = false;
    int m_waiting = 0; ///< A grid whose top row is among so many new ones was not scrolled by the operator.
};
