#pragma once

#include "station/objects/record/feedback_props.h"
#include "station/widgets/form_dialog.h"

class QGridLayout;

/// To whom an object's messages are passed on. A filter that the operator saves is kept at once, everything else only
/// when this dialog is saved.
class CEditListDlg_SMSHTTPSERV : public FormDialog {
    Q_OBJECT

public:
    CEditListDlg_SMSHTTPSERV(QWidget* parent, s_ObjFeedbackProps& props, const s_SendWaysSetts& ways);

private:
    struct RecipientFields {
        QCheckBox* used;
        QLineEdit* address;
        QComboBox* way;
        NumberField* user;
    };

    void AddRecipient(QGridLayout& grid, int index);
    bool Apply() override;

    s_ObjFeedbackProps& m_props;
    const s_SendWaysSetts& m_ways;
    QCheckBox* m_on;
    QCheckBox* m_technician;
    std::array<RecipientFields, kRecipientCount> m_recipients{};
};
