#include "station/widgets/grids/grid_base.h"

#include "station/widgets/look.h"

#include <QAbstractItemDelegate>
#include <QCoreApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>

namespace {

constexpr int kTextInset = 4;
constexpr int kFitMargin = 2;
constexpr int kHaloWidth = 4;
constexpr int kDefaultFontPixels = 19;
constexpr int kDefaultRowHeight = 22;
constexpr int kMinRowHeight = 2;
constexpr int kMaxRowHeight = 100;
constexpr int kMaxMargin = 30;
constexpr int kRowsPerPage = 5;
constexpr int kPixelsPerStep = 2;
constexpr int kPixelsPerPage = 10;
constexpr QColor kLineColor(170, 190, 170);
constexpr QColor kFrameColor(50, 50, 255);

QColor ColorOf(const QVariant& value, const QColor& fallback)
{
    if (value.userType() == QMetaType::QBrush)
        return value.value<QBrush>().color();
    return value.userType() == QMetaType::QColor ? value.value<QColor>() : fallback;
}

/// Two dark colours of like brightness, such as the blue of a level on the red of a waiting alarm.
bool AreHardToTellApart(const QColor& text, const QColor& background)
{
    constexpr int kMidGrey = 128;
    const auto [darker, lighter] = std::minmax({qGray(text.rgb()), qGray(background.rgb())});
    return lighter < kMidGrey && lighter - darker < kMidGrey / 2;
}

/// A white edge round the letters that are about to be drawn in `line`.
void PaintHalo(QPainter& painter, const QRect& line, const QString& text)
{
    const QFontMetrics metrics = painter.fontMetrics();
    QPainterPath letters;
    letters.addText(line.left(), line.top() + (line.height() - metrics.height()) / 2.0 + metrics.ascent(),
                    painter.font(), text);
    painter.save();
    painter.setClipRect(line.adjusted(-kTextInset, 0, 0, 0), Qt::IntersectClip);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(letters, QPen(Qt::white, kHaloWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.restore();
}

/// Qt gives a bar the room of its hint, whatever size it was fixed at.
class SizedScrollBar : public QScrollBar {
public:
    QSize sizeHint() const override
    {
        return QScrollBar::sizeHint().boundedTo(maximumSize()).expandedTo(minimumSize());
    }
};

} // namespace

class GridBase::CellDelegate : public QAbstractItemDelegate {
public:
    explicit CellDelegate(GridBase* grid) : QAbstractItemDelegate(grid), m_grid(grid) {}

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {}; }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect cell = option.rect.adjusted(0, 0, -1, -1);
        const QColor background = ColorOf(index.data(Qt::BackgroundRole), option.palette.color(QPalette::Base));
        const bool enabled = m_grid->isEnabled();
        painter->fillRect(option.rect, kLineColor);
        painter->fillRect(cell, background);
        painter->setFont(m_grid->m_cellFont);
        painter->setPen(enabled ? ColorOf(index.data(Qt::ForegroundRole), Qt::black) : QColor(Qt::gray));
        PaintText(*painter, cell, index.data().toString(), background);
        if (index == m_grid->FramedCell()) {
            painter->setPen(kFrameColor);
            painter->drawRect(cell.adjusted(0, 0, -1, -1));
            painter->drawRect(cell.adjusted(1, 1, -2, -2));
        }
    }

private:
    static void PaintText(QPainter& painter, const QRect& cell, const QString& text, const QColor& background)
    {
        constexpr int kOneLine = int{Qt::TextSingleLine} | Qt::AlignVCenter;
        const QFontMetrics metrics = painter.fontMetrics();
        const QRect line = cell.adjusted(kTextInset, 0, 0, 0);
        if (AreHardToTellApart(painter.pen().color(), background))
            PaintHalo(painter, line, text);
        painter.drawText(line, kOneLine, text);
        if (text.isEmpty() || metrics.horizontalAdvance(text) + kTextInset <= cell.width() + 1)
            return;
        QRect dots = cell;
        dots.setLeft(std::max(cell.left(), cell.right() - metrics.horizontalAdvance("..")));
        painter.fillRect(dots, background);
        painter.drawText(dots, kOneLine | Qt::AlignRight, "..");
    }

    const GridBase* m_grid;
};

GridBase::GridBase(QWidget* parent)
    : QTableView(parent), m_topCorner(new QWidget), m_bottomCorner(new QWidget),
      m_cellFont(SansFont(kDefaultFontPixels))
{
    setHorizontalScrollBar(new SizedScrollBar);
    setVerticalScrollBar(new SizedScrollBar);
    setItemDelegate(new CellDelegate(this));
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setShowGrid(false);
    setAutoScroll(false);
    setTabKeyNavigation(false);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setBackgroundColor(Qt::white);

    m_topCorner->setObjectName("topCorner");
    m_topCorner->setMouseTracking(true);
    m_bottomCorner->setObjectName("bottomCorner");
    m_topCorner->installEventFilter(this);
    m_bottomCorner->installEventFilter(this);
    addScrollBarWidget(m_topCorner, Qt::AlignTop);
    setCornerWidget(m_bottomCorner);
    SetUpHeaders();
}

void GridBase::SetUpHeaders()
{
    QHeaderView* rows = verticalHeader();
    rows->hide();
    rows->setMinimumSectionSize(kMinRowHeight);
    rows->setSectionResizeMode(QHeaderView::Fixed);
    rows->setDefaultSectionSize(kDefaultRowHeight);

    QHeaderView* columns = horizontalHeader();
    columns->setMinimumSectionSize(kMinColumnWidth);
    columns->setMaximumSectionSize(kMaxColumnWidth);
    columns->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    columns->setHighlightSections(false);
    columns->setTextElideMode(Qt::ElideRight);
    // Qt would select the column on a press and measure a thousand rows on a double click.
    disconnect(columns, SIGNAL(sectionPressed(int)), this, nullptr);
    disconnect(columns, SIGNAL(sectionEntered(int)), this, nullptr);
    disconnect(columns, SIGNAL(sectionHandleDoubleClicked(int)), this, nullptr);
    connect(columns, &QHeaderView::sectionHandleDoubleClicked, this, &GridBase::autoFitColumn);
    connect(columns, &QHeaderView::sectionDoubleClicked, this,
            [this](int column) { setColumnWidth(column, kMinColumnWidth); });
    connect(columns, &QHeaderView::sectionClicked, this, [this] { setFocus(); });
}

void GridBase::setBackgroundColor(const QColor& color)
{
    QPalette colors = palette();
    colors.setColor(QPalette::Base, color);
    setPalette(colors);
}

void GridBase::setLogFont(const QFont& font)
{
    m_cellFont = font;
    viewport()->update();
}

void GridBase::setRowHeight(int height)
{
    verticalHeader()->setDefaultSectionSize(std::clamp(height, kMinRowHeight, kMaxRowHeight));
    updateGeometries();
}

int GridBase::rowHeight() const
{
    return verticalHeader()->defaultSectionSize();
}

void GridBase::setTopRow(int row)
{
    // Rows may have arrived since the scroll range was last set.
    m_topRow = row;
    updateGeometries();
}

int GridBase::visibleRowCount() const
{
    const int height = viewport()->height();
    return height > 0 ? height / rowHeight() + 1 : 0;
}

int GridBase::WidestVisibleText(int column) const
{
    const QFontMetrics metrics(m_cellFont);
    const int end = model() ? std::min(model()->rowCount(), m_topRow + visibleRowCount()) : 0;
    int widest = 0;
    for (int row = m_topRow; row < end; ++row)
        widest = std::max(widest, metrics.horizontalAdvance(model()->index(row, column).data().toString()));
    return widest;
}

void GridBase::autoFitColumn(int column)
{
    if (const int widest = WidestVisibleText(column); widest > 0)
        setColumnWidth(column, std::max(kMinColumnWidth, widest + kTextInset) + kFitMargin);
}

QRect GridBase::cellScreenRect(const QModelIndex& index) const
{
    const QRect cell = visualRect(index);
    return cell.isEmpty() ? QRect() : QRect(viewport()->mapToGlobal(cell.topLeft()), cell.size());
}

void GridBase::SetMargins(int headerHeight, int bottomBarHeight, int rightBarWidth)
{
    if (headerHeight >= 0)
        horizontalHeader()->setFixedHeight(std::min(headerHeight, kMaxMargin));
    if (bottomBarHeight >= 0)
        horizontalScrollBar()->setFixedHeight(std::min(bottomBarHeight, kMaxMargin));
    if (rightBarWidth >= 0)
        verticalScrollBar()->setFixedWidth(std::min(rightBarWidth, kMaxMargin));
    updateGeometries();
    QEvent layOutBars(QEvent::LayoutRequest);
    QCoreApplication::sendEvent(this, &layOutBars);
}

void GridBase::SetHeaderFont(const QFont& font)
{
    horizontalHeader()->setFont(font);
    updateGeometries();
}

void GridBase::SetScrolledMark(bool shown)
{
    m_scrolledMark = shown;
    m_topCorner->update();
}

int GridBase::ScrollableRows() const
{
    return model() ? model()->rowCount() : 0;
}

int GridBase::TakeNotches(const QWheelEvent& event)
{
    const int turn = -event.angleDelta().y();
    // A piece that is left over must not swallow the first notch back.
    if (turn * m_wheelTurn < 0)
        m_wheelTurn = 0;
    m_wheelTurn += turn;
    const int notches = m_wheelTurn / QWheelEvent::DefaultDeltasPerStep;
    m_wheelTurn %= QWheelEvent::DefaultDeltasPerStep;
    return notches;
}

void GridBase::updateGeometries()
{
    if (m_layingOut)
        return;
    // Qt stops scrolling once the last row is in sight and would move the bars accordingly; ours go further.
    const QScopedValueRollback layingOut(m_layingOut, true);
    const int left = horizontalScrollBar()->value();
    QTableView::updateGeometries();

    const int lastRow = std::max(0, ScrollableRows() - 1);
    m_topRow = std::clamp(m_topRow, 0, lastRow);
    verticalScrollBar()->setRange(0, lastRow);
    verticalScrollBar()->setPageStep(kRowsPerPage);
    verticalScrollBar()->setValue(m_topRow);

    const QHeaderView* columns = horizontalHeader();
    const int lastColumnLeft = columns->count() > 0 ? columns->sectionPosition(columns->count() - 1) : 0;
    horizontalScrollBar()->setRange(0, std::min(lastColumnLeft, kMaxColumnWidth));
    horizontalScrollBar()->setSingleStep(kPixelsPerStep);
    horizontalScrollBar()->setPageStep(kPixelsPerPage);
    horizontalScrollBar()->setValue(left);

    m_topCorner->setFixedHeight(columns->isHidden() ? 0 : columns->height());
    ApplyScrollPosition();
}

void GridBase::scrollContentsBy(int, int)
{
    if (m_layingOut)
        return;
    m_topRow = verticalScrollBar()->value();
    ApplyScrollPosition();
}

void GridBase::ApplyScrollPosition()
{
    verticalHeader()->setOffset(m_topRow * rowHeight());
    horizontalHeader()->setOffset(horizontalScrollBar()->value());
    viewport()->update();
    m_topCorner->update();
}

void GridBase::paintEvent(QPaintEvent* event)
{
    QTableView::paintEvent(event);
    if (model() && model()->rowCount() > 0)
        return;
    QPainter painter(viewport());
    painter.setPen(kLineColor);
    for (int column = 0; column < horizontalHeader()->count(); ++column) {
        const int right = columnViewportPosition(column) + columnWidth(column) - 1;
        painter.drawLine(right, 0, right, viewport()->height());
    }
}

// The next three keep Qt from moving the current cell by itself.
void GridBase::focusInEvent(QFocusEvent* event)
{
    QAbstractScrollArea::focusInEvent(event); // NOLINT(bugprone-parent-virtual-call)
}

void GridBase::mouseMoveEvent(QMouseEvent*) {}

void GridBase::mouseReleaseEvent(QMouseEvent*) {}

bool GridBase::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != m_topCorner && watched != m_bottomCorner)
        return QTableView::eventFilter(watched, event);
    if (event->type() == QEvent::Paint && watched == m_topCorner) {
        PaintTopCorner();
        return true;
    }
    if (const auto* mouse = dynamic_cast<QMouseEvent*>(event)) {
        CornerMouseEvent(watched == m_topCorner ? Corner::Top : Corner::Bottom, *mouse);
        return true;
    }
    return false;
}

void GridBase::PaintTopCorner()
{
    QPainter painter(m_topCorner);
    const QRect area = m_topCorner->rect();
    painter.fillRect(area, palette().button());
    if (!m_scrolledMark || m_topRow == 0)
        return;
    const QRectF mark = area.adjusted(1, 1, -1, -1);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::red);
    painter.drawPolygon(QPolygonF({mark.bottomLeft(), mark.bottomRight(), {mark.center().x(), mark.top()}}));
}
