#pragma once

#include "station/runtime/console_interface.h"

#include <QPointer>

class CMainFrame;

/// Shows the dialogs that the running station asks for, over the main window.
class ConsoleDialogs : public ConsoleInterface {
public:
    /// The frame is made after the runtime, which needs this object first.
    void SetFrame(CMainFrame& frame);

    std::optional<quint16> AskOperator(const OperatorLogin& login) override;
    bool AskToConnectAgain(const QString& failure, const std::function<Status()>& connect) override;
    UpgradeConsent AskUpgradeConsent() override;
    std::optional<QString> AskWorkstationPassword(const QString& login) override;
    bool AskToBecomeServer() override;
    bool IsConfiguratorEditing() const override;
    void RequestExit() override;

private:
    QPointer<CMainFrame> m_frame;
};
