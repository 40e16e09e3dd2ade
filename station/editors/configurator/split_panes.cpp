#include "station/editors/configurator/split_panes.h"

#include "station/widgets/controls/splitter_bar.h"
#include "station/widgets/window_layout.h"

namespace {

constexpr int kNarrowestPane = 100;

} // namespace

SplitPanes::SplitPanes(QWidget* left, QWidget* right, int leftWidth)
    : m_left(left), m_right(right), m_bar(new CSplitterVyx(Qt::Vertical, this))
{
    left->setParent(this);
    right->setParent(this);
    setMinimumSize(3 * kNarrowestPane, kNarrowestPane);
    // Room for the bar's place, should it be saved again before the window is ever shown.
    resize(QWIDGETSIZE_MAX / 2, height());
    m_bar->SetLimitsAndLayout({kNarrowestPane, 0, kNarrowestPane, 0});
    m_bar->MoveTo(leftWidth);
    connect(m_bar, &CSplitterVyx::Moved, this, &SplitPanes::PlacePanes);
}

void SplitPanes::SaveBar(const QString& key) const
{
    SaveWindowPlacement(key, *m_bar);
}

void SplitPanes::RestoreBar(const QString& key)
{
    if (RestoreWindowPlacement(key, *m_bar))
        m_bar->MoveTo(m_bar->x());
}

void SplitPanes::resizeEvent(QResizeEvent*)
{
    m_bar->resize(m_bar->width(), height());
    m_bar->RecalcLayout();
    PlacePanes();
}

void SplitPanes::PlacePanes()
{
    const int rightStart = m_bar->x() + m_bar->width();
    m_left->setGeometry(0, 0, m_bar->x(), height());
    m_right->setGeometry(rightStart, 0, width() - rightStart, height());
}
