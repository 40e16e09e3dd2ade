#include "station/widgets/grids/still_rows.h"

#include "station/widgets/grids/grid_base.h"

#include <QHeaderView>
#include <QScrollBar>

#include <algorithm>

namespace {

constexpr auto kRestOfMouse = 3s;
// Also a mouse that trembles must not keep new alarms out of sight.
constexpr auto kLongestHold = 10s;
// What an operator needs to see that rows have moved and to hold back his finger.
constexpr auto kTimeToNotice = 1s;

} // namespace

StillRows::StillRows(GridBase& grid)
    : m_grid(grid), m_mark(&grid), m_timer([this] {
          ShowNewest();
          emit Released();
      })
{
    m_mark.setObjectName("waitingRows");
    m_mark.setAttribute(Qt::WA_TransparentForMouseEvents);
    m_mark.setStyleSheet("background: red; color: white; font-weight: bold; padding: 0 6px");
    m_mark.hide();
    connect(grid.verticalScrollBar(), &QScrollBar::valueChanged, this, &StillRows::UpdateMark);
}

void StillRows::Hold()
{
    const auto now = platform::MonotonicNow();
    if (!AreHeld())
        m_heldSince = now;
    m_timer.StartOnce(std::clamp<std::chrono::milliseconds>(m_heldSince + kLongestHold - now, 0ms, kRestOfMouse));
}

bool StillRows::TakesPress()
{
    Hold();
    m_pressRefused = m_movedAt && platform::MonotonicNow() - *m_movedAt < kTimeToNotice;
    UpdateMark();
    return !m_pressRefused;
}

void StillRows::OnRowsAddedAtTop(int count)
{
    const int top = m_grid.topRow();
    if (top == 0 && !AreHeld()) {
        m_movedAt = platform::MonotonicNow();
        return;
    }
    const bool areWaiting = AreHeld() && top <= m_waiting;
    if (areWaiting)
        m_waiting = top + count;
    m_grid.setTopRow(top + count);
    if (areWaiting)
        ShowFullPage(count);
}

/// More than a page of waiting rows would be passed over unseen. What does not fit it, of the last `added`, waits on.
void StillRows::ShowFullPage(int added)
{
    const int page = m_grid.visibleRowCount() - 1;
    if (m_waiting < page)
        return;
    m_waiting = m_waiting > page && m_waiting > added ? added : 0;
    ScrollTo(m_waiting);
    m_heldSince = platform::MonotonicNow();
    m_timer.StartOnce(kRestOfMouse);
}

void StillRows::OnReset()
{
    ShowNewest();
    m_movedAt = platform::MonotonicNow();
}

void StillRows::ScrollTo(int row)
{
    if (row == m_grid.topRow())
        return;
    m_grid.setTopRow(row);
    m_movedAt = platform::MonotonicNow();
}

void StillRows::ShowNewest()
{
    if (m_grid.topRow() <= m_waiting)
        ScrollTo(0);
    m_waiting = 0;
    m_pressRefused = false;
    UpdateMark();
}

void StillRows::UpdateMark()
{
    const QHeaderView* header = m_grid.horizontalHeader();
    const int topRow = m_grid.topRow();
    m_mark.setVisible(m_pressRefused || (topRow > 0 && topRow <= m_waiting));
    m_mark.setText(m_pressRefused ? "Строки сдвинулись, щёлкните ещё раз" : QString("Новых сообщений: %1").arg(topRow));
    m_mark.resize(m_mark.sizeHint().width(), header->height());
    m_mark.move(header->geometry().right() + 1 - m_mark.width(), header->y());
}
