#pragma once

#include "station/widgets/grids/item_view.h"

#include <optional>
#include <span>

/// A table of messages with the newest at the top, which can be narrowed to one object.
/// Its rows live elsewhere and change before the model hears of it, so it keeps the count that its view knows.
class NewestFirstModel : public QtLikeQAbstractItemModel {
public:
    struct ColumnInfo {
        int width;
        const char* caption;
        const char* sample = ""; ///< A text as wide as the column's usual ones.
    };

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_rowCount; }
    int columnCount(const QModelIndex& parent = {}) const override;
    void setupColumns() override;
    /// Fits the columns to their captions and to the texts that rows usually have. For a grid with no stored layout.
    void FitColumns();

protected:
    NewestFirstModel(std::span<const ColumnInfo> columns, int rowCount, QObject* parent);

    /// A view that is scrolled, or in which the mouse is at work, stays on the rows it shows.
    void AddRowsAtTop(int count);
    /// Adds or removes rows at the bottom.
    void SetRowCount(int count);
    void ResetRows(int count);
    void RepaintRows();
    /// After the reset: shows the top of each object that is filtered by, and the old place afterwards.
    void FollowObjectFilter(bool on);

private:
    std::span<const ColumnInfo> m_columns;
    int m_rowCount;
    int m_topRowBeforeReset = 0;
    std::optional<int> m_topRowWithoutFilter;
};
