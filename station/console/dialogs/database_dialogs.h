#pragma once

#include "station/database/upgrade.h"
#include "station/widgets/form_dialog.h"

/// "Регистрация базы данных": offers further attempts after the server's database could not be opened.
class CConnectToDBase : public FormDialog {
public:
    CConnectToDBase(QWidget* parent, std::function<Status()> connectDatabase);

private:
    bool Apply() override;

    const std::function<Status()> m_connect;
};

/// The warning before a structure update. OK does nothing until its three boxes are ticked.
class CScaryMemorizDialog : public FormDialog {
public:
    explicit CScaryMemorizDialog(QWidget* parent);

    UpgradeConsent Consent() const;

private:
    bool Apply() override { return Consent().IsGiven(); }

    void AddWarning();
    void AddConfirmation();
    void AddOptimizationChoice();

    std::array<QCheckBox*, 3> m_confirmations{};
    QCheckBox* m_skipOptimization = MakeCheck("skipOptimization", {});
};
