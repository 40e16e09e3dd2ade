#include "station/widgets/grids/grid_edit.h"

#include "station/core/text/text_helpers.h"
#include "station/widgets/look.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QMouseEvent>
#include <QScrollBar>

#include <algorithm>
#include <map>

namespace {

constexpr QColor kBackground(253, 255, 253);
constexpr int kEditorFontPixels = 15;
constexpr int kEditorRowHeight = 20;
constexpr int kWidestHint = 1100;
constexpr int kRowsInHint = 12;

struct Cell {
    QString text;
    ColorValue textColor = RgbValue(0, 0, 0);
    ColorValue background = RgbValue(254, 255, 254);
};

} // namespace

/// Only rows that were written to take memory.
class CGridEditVyx::Cells : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_rowCount; }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_captions.size(); }

    QVariant data(const QModelIndex& index, int role) const override
    {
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

private:
    std::map<int, std::vector<Cell>> m_rows;
    int m_rowCount = 0;
    QStringList m_captions;
};

CGridEditVyx::CGridEditVyx(QWidget* parent) : GridBase(parent), m_cells(new Cells(this))
{
    setModel(m_cells);
    setBackgroundColor(kBackground);
}

bool CGridEditVyx::Init(int rows, const std::vector<GridColumn>& columns)
{
    if (!IsEmpty() || rows < 1 || rows > kMaxRows || columns.empty() || columns.size() > kMaxColumns)
        return false;
    QStringList captions;
    for (const auto& column : columns)
        captions << column.caption;
    m_cells->Reshape(rows, captions);
    for (int column = 0; column < captions.size(); ++column)
        setColumnWidth(column, std::max(kMinColumnWidth, columns[size_t(column)].width));
    updateGeometries();
    updateGeometry();
    return true;
}

void CGridEditVyx::ResetRows(int rows)
{
    m_cells->Reshape(std::clamp(rows, 0, kMaxRows), m_cells->Captions());
    updateGeometries();
}

int CGridEditVyx::GetRowCount() const
{
    return m_cells->rowCount();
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

void CGridEditVyx::SetCurRow(int row)
{
    m_current.setY(std::clamp(row, 0, kMaxRows - 1));
    viewport()->update();
}

void CGridEditVyx::ShowRow(int row)
{
    SetCurRow(row);
    const int wholeRows = std::max(1, visibleRowCount() - 1);
    setTopRow(std::clamp(topRow(), GetCurRow() - wholeRows + 1, GetCurRow()));
}

QRect CGridEditVyx::GetCellRect(int row, int column) const
{
    return cellScreenRect(m_cells->index(row, column));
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

void CGridEditVyx::CornerMouseEvent(Corner corner, const QMouseEvent& event)
{
    if (corner == Corner::Top && event.type() == QEvent::MouseButtonRelease && event.button() == Qt::LeftButton)
        setTopRow(0);
}

bool CGridEditVyx::MakeCurrentAt(const QPoint& point)
{
    const QModelIndex cell = indexAt(point);
    if (!cell.isValid())
        return false;
    m_current = {cell.column(), cell.row()};
    viewport()->update();
    return true;
}

void CGridEditVyx::mousePressEvent(QMouseEvent* event)
{
    if (!MakeCurrentAt(event->pos()))
        return;
    if (event->buttons() == Qt::LeftButton)
        emit Notified(GridEvent::LeftPress);
    else if (event->buttons() == Qt::RightButton)
        emit Notified(GridEvent::RightPress);
    emit Notified(GridEvent::CellPressed);
}

void CGridEditVyx::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && MakeCurrentAt(event->pos()))
        emit Notified(GridEvent::LeftDoubleClick);
}

void CGridEditVyx::wheelEvent(QWheelEvent* event)
{
    const int turn = event->angleDelta().y();
    const bool scrolls = m_wheelScrolls && turn != 0 && !event->modifiers() && !event->buttons();
    if (scrolls)
        setTopRow(topRow() + (turn < 0 ? 1 : -1));
    event->setAccepted(scrolls);
}

void CGridEditVyx::keyPressEvent(QKeyEvent* event)
{
    emit Notified(GridEvent::KeyPressed, event->key());
    // Enter is the grid's own key and must not press the dialog's default button.
    event->setAccepted(event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter);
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
