#include "station/console/view/journal_panes.h"

#include "station/console/journal/journal_models.h"
#include "station/console/view/object_pane.h"
#include "station/runtime/supervision/indicators.h"
#include "station/widgets/controls/splitter_bar.h"
#include "station/widgets/window_layout.h"

#include <QHeaderView>

namespace {

constexpr auto kRowsBarKey = R"(Watcher\HbarWPM)";
constexpr auto kColumnBarKey = R"(Watcher\VbarWPM)";
constexpr auto kGridKey = R"(Watcher\Grid)";

constexpr int kBar = CSplitterVyx::kThickness;
constexpr int kMinPaneWidth = 9;
constexpr int kMaxMessageRate = 100;
constexpr QColor kRateColor(0, 128, 0);

// Until the operator moves the bars, the journal gets these shares of the window.
constexpr double kJournalHeightShare = 0.68;
constexpr double kJournalWidthShare = 0.77;

bool RestoreBar(const QString& key, CSplitterVyx& bar, int (QWidget::*position)() const)
{
    const bool stored = RestoreWindowPlacement(key, bar);
    if (stored)
        bar.MoveTo((bar.*position)());
    return stored;
}

} // namespace

JournalPanes::JournalPanes(MessageProcessor& processor, QWidget* parent)
    : QWidget(parent), m_topGrid(new QtLikeQAbstractItemView(this)), m_bottomGrid(new QtLikeQAbstractItemView(this)),
      m_topModel(new CWatcherGridModel(processor)), m_bottomModel(new CWatcherBottomModel(processor)),
      m_description(new ObjectPane(this)), m_rowsBar(new CSplitterVyx(Qt::Horizontal, this)),
      m_columnBar(new CSplitterVyx(Qt::Vertical, this)), m_rateBar(new CSplitterVyx(Qt::Vertical, this))
{
    SetUpGrids();
    SetUpBars();
}

void JournalPanes::SetUpGrids()
{
    m_topGrid->setObjectName("journal");
    m_topGrid->setModel(m_topModel);
    m_bottomGrid->setObjectName("openAlarms");
    m_bottomGrid->setModel(m_bottomModel);
    for (auto* grid : {m_topGrid, m_bottomGrid}) {
        grid->setBackgroundColor(kPaneBackground);
        grid->setFrameShape(QFrame::NoFrame); // The bars part the panes.
    }

    if (!RestoreGridLayout(kGridKey, *m_topGrid))
        m_topModel->FitColumns();
    m_bottomGrid->setLogFont(m_topGrid->logFont());
    m_bottomGrid->setRowHeight(m_topGrid->rowHeight());
    m_topGrid->linkView(m_bottomGrid);
}

void JournalPanes::SetUpBars()
{
    m_rowsBar->setObjectName("rowsBar");
    m_rowsBar->setToolTip("Индикатор заполения журнала событий");
    m_rowsBar->ResetProgress(true);
    m_columnBar->setObjectName("columnBar");
    m_rateBar->setObjectName("rateBar");
    m_rateBar->setToolTip(
        QString("\"Активность эфира\" (скорость поступления сообщений, макс=%1").arg(kMaxMessageRate));
    m_rateBar->SetDraggable(false);
    m_rateBar->ResetProgress(true);
    m_rateBar->SetMaxPos(kMaxMessageRate);
    m_rateBar->SetProgressColor(kRateColor);

    m_rowsBarPlaced = RestoreBar(kRowsBarKey, *m_rowsBar, &QWidget::y);
    m_columnBarPlaced = RestoreBar(kColumnBarKey, *m_columnBar, &QWidget::x);
    connect(m_rowsBar, &CSplitterVyx::Moved, this, [this] {
        m_rowsBarPlaced = true;
        LayoutChildren();
    });
    connect(m_columnBar, &CSplitterVyx::Moved, this, [this] {
        m_columnBarPlaced = true;
        LayoutChildren();
    });
}

void JournalPanes::ShowGauges(const Indicators& indicators)
{
    m_rowsBar->SetMaxPos(quint32(indicators.journalSavedAt));
    m_rowsBar->SetPosClamped(quint32(indicators.journalRows));
    m_rateBar->SetPosClamped(quint32(indicators.messageRate));
}

void JournalPanes::SaveLayout() const
{
    if (m_rowsBarPlaced)
        SaveWindowPlacement(kRowsBarKey, *m_rowsBar);
    if (m_columnBarPlaced)
        SaveWindowPlacement(kColumnBarKey, *m_columnBar);
    SaveGridLayout(kGridKey, *m_topGrid);
    m_description->SaveFonts();
}

void JournalPanes::resizeEvent(QResizeEvent*)
{
    if (!m_rowsBarPlaced)
        m_rowsBar->MoveTo(int(height() * kJournalHeightShare));
    if (!m_columnBarPlaced)
        m_columnBar->MoveTo(int(width() * kJournalWidthShare));
    LayoutChildren();
}

void JournalPanes::LayoutChildren()
{
    const int header = m_topGrid->horizontalHeader()->sizeHint().height();
    m_rowsBar->SetLimitsAndLayout({0, header + m_topGrid->rowHeight(), 0, header});
    m_columnBar->SetLimitsAndLayout({kMinPaneWidth, 0, kMinPaneWidth + kBar, 0});

    const int left = m_columnBar->x();
    const int top = m_rowsBar->y();
    m_topGrid->setGeometry(0, 0, left, top);
    m_rowsBar->setGeometry(0, top, left, kBar);
    m_bottomGrid->setGeometry(0, top + kBar, left, height() - top - kBar);
    m_columnBar->setGeometry(left, 0, kBar, height());
    m_description->setGeometry(left + kBar, 0, width() - left - 2 * kBar, height());
    m_rateBar->setGeometry(width() - kBar, 0, kBar, height());
}
