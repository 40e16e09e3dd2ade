#pragma once

#include "station/objects/exchange/object_search.h"
#include "station/widgets/grids/item_view.h"

/// The objects that pass the configurator's filters, a row for each.
class ObjectsTable : public QtLikeQAbstractItemView {
    Q_OBJECT

public:
    /// With `tintedKeys` the number and the partition stand on light red: this table changes objects.
    explicit ObjectsTable(bool tintedKeys);

    /// Keeps the scroll position as long as the selected row is in sight.
    void SetRows(ObjectTableData table);
    /// The null address in an empty table.
    s_ObjAddr CurrentObject() const;

signals:
    void CurrentObjectChanged();
    /// A click or an arrow key: the operator put the cursor where it is, not a refill.
    void Chosen();
    /// A double click or Enter.
    void Opened();
    /// The middle button or a right double click.
    void PointedAt();

private:
    class Model;

    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    void GoToRow(int row);

    Model* m_objects;
};
