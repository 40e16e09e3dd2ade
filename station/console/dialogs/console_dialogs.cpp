#include "station/console/dialogs/console_dialogs.h"

#include "station/console/dialogs/database_dialogs.h"
#include "station/console/dialogs/operator_access_dialog.h"
#include "station/console/dialogs/workstation_password_dialog.h"
#include "station/console/frame/main_frame.h"
#include "station/console/view/main_view.h"
#include "station/runtime/shift/operator_login.h"
#include "station/widgets/dialogs/client_failure_dialog.h"
#include "station/widgets/prompts.h"

void ConsoleDialogs::SetFrame(CMainFrame& frame)
{
    m_frame = &frame;
}

std::optional<quint16> ConsoleDialogs::AskOperator(const OperatorLogin& login)
{
    COperAccessDialog dialog(m_frame, login);
    dialog.Run();
    return dialog.m_GetSelectedOperId();
}

bool ConsoleDialogs::AskToConnectAgain(const QString& failure, const std::function<Status()>& connect)
{
    ShowError(m_frame, failure);
    return CConnectToDBase(m_frame, connect).Run();
}

UpgradeConsent ConsoleDialogs::AskUpgradeConsent()
{
    CScaryMemorizDialog dialog(m_frame);
    return dialog.Run() ? dialog.Consent() : UpgradeConsent{};
}

std::optional<QString> ConsoleDialogs::AskWorkstationPassword(const QString& login)
{
    WorkstationPasswordDialog dialog(m_frame, login);
    return dialog.Run() ? std::optional(dialog.Password()) : std::nullopt;
}

bool ConsoleDialogs::AskToBecomeServer()
{
    return Cask1_DIALOG(m_frame).exec() == Cask1_DIALOG::kBecomeServer;
}

bool ConsoleDialogs::IsConfiguratorEditing() const
{
    return m_frame && m_frame->View().EditingWindow();
}

void ConsoleDialogs::RequestExit()
{
    if (m_frame)
        m_frame->PostCloseRequest();
}
