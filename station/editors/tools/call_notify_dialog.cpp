#include "station/editors/tools/call_notify_dialog.h"

#include "station/widgets/look.h"

namespace {

constexpr auto kFadeTime = 250ms;
constexpr auto kFadeStep = 25ms;
constexpr QSize kSize(336, 160);
constexpr int kPhoneFontPixels = 28;

} // namespace

CARIcallingUserNotifyDialog::CARIcallingUserNotifyDialog(QWidget* parent)
    : FormDialog(parent, "callNotify", "Ответственное лицо"), m_phone(MakeLabel("phone")),
      m_fadeTimer([this] { StepFade(); })
{
    setWindowFlags(windowFlags() | Qt::Tool | Qt::WindowStaysOnTopHint);
    // The operator may be in the middle of typing.
    setAttribute(Qt::WA_ShowWithoutActivating);
    m_phone->setFont(SansFont(kPhoneFontPixels, QFont::Bold));
    m_phone->setAlignment(Qt::AlignCenter);
    Add(m_phone);
    resize(kSize);
}

void CARIcallingUserNotifyDialog::m_ShowNotify(const QString& phone)
{
    m_phone->setText(phone);
    setWindowOpacity(0);
    show();
    m_fade.Start(kFadeTime, this, s_WindowLook::Capture(*this), {.rect = geometry(), .visible = true});
    m_fadeTimer.Start(kFadeStep);
}

void CARIcallingUserNotifyDialog::StepFade()
{
    m_fade.Step();
    if (m_IsIdle())
        m_fadeTimer.Stop();
}

void CARIcallingUserNotifyDialog::reject()
{
    m_fade.Reset();
    FormDialog::reject();
}
