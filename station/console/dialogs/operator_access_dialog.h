#pragma once

#include "platform/time/timer.h"
#include "station/widgets/form_dialog.h"

class OperatorLogin;

/// "Ввод пароля": a person picks an operator and proves it. A refusal stands in the password field for a second.
class COperAccessDialog : public FormDialog {
public:
    /// `login` must outlive the dialog.
    COperAccessDialog(QWidget* parent, const OperatorLogin& login);

    /// Nothing until an operator has been accepted.
    std::optional<quint16> m_GetSelectedOperId() const { return m_accepted; }

    void reject() override;

private:
    bool Apply() override;

    void ShowRefusal(const QString& text);
    void EndRefusal();
    void ShowOtherControls(bool shown);

    const OperatorLogin& m_login;
    QComboBox* m_operators;
    QLineEdit* m_password;
    std::optional<quint16> m_accepted;
    platform::Timer m_refusalTimer{[this] { EndRefusal(); }};
};
