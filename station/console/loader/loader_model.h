#pragma once

#include "station/console/journal/newest_first_model.h"
#include "station/console/loader/loader_lines.h"

#include <functional>

/// The Loader's table.
class CLoaderGridModel : public NewestFirstModel {
public:
    enum Cell { kTime = 0, kObject = 1, kMessage = 3, kFirstLevel = 6 };
    using DoubleClick = std::function<void(const QModelIndex&)>;

    CLoaderGridModel(CLoaderGridArray& lines, DoubleClick onDoubleClick);

    QVariant data(const QModelIndex& index, int role) const override;
    void itemActivated(const QModelIndex& index, ActivationReason reason) override;
    const LoaderLine* itemAtRow(const QModelIndex& index) const { return m_lines.ItemAtRow(index.row()); }

    /// Tells the view of the lines that have been added since the last call.
    void ShowNewLines();
    void SetFilter(const LoaderFilter& filter);

private:
    CLoaderGridArray& m_lines;
    DoubleClick m_onDoubleClick;
};
