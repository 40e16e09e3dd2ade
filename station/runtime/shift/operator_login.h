#pragma once

#include "station/core/rights/operator_record.h"

#include <map>
#include <optional>
#include <vector>

enum class LoginPurpose {
    StartUp,        ///< An operator without a password who worked last is not asked.
    ChangeOperator, ///< At the change of shift.
    Configurator,   ///< Needs C_come_in.
};

enum class LoginVerdict {
    Accepted,
    NoOperator,    ///< Shown in the password field for a second.
    WrongPassword, ///< The same.
    NoRights,      ///< Shown in a message box.
};

/// What the operator is told; empty for `Accepted`.
QString LoginVerdictText(LoginVerdict verdict);

/// The rules of one login. It keeps its own copy of the operators, which a reload may change under the dialog.
class OperatorLogin {
public:
    using Operators = std::map<quint16, s_OperatorRecord>;

    OperatorLogin(Operators operators, quint16 preselected, LoginPurpose purpose, quint8 workstation);

    quint8 Workstation() const { return m_workstation; }
    QString CancelCaption() const;

    /// The operators that have a name, by ascending number.
    std::vector<s_OperatorRecord> Choices() const;
    /// Nothing when that operator is not among the choices.
    std::optional<quint16> Preselected() const;
    /// The operator who is accepted without the dialog.
    std::optional<quint16> AutomaticChoice() const;

    LoginVerdict Check(std::optional<quint16> chosen, const QString& typedPassword) const;

private:
    const s_OperatorRecord* FindListed(quint16 number) const;

    Operators m_operators;
    quint16 m_preselected;
    LoginPurpose m_purpose;
    quint8 m_workstation;
};
