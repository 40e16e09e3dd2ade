#include "station/console/journal/newest_first_model.h"

#include <QHeaderView>

namespace {

constexpr int kCellPadding = 12;

} // namespace

NewestFirstModel::NewestFirstModel(std::span<const ColumnInfo> columns, int rowCount, QObject* parent)
    : QtLikeQAbstractItemModel(parent), m_columns(columns), m_rowCount(rowCount)
{
}

int NewestFirstModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : static_cast<int>(m_columns.size());
}

void NewestFirstModel::setupColumns()
{
    for (int column = 0; column < columnCount(); ++column) {
        view()->setColumnWidth(column, m_columns[column].width);
        view()->setHeaderCaption(column, m_columns[column].caption);
    }
}

void NewestFirstModel::FitColumns()
{
    const QFontMetrics cells(view()->logFont());
    const QFontMetrics header = view()->horizontalHeader()->fontMetrics();
    for (int column = 0; column < columnCount(); ++column) {
        const ColumnInfo& info = m_columns[column];
        // A long caption must not push the columns after it off the screen: its first word tells the column.
        const QString caption = *info.sample ? QString(info.caption).section(' ', 0, 0) : info.caption;
        const int text = std::max(cells.horizontalAdvance(info.sample), header.horizontalAdvance(caption));
        view()->setColumnWidth(column, text + kCellPadding);
    }
}

void NewestFirstModel::AddRowsAtTop(int count)
{
    if (count == 0)
        return;
    beginInsertRows({}, 0, count - 1);
    m_rowCount += count;
    endInsertRows();
    if (view())
        view()->Stillness().OnRowsAddedAtTop(count);
}

void NewestFirstModel::SetRowCount(int count)
{
    if (count > m_rowCount) {
        beginInsertRows({}, m_rowCount, count - 1);
        m_rowCount = count;
        endInsertRows();
    } else if (count < m_rowCount) {
        beginRemoveRows({}, count, m_rowCount - 1);
        m_rowCount = count;
        endRemoveRows();
    }
}

void NewestFirstModel::ResetRows(int count)
{
    if (view())
        view()->Stillness().OnReset();
    m_topRowBeforeReset = view() ? view()->topRow() : 0;
    beginResetModel();
    m_rowCount = count;
    endResetModel();
}

void NewestFirstModel::RepaintRows()
{
    if (m_rowCount > 0)
        emit dataChanged(index(0, 0), index(m_rowCount - 1, columnCount() - 1));
}

void NewestFirstModel::FollowObjectFilter(bool on)
{
    if (!view())
        return;
    if (on) {
        if (!m_topRowWithoutFilter)
            m_topRowWithoutFilter = m_topRowBeforeReset;
        view()->setTopRow(0);
    } else if (const auto top = std::exchange(m_topRowWithoutFilter, std::nullopt)) {
        view()->setTopRow(*top);
    }
}
