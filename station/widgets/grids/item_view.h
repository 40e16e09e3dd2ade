#pragma once

#include "station/widgets/grids/grid_base.h"
#include "station/widgets/grids/still_rows.h"

#include <QAbstractTableModel>
#include <QMap>
#include <QPointer>

class QtLikeQAbstractItemView;

/// Why a model's `itemActivated` is called.
enum class ActivationReason {
    LeftDoubleClick = 1, ///< the index may be invalid
    RightDoubleClick,    ///< the index may be invalid
    LeftPress,           ///< the index may be invalid
    BottomCorner,
    TopCorner, ///< the view is back at its first row
    RightPress,
    MiddlePress, ///< the index may be invalid
    BothButtons,
    CurrentChanged,
};

/// A table that is asked only for its visible rows: a text for Qt::DisplayRole and, optionally, a QColor for
/// Qt::BackgroundRole and Qt::ForegroundRole. An insertion costs the view a pass over all rows, so announce batches.
class QtLikeQAbstractItemModel : public QAbstractTableModel {
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    /// Called once by `setModel`; declares widths and captions through `view()`.
    virtual void setupColumns() = 0;
    virtual void itemActivated(const QModelIndex& index, ActivationReason reason);

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    QtLikeQAbstractItemView* view() const { return m_view; }

private:
    friend class QtLikeQAbstractItemView;

    QtLikeQAbstractItemView* m_view = nullptr;
    QMap<int, QString> m_captions;
};

/// The grid of the journal, the Loader and the other large tables.
class QtLikeQAbstractItemView : public GridBase {
    Q_OBJECT

public:
    explicit QtLikeQAbstractItemView(QWidget* parent = nullptr);

    /// Takes a QtLikeQAbstractItemModel; one without a parent becomes the view's own.
    void setModel(QAbstractItemModel* model) override;

    void setHeaderCaption(int column, const QString& caption);
    QString headerCaption(int column) const;

    /// Moves the frame and tells the model. A cell outside the table leaves no current cell.
    void setCurrentCell(int row, int column);
    void setCurrentRow(int row);

    /// From now on `follower` has this view's column widths and scrolls sideways with it.
    void linkView(QtLikeQAbstractItemView* follower);
    void copyColumnWidthsFrom(const QtLikeQAbstractItemView& source);

    /// For a model whose rows move by themselves.
    StillRows& Stillness() { return m_stillness; }

protected:
    QModelIndex FramedCell() const override { return currentIndex(); }
    void CornerMouseEvent(Corner corner, const QMouseEvent& event) override;

    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void MakeCurrent(const QModelIndex& index);
    void StepCurrent(int rows, int columns);
    void Activate(const QModelIndex& index, ActivationReason reason);
    void LeadFollower();

    QPointer<QtLikeQAbstractItemModel> m_model;
    QPointer<QtLikeQAbstractItemView> m_follower;
    StillRows m_stillness{*this};
};
