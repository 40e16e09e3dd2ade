#pragma once

#include <QAbstractTableModel>

class QTableView;
class ReceiverEngine;

/// The received messages, newest first. It keeps none of them itself, and sets up and serves the view that owns it.
class CLoaderDlgMessModel : public QAbstractTableModel {
public:
    CLoaderDlgMessModel(QTableView& view, const ReceiverEngine& engine);

    /// An empty table keeps one empty row.
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

    /// Makes the view read everything again.
    void ResetModel();
    void ToggleExtraColumns();
    bool IsTopRowVisible() const;
    void ScrollToTop();

private:
    void ApplyExtraColumns();
    void OfferToCopy(const QPoint& position);

    QTableView& m_view;
    const ReceiverEngine& m_engine;
    bool m_showExtraColumns = false;
};
