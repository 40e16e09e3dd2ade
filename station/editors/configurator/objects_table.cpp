#include "station/editors/configurator/objects_table.h"

#include "station/widgets/grids/grid_edit.h"
#include "station/widgets/look.h"

#include <QKeyEvent>

namespace {

constexpr int kFontPixels = 15;
constexpr int kRowHeight = 20;
constexpr int kRowsPerNotch = 4;
constexpr int kKeyColumns = 2;

const std::vector<GridColumn>& Columns()
{
    static const std::vector<GridColumn> columns = {
        {"Номер", 70}, {"Раздел", 70}, {"Краткое наименование", 220}, {"Адрес", 250}, {"Группа.", 70},
    };
    return columns;
}

} // namespace

class ObjectsTable::Model : public QtLikeQAbstractItemModel {
public:
    Model(ObjectsTable& table, bool tintedKeys) : m_table(table), m_tintedKeys(tintedKeys) {}

    void SetRows(std::vector<ObjectTableRow> rows)
    {
        beginResetModel();
        m_rows = std::move(rows);
        endResetModel();
    }

    const ObjectTableRow& RowAt(const QModelIndex& index) const { return m_rows.at(size_t(index.row())); }

    int rowCount(const QModelIndex& = {}) const override { return int(m_rows.size()); }
    int columnCount(const QModelIndex& = {}) const override { return int(Columns().size()); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        if (role == Qt::DisplayRole)
            return RowAt(index).cells.at(index.column());
        if (role == Qt::BackgroundRole && m_tintedKeys && index.column() < kKeyColumns)
            return QColor(kObjectTableKeyBackground);
        return {};
    }

    void setupColumns() override
    {
        for (int column = 0; const auto& [caption, width] : Columns()) {
            view()->setHeaderCaption(column, caption);
            view()->setColumnWidth(column++, width);
        }
    }

    void itemActivated(const QModelIndex& index, ActivationReason reason) override
    {
        if (reason == ActivationReason::CurrentChanged)
            emit m_table.CurrentObjectChanged();
        else if (reason == ActivationReason::LeftPress || reason == ActivationReason::RightPress)
            emit m_table.Chosen();
        else if (reason == ActivationReason::LeftDoubleClick && index.isValid())
            emit m_table.Opened();
        else if (reason == ActivationReason::RightDoubleClick || reason == ActivationReason::MiddlePress)
            emit m_table.PointedAt();
    }

private:
    ObjectsTable& m_table;
    const bool m_tintedKeys;
    std::vector<ObjectTableRow> m_rows;
};

ObjectsTable::ObjectsTable(bool tintedKeys) : m_objects(new Model(*this, tintedKeys))
{
    setObjectName("objects");
    setLogFont(SerifFont(kFontPixels));
    setRowHeight(kRowHeight);
    setModel(m_objects);
}

void ObjectsTable::SetRows(ObjectTableData table)
{
    const int top = topRow();
    m_objects->SetRows(std::move(table.rows));
    // The last rows of a list that has shrunk must not hide the first ones above the window.
    setTopRow(std::clamp(top, 0, std::max(0, m_objects->rowCount() - visibleRowCount() + 1)));
    GoToRow(table.selectedRow);
}

s_ObjAddr ObjectsTable::CurrentObject() const
{
    return currentIndex().isValid() ? m_objects->RowAt(currentIndex()).address : s_ObjAddr{};
}

void ObjectsTable::GoToRow(int row)
{
    if (row < 0 || row >= m_objects->rowCount())
        return;
    const int wholeRows = std::max(1, visibleRowCount() - 1);
    setTopRow(std::clamp(topRow(), row - wholeRows + 1, row));
    setCurrentRow(row);
}

void ObjectsTable::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        emit Opened();
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
        GoToRow(currentIndex().row() + (event->key() == Qt::Key_Up ? -1 : 1));
        emit Chosen();
        break;
    default:
        QtLikeQAbstractItemView::keyPressEvent(event);
    }
}

void ObjectsTable::wheelEvent(QWheelEvent* event)
{
    if (!event->modifiers())
        setTopRow(topRow() + TakeNotches(*event) * kRowsPerNotch);
    event->accept();
}
