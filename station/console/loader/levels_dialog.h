#pragma once

#include "station/console/loader/level_points.h"
#include "station/widgets/controls/bounded_history.h"
#include "station/widgets/form_dialog.h"

class CLevelsDiagramm;

/// Plots the signal levels of one object: `CLevelsDiagrammDialog(parent, LevelsOfJournal(rows), address).Run()`.
class CLevelsDiagrammDialog : public FormDialog {
public:
    CLevelsDiagrammDialog(QWidget* parent, LevelSource source, s_ObjAddr address);

private:
    static constexpr int kHistoryDepth = 20;

    QLayout* MakeObjectRow();
    QLayout* MakeRangeRow();
    void RebuildFromFields();
    void Rebuild(LevelIdRange range);
    void ZoomToIds(LevelIdRange range);
    void StepHistory(bool back);
    LevelIdRange ShownRange() const;
    void UpdateTexts();

    LevelSource m_source;
    s_ObjAddr m_address;
    s_BoundedHistory<LevelIdRange> m_history{kHistoryDepth, kHistoryDepth};
    CLevelsDiagramm* m_diagram;
    NumberField* m_number = nullptr;
    NumberField* m_partition = nullptr;
    NumberField* m_firstId = nullptr;
    NumberField* m_lastId = nullptr;
    QCheckBox* m_repeaterOnTop = nullptr;
    QPushButton* m_previous = nullptr;
    QPushButton* m_next = nullptr;
};
