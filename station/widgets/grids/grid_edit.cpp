#include "station/widgets/grids/grid_edit.h"

#include "station/core/text/text_helpers.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <map>

namespace {

constexpr QColor kBackground(253, 255, 253);
constexpr QColor kHoverColor(0, 200, 0);
constexpr int kEditorFontPixels = 15;
constexpr int kEditorRowHeight = 20;
constexpr int kWidestHint = 1100;
constexpr int kRowsInHint = 12;

struct Cell {
    QString text;
    ColorValue textColor = RgbValue(0, 0, 0);
    ColorValue background = RgbValue(254, 255, 254);
};

const std::map<int, GridEvent> kScrollEvents = {
    {QScrollBar::SliderMove, GridEvent::ThumbDragged},      {QScrollBar::SliderSingleStepSub, GridEvent::LineUp},
    {QScrollBar::SliderSingleStepAdd, GridEvent::LineDown}, {QScrollBar::SliderPageStepSub, GridEvent::PageUp},
    {QScrollBar::SliderPageStepAdd, GridEvent::PageDown},
};

GridEvent PressEvent(const QMouseEvent& event)
{
    if (event.buttons().testFlag(Qt::LeftButton) && event.buttons().testFlag(Qt::RightButton))
        return GridEvent::BothButtons;
    if (event.button() == Qt::MiddleButton)
        return GridEvent::MiddlePress;
    return event.button() == Qt::RightButton ? GridEvent::RightPress : GridEvent::LeftPress;
}

} // namespace

/// Only rows that were written to take memory.
class CGridEditVyx::Cells : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_rowCount; }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_captions.size(); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        if (m_hidden)
            return {};
        const Cell& cell = At(index.row(), index.column());
        switch (role) {
        case Qt::DisplayRole:
            return cell.text;
        case Qt::ForegroundRole:
            return ColorFromValue(cell.textColor);
        case Qt::BackgroundRole:
            return ColorFromValue(cell.background);
        default:
            return {};
        }
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        const bool wanted = orientation == Qt::Horizontal && (role == Qt::DisplayRole || role == Qt::ToolTipRole);
        return wanted ? m_captions.value(section) : QVariant();
    }

    void Reshape(int rows, const QStringList& captions)
    {
        beginResetModel();
        m_rows.clear();
        m_rowCount = rows;
        m_captions = captions;
        endResetModel();
    }

    const QStringList& Captions() const { return m_captions; }
    void SetHidden(bool hidden) { m_hidden = hidden; }

    const Cell& At(int row, int column) const
    {
        static const Cell blank;
        const auto found = m_rows.find(row);
        return found != m_rows.end() && hasIndex(row, column) ? found->second[size_t(column)] : blank;
    }

    template <class Value>
    void Set(int row, int column, Value Cell::*field, const Value& value)
    {
        if (!hasIndex(row, column))
            return;
        m_rows.try_emplace(row, size_t(columnCount())).first->second[size_t(column)].*field = value;
        emit dataChanged(index(row, column), index(row, column));
    }

    void ClearTexts(int first, int last)
    {
        for (auto row = m_rows.lower_bound(first); row != m_rows.end() && row->first <= last; ++row) {
            for (Cell& cell : row->second)
                cell.text.clear();
        }
    }

private:
    std::map<int, std::vector<Cell>> m_rows;
    int m_rowCount = 0;
    QStringList m_captions;
    bool m_hidden = false;
};

CGridEditVyx::CGridEditVyx(QWidget* parent) : GridBase(parent), m_cells(new Cells(this))
{
    setModel(m_cells);
    setBackgroundColor(kBackground);
    setMouseTracking(true);
    const auto report = [this](GridEvent event) { return [this, event] { emit Notified(event); }; };
    connect(verticalScrollBar(), &QScrollBar::actionTriggered, this, [this](int action) {
        if (const auto event = kScrollEvents.find(action); event != kScrollEvents.end())
            emit Notified(event->second);
    });
    connect(horizontalScrollBar(), &QScrollBar::actionTriggered, this, report(GridEvent::ScrolledSideways));
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, report(GridEvent::ColumnResized));
}

bool CGridEditVyx::Init(int rows, const std::vector<GridColumn>& columns, std::optional<int> longestCaption)
{
    if (!IsEmpty() || rows < 1 || rows > kMaxRows || columns.empty() || columns.size() > kMaxColumns)
        return false;
    QStringList captions;
    for (const auto& column : columns) {
        if (longestCaption && column.caption.size() > *longestCaption)
            return false;
        captions << column.caption;
    }
    m_cells->Reshape(rows, captions);
    for (int column = 0; column < captions.size(); ++column)
        setColumnWidth(column, std::max(kMinColumnWidth, columns[size_t(column)].width));
    updateGeometries();
    updateGeometry();
    return true;
}

void CGridEditVyx::Clear(bool keepHeader)
{
    m_cells->Reshape(0, keepHeader ? m_cells->Captions() : QStringList());
}

void CGridEditVyx::ResetRows(int rows)
{
    m_cells->Reshape(std::clamp(rows, 0, kMaxRows), m_cells->Captions());
    updateGeometries();
}

void CGridEditVyx::ClearRows(int first, int last)
{
    m_cells->ClearTexts(first, last);
    viewport()->update();
}

int CGridEditVyx::GetRowCount() const
{
    return m_cells->rowCount();
}

int CGridEditVyx::GetColumnCount() const
{
    return m_cells->columnCount();
}

bool CGridEditVyx::IsCellValid(int row, int column) const
{
    return m_cells->hasIndex(row, column);
}

void CGridEditVyx::SetCellText(int row, int column, const QString& text)
{
    m_cells->Set(row, column, &Cell::text, text);
}

void CGridEditVyx::SetCellInt(int row, int column, qint64 value)
{
    SetCellText(row, column, QString::number(value));
}

void CGridEditVyx::SetRowTexts(int row, const QStringList& texts)
{
    for (int column = 0; column < texts.size(); ++column)
        SetCellText(row, column, texts[column]);
}

QString CGridEditVyx::GetCellText(int row, int column) const
{
    return m_cells->At(row, column).text;
}

qint64 CGridEditVyx::GetCellInt(int row, int column) const
{
    return TextToInt64(GetCellText(row, column));
}

void CGridEditVyx::SetCellTextColor(int row, int column, ColorValue color)
{
    m_cells->Set(row, column, &Cell::textColor, color);
}

void CGridEditVyx::SetCellBkColor(int row, int column, ColorValue color)
{
    m_cells->Set(row, column, &Cell::background, color);
}

ColorValue CGridEditVyx::GetCellTextColor(int row, int column) const
{
    return m_cells->At(row, column).textColor;
}

void CGridEditVyx::SetCellsHidden(bool hidden)
{
    m_cells->SetHidden(hidden);
    viewport()->update();
}

void CGridEditVyx::SetCurRow(int row)
{
    m_current.setY(std::clamp(row, 0, kMaxRows - 1));
    viewport()->update();
}

void CGridEditVyx::SetCurColumn(int column)
{
    m_current.setX(std::clamp(column, 0, kMaxColumns - 1));
    viewport()->update();
}

void CGridEditVyx::ShowRow(int row)
{
    SetCurRow(row);
    const int wholeRows = std::max(1, visibleRowCount() - 1);
    setTopRow(std::clamp(topRow(), GetCurRow() - wholeRows + 1, GetCurRow()));
}

void CGridEditVyx::SetMarkCell(int row, int column)
{
    m_mark = {std::clamp(column, 0, kMaxColumns - 1), std::clamp(row, 0, kMaxRows - 1)};
    viewport()->update();
}

void CGridEditVyx::SetHoverFrame(bool shown)
{
    m_hoverFrame = shown;
    viewport()->update();
}

QRect CGridEditVyx::GetCellRect(int row, int column) const
{
    return cellScreenRect(m_cells->index(row, column));
}

void CGridEditVyx::SetScrollableRows(int rows)
{
    m_scrollableRows = rows;
    updateGeometries();
}

bool CGridEditVyx::ScrollRows(int delta)
{
    const int before = topRow();
    setTopRow(before + delta);
    return topRow() != before;
}

void CGridEditVyx::On(GridEvent event, std::function<void()> handler)
{
    connect(this, &CGridEditVyx::Notified, this, [event, handler = std::move(handler)](GridEvent happened) {
        if (happened == event)
            handler();
    });
}

QSize CGridEditVyx::sizeHint() const
{
    const int bar = verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    return {std::min(horizontalHeader()->length() + bar, kWidestHint),
            horizontalHeader()->sizeHint().height() + kRowsInHint * rowHeight() + bar};
}

QModelIndex CGridEditVyx::FramedCell() const
{
    return m_cells->index(GetCurRow(), GetCurColumn());
}

int CGridEditVyx::ScrollableRows() const
{
    return std::min(GetRowCount(), m_scrollableRows.value_or(kMaxRows));
}

void CGridEditVyx::CornerMouseEvent(Corner corner, const QMouseEvent& event)
{
    if (event.type() != QEvent::MouseButtonRelease)
        return;
    if (corner == Corner::Top && event.button() == Qt::LeftButton) {
        setTopRow(0);
        emit Notified(GridEvent::CornerClick);
    } else if (corner == Corner::Bottom && event.button() == Qt::RightButton && m_settingsMenu) {
        ChooseFromPopup(this, {{"Настройки"}});
    }
}

void CGridEditVyx::paintEvent(QPaintEvent* event)
{
    GridBase::paintEvent(event);
    if (!m_hoverFrame || m_lastHitFailed)
        return;
    QPainter painter(viewport());
    painter.setPen(kHoverColor);
    painter.drawRect(visualRect(m_cells->index(GetMarkRow(), GetMarkColumn())).adjusted(0, 0, -2, -2));
}

bool CGridEditVyx::MarkCellAt(const QPoint& point)
{
    const QModelIndex cell = indexAt(point);
    m_lastHitFailed = !cell.isValid();
    if (cell.isValid())
        m_mark = {cell.column(), cell.row()};
    return cell.isValid();
}

void CGridEditVyx::mousePressEvent(QMouseEvent* event)
{
    if (!MarkCellAt(event->pos()))
        return;
    m_current = m_mark;
    viewport()->update();
    emit Notified(PressEvent(*event));
    emit Notified(GridEvent::CellPressed);
}

void CGridEditVyx::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::RightButton) {
        emit Notified(GridEvent::RightDoubleClick);
    } else if (event->button() == Qt::LeftButton && MarkCellAt(event->pos())) {
        m_current = m_mark;
        emit Notified(GridEvent::LeftDoubleClick);
    }
}

void CGridEditVyx::mouseMoveEvent(QMouseEvent* event)
{
    MarkCellAt(event->pos());
    if (m_hoverFrame)
        viewport()->update();
}

void CGridEditVyx::wheelEvent(QWheelEvent* event)
{
    const bool scrolls = m_wheelScrolls && event->angleDelta().y() != 0 && !event->modifiers() && !event->buttons();
    if (scrolls)
        ScrollRows(TakeNotches(*event));
    event->setAccepted(scrolls);
}

void CGridEditVyx::keyPressEvent(QKeyEvent* event)
{
    emit Notified(GridEvent::KeyPressed, event->key());
    // Enter is the grid's own key and must not press the dialog's default button.
    event->setAccepted(event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter);
}

void CGridEditVyx::keyReleaseEvent(QKeyEvent* event)
{
    emit Notified(GridEvent::KeyReleased, event->key());
    event->ignore();
}

CGridEditVyx* MakeGrid(const QString& name, const std::vector<GridColumn>& columns)
{
    auto* grid = new CGridEditVyx;
    grid->setObjectName(name);
    grid->setLogFont(SerifFont(kEditorFontPixels));
    grid->setRowHeight(kEditorRowHeight);
    grid->SetWheelScrolls(true);
    grid->Init(1, columns);
    grid->ResetRows(0);
    return grid;
}
