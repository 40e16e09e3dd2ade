#pragma once

#include "platform/result.h"
#include "station/database/upgrade.h"

#include <functional>
#include <optional>

class OperatorLogin;

/// The console's own dialogs, as the running station asks for them; plain messages go through OperatorInterface.
/// The functions that show a dialog return when it has closed.
class ConsoleInterface {
public:
    virtual ~ConsoleInterface() = default;

    /// "Ввод пароля". The operator whom `login` has accepted; nothing when the dialog was cancelled.
    virtual std::optional<quint16> AskOperator(const OperatorLogin& login) = 0;

    /// The database could not be opened. Shows `failure` and then "Регистрация базы данных", whose OK calls `connect`
    /// and shows its reason in turn. True once it has succeeded, false when the operator gives up.
    virtual bool AskToConnectAgain(const QString& failure, const std::function<Status()>& connect) = 0;

    /// The warning before a structure update.
    virtual UpgradeConsent AskUpgradeConsent() = 0;

    /// The password with which this client logs in to its server; nothing when the dialog was cancelled.
    virtual std::optional<QString> AskWorkstationPassword(const QString& login) = 0;

    /// "Не удалось запустить клиент." True when this workstation is to be the server from its next start.
    virtual bool AskToBecomeServer() = 0;

    /// An object card or the settings are open in the configurator.
    virtual bool IsConfiguratorEditing() const = 0;

    /// Posts a close request to the main window and returns at once.
    virtual void RequestExit() = 0;
};
