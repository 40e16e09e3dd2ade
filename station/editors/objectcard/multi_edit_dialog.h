#pragma once

#include "station/objects/storage/bulk_edit.h"
#include "station/widgets/form_dialog.h"

class StationState;

/// Applies one change to all objects at once, in the database. The reload then brings it into memory.
class CMultiEditObj_DIALOG : public FormDialog {
    Q_OBJECT

public:
    CMultiEditObj_DIALOG(QWidget* parent, StationState& state);

    /// Whether anything was written.
    bool Changed() const { return m_changed; }

private:
    QLayout* MakeSwitch(const QString& name, BulkProperty property, const QString& offCaption,
                        const QString& onCaption);
    void AssignTechnician();
    void RunBulkEdit(const BulkEdit& edit);
    void MarkContactId();
    /// `code` tells the refusals of the two kinds of command apart.
    bool MayEdit(const QString& code);
    void Write(const std::function<void(Database&)>& change, const QString& failureCode);

    StationState& m_state;
    NumberField* m_technician;
    bool m_changed = false;
};
