#pragma once

#include "station/core/records/lamp_layout.h"
#include "station/widgets/form_dialog.h"

/// Adjusts the sizes of the lamp panel, which shows every step at once. After a cancel the caller puts its layout back.
class CAdjustLampDialog : public FormDialog {
public:
    using Preview = std::function<void(const s_LampLayout&)>;

    CAdjustLampDialog(QWidget* panel, const s_LampLayout& layout, Preview preview);

private:
    void Show(const s_LampLayout& layout);
    void ShowValues();

    s_LampLayout m_layout;
    Preview m_preview;
    std::vector<QLabel*> m_values;
};
