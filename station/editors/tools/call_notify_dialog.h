#pragma once

#include "platform/time/timer.h"
#include "station/widgets/controls/window_fade.h"
#include "station/widgets/form_dialog.h"

/// "Ответственное лицо": fades in above all windows with the number of a person who is calling. Made once, hidden.
class CARIcallingUserNotifyDialog : public FormDialog {
public:
    explicit CARIcallingUserNotifyDialog(QWidget* parent = nullptr);

    void m_ShowNotify(const QString& phone);
    bool m_IsIdle() const { return !m_fade.IsActive(); }

    void reject() override;

private:
    void StepFade();

    QLabel* m_phone;
    CLayeredFade m_fade;
    platform::Timer m_fadeTimer;
};
