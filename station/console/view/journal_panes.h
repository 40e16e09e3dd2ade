#pragma once

#include <QWidget>

class CSplitterVyx;
class CWatcherBottomModel;
class CWatcherGridModel;
class MessageProcessor;
class ObjectPane;
class QtLikeQAbstractItemView;
struct Indicators;

/// The face of the main view: the journal above the open alarms, the object's description to their right, and the bars
/// between them, two of which are gauges. It comes up as the operator left it.
class JournalPanes : public QWidget {
public:
    JournalPanes(MessageProcessor& processor, QWidget* parent);

    QtLikeQAbstractItemView& TopGrid() const { return *m_topGrid; }
    QtLikeQAbstractItemView& BottomGrid() const { return *m_bottomGrid; }
    CWatcherGridModel& TopModel() const { return *m_topModel; }
    CWatcherBottomModel& BottomModel() const { return *m_bottomModel; }
    ObjectPane& Description() const { return *m_description; }

    void ShowGauges(const Indicators& indicators);
    /// Stores the bars, the journal's columns and the fonts.
    void SaveLayout() const;

private:
    void resizeEvent(QResizeEvent* event) override;

    void SetUpGrids();
    void SetUpBars();
    void LayoutChildren();

    QtLikeQAbstractItemView* m_topGrid;
    QtLikeQAbstractItemView* m_bottomGrid;
    CWatcherGridModel* m_topModel;
    CWatcherBottomModel* m_bottomModel;
    ObjectPane* m_description;
    CSplitterVyx* m_rowsBar;        ///< Between the grids; shows how full the journal is.
    CSplitterVyx* m_columnBar;      ///< Between the grids and the description.
    CSplitterVyx* m_rateBar;        ///< At the right edge.
    bool m_rowsBarPlaced = false;   ///< By the operator, now or at an earlier run.
    bool m_columnBarPlaced = false; ///< The same.
};
