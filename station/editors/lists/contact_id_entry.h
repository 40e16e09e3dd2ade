#pragma once

#include "station/core/records/event_code_dict.h"
#include "station/editors/lists/entry_dialog.h"
#include "station/objects/reference/device_types.h"

/// Empty for an unknown action.
QString ContactIdActionText(int action);

/// One Contact ID signal of a device type. The code and the qualifier of an existing signal cannot be changed.
class CEnterItemDlg_POINTID_ALT : public EntryDialog {
    Q_OBJECT

public:
    enum class Mode { New, Edit };

    CEnterItemDlg_POINTID_ALT(QWidget* parent, const ReferenceData& data, const s_DeviceTypeItem& device, s_CidCode key,
                              Mode mode);

    /// As entered, after OK.
    const s_EventCodeEntry& Signal() const { return m_signal; }

private:
    bool Apply() override;
    s_CidCode TypedKey() const;

    const ReferenceData& m_data;
    const quint16 m_deviceType;
    const Mode m_mode;
    s_EventCodeEntry m_signal;
    NumberField* m_code;
    QCheckBox* m_restoral;
    QComboBox* m_color;
    QLineEdit* m_text;
    QComboBox* m_action;
    QCheckBox* m_acknowledge;
    QCheckBox* m_siren;
};

/// The one property of a user's Contact ID type that can be switched. Changes the record only on OK.
class CEditPointID_DEVPROP_Dialog : public FormDialog {
    Q_OBJECT

public:
    CEditPointID_DEVPROP_Dialog(QWidget* parent, s_DeviceTypeItem& device);

private:
    bool Apply() override;

    s_DeviceTypeItem& m_device;
    QCheckBox* m_decrement;
};
