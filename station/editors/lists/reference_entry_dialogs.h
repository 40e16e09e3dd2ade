#pragma once

// Entry dialogs of the settings pages. Each changes its record only on OK, and the number only of a new record.

#include "station/editors/lists/entry_dialog.h"
#include "station/objects/reference/reference_items.h"

/// A row of BRELOK11_14_DATA.
struct KeyFob {
    quint16 BREL_ID = 0;
    QString USER_NAME = {};
};

class CEnter_BRELOK11_14_DATADialog : public EntryDialog {
    Q_OBJECT

public:
    CEnter_BRELOK11_14_DATADialog(QWidget* parent, KeyFob& record, bool isNew);

private:
    bool Apply() override;

    KeyFob& m_record;
    NumberField* m_id;
    QLineEdit* m_user;
};

/// A rapid-response team. A new one cannot take the number of a team in `data`.
class CEnter_GBR_Dialog : public EntryDialog {
    Q_OBJECT

public:
    CEnter_GBR_Dialog(QWidget* parent, const ReferenceData& data, s_GbrItem& record, bool isNew);

private:
    bool Apply() override;

    const ReferenceData& m_data;
    s_GbrItem& m_record;
    const bool m_isNew;
    NumberField* m_number;
    QLineEdit* m_name;
    QLineEdit* m_address;
};
