#include "station/widgets/grids/item_view.h"

#include <QHeaderView>
#include <QMouseEvent>
#include <QScrollBar>

#include <algorithm>

void QtLikeQAbstractItemModel::itemActivated(const QModelIndex&, ActivationReason) {}

QVariant QtLikeQAbstractItemModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return m_captions.value(section);
    return {};
}

QtLikeQAbstractItemView::QtLikeQAbstractItemView(QWidget* parent) : GridBase(parent)
{
    viewport()->setMouseTracking(true);
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, &QtLikeQAbstractItemView::LeadFollower);
}

void QtLikeQAbstractItemView::setModel(QAbstractItemModel* model)
{
    m_model = qobject_cast<QtLikeQAbstractItemModel*>(model);
    GridBase::setModel(model);
    if (!m_model)
        return;
    if (!m_model->parent())
        m_model->setParent(this);
    m_model->m_view = this;
    m_model->setupColumns();
}

void QtLikeQAbstractItemView::setHeaderCaption(int column, const QString& caption)
{
    if (!m_model)
        return;
    m_model->m_captions[column] = caption;
    emit m_model->headerDataChanged(Qt::Horizontal, column, column);
}

QString QtLikeQAbstractItemView::headerCaption(int column) const
{
    return m_model ? m_model->headerData(column, Qt::Horizontal, Qt::DisplayRole).toString() : QString();
}

void QtLikeQAbstractItemView::setCurrentCell(int row, int column)
{
    if (m_model)
        MakeCurrent(m_model->index(row, column));
}

void QtLikeQAbstractItemView::setCurrentRow(int row)
{
    setCurrentCell(row, std::max(0, currentIndex().column()));
}

void QtLikeQAbstractItemView::MakeCurrent(const QModelIndex& index)
{
    if (!m_model || index == currentIndex())
        return;
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    Activate(index, ActivationReason::CurrentChanged);
}

void QtLikeQAbstractItemView::Activate(const QModelIndex& index, ActivationReason reason)
{
    viewport()->update();
    if (m_model)
        m_model->itemActivated(index, reason);
}

void QtLikeQAbstractItemView::linkView(QtLikeQAbstractItemView* follower)
{
    m_follower = follower;
    if (!follower)
        return;
    follower->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    follower->setCornerWidget(nullptr);
    follower->horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    follower->horizontalHeader()->setAttribute(Qt::WA_TransparentForMouseEvents);
    LeadFollower();
}

void QtLikeQAbstractItemView::copyColumnWidthsFrom(const QtLikeQAbstractItemView& source)
{
    const int columns = std::min(horizontalHeader()->count(), source.horizontalHeader()->count());
    for (int column = 0; column < columns; ++column)
        setColumnWidth(column, source.columnWidth(column));
}

void QtLikeQAbstractItemView::LeadFollower()
{
    if (!m_follower)
        return;
    m_follower->copyColumnWidthsFrom(*this);
    m_follower->horizontalScrollBar()->setMaximum(horizontalScrollBar()->maximum());
    m_follower->horizontalScrollBar()->setValue(horizontalScrollBar()->value());
}

void QtLikeQAbstractItemView::updateGeometries()
{
    GridBase::updateGeometries();
    LeadFollower();
}

void QtLikeQAbstractItemView::scrollContentsBy(int dx, int dy)
{
    GridBase::scrollContentsBy(dx, dy);
    if (dx != 0)
        LeadFollower();
}

void QtLikeQAbstractItemView::CornerMouseEvent(Corner corner, const QMouseEvent& event)
{
    if (corner == Corner::Top)
        setTopRow(0);
    if (event.type() == QEvent::MouseButtonPress && event.button() == Qt::LeftButton)
        Activate({}, corner == Corner::Top ? ActivationReason::TopCorner : ActivationReason::BottomCorner);
}

void QtLikeQAbstractItemView::mouseMoveEvent(QMouseEvent*)
{
    m_stillness.Hold();
}

void QtLikeQAbstractItemView::mousePressEvent(QMouseEvent* event)
{
    if (!m_stillness.TakesPress())
        return;
    // Rows may arrive while the model handles the new current cell; the press still belongs to the row pressed.
    const QPersistentModelIndex pressed = indexAt(event->pos());
    MakeCurrent(pressed);
    if (event->button() == Qt::MiddleButton) {
        Activate(pressed, ActivationReason::MiddlePress);
        return;
    }
    if (!pressed.isValid() && event->buttons() != Qt::LeftButton)
        return;
    if (event->buttons() == Qt::LeftButton)
        Activate(pressed, ActivationReason::LeftPress);
    else if (event->buttons() == Qt::RightButton)
        Activate(pressed, ActivationReason::RightPress);
    else if (event->buttons() == (Qt::LeftButton | Qt::RightButton))
        Activate(pressed, ActivationReason::BothButtons);
}

void QtLikeQAbstractItemView::mouseDoubleClickEvent(QMouseEvent* event)
{
    // After a press that was not taken, this is the operator's first.
    if (m_stillness.HaveRefusedPress())
        return mousePressEvent(event);
    if (!m_stillness.TakesPress())
        return;
    if (event->button() == Qt::LeftButton)
        Activate(indexAt(event->pos()), ActivationReason::LeftDoubleClick);
    else if (event->button() == Qt::RightButton)
        Activate(indexAt(event->pos()), ActivationReason::RightDoubleClick);
}

void QtLikeQAbstractItemView::wheelEvent(QWheelEvent* event)
{
    m_stillness.Hold();
    const int step = event->modifiers().testFlag(Qt::ControlModifier) ? visibleRowCount() : 1;
    setTopRow(topRow() + TakeNotches(*event) * step);
    event->accept();
}

void QtLikeQAbstractItemView::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Left:
        return StepCurrent(0, -1);
    case Qt::Key_Right:
        return StepCurrent(0, 1);
    case Qt::Key_Up:
        return StepCurrent(-1, 0);
    case Qt::Key_Down:
        return StepCurrent(1, 0);
    default:
        event->ignore();
    }
}

void QtLikeQAbstractItemView::StepCurrent(int rows, int columns)
{
    if (!m_model)
        return;
    setTopRow(topRow() + rows);
    const QModelIndex from = currentIndex();
    const QModelIndex to =
        from.isValid() ? from.sibling(from.row() + rows, from.column() + columns) : m_model->index(topRow(), 0);
    if (to.isValid())
        MakeCurrent(to);
}
