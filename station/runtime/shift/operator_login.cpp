#include "station/runtime/shift/operator_login.h"

#include "station/core/rights/permission.h"

QString LoginVerdictText(LoginVerdict verdict)
{
    switch (verdict) {
    case LoginVerdict::NoOperator:
        return " ** НЕ ВЫБРАН ОПЕРАТОР **";
    case LoginVerdict::WrongPassword:
        return " ** ПАРОЛЬ НЕВЕРЕН **";
    case LoginVerdict::NoRights:
        return "** Нет прав на редактирование базы **";
    case LoginVerdict::Accepted:
        break;
    }
    return {};
}

OperatorLogin::OperatorLogin(Operators operators, quint16 preselected, LoginPurpose purpose, quint8 workstation)
    : m_operators(std::move(operators)), m_preselected(preselected > kLastOperatorNumber ? 0 : preselected),
      m_purpose(purpose), m_workstation(workstation)
{
    std::erase_if(m_operators, [](const auto& entry) { return entry.second.name.isEmpty(); });
}

QString OperatorLogin::CancelCaption() const
{
    return m_purpose == LoginPurpose::StartUp ? "Loader (пароль не нужен)" : "Отмена";
}

std::vector<s_OperatorRecord> OperatorLogin::Choices() const
{
    std::vector<s_OperatorRecord> choices;
    for (const auto& [number, record] : m_operators)
        choices.push_back(record);
    return choices;
}

std::optional<quint16> OperatorLogin::Preselected() const
{
    return FindListed(m_preselected) ? std::optional(m_preselected) : std::nullopt;
}

std::optional<quint16> OperatorLogin::AutomaticChoice() const
{
    const s_OperatorRecord* record = FindListed(m_preselected);
    if (m_purpose != LoginPurpose::StartUp || !record || record->HasPassword())
        return std::nullopt;
    return m_preselected;
}

LoginVerdict OperatorLogin::Check(std::optional<quint16> chosen, const QString& typedPassword) const
{
    const s_OperatorRecord* record = chosen && *chosen <= kLastOperatorNumber ? FindListed(*chosen) : nullptr;
    if (!record)
        return LoginVerdict::NoOperator;
    if (!record->CheckPassword(typedPassword))
        return LoginVerdict::WrongPassword;
    if (m_purpose == LoginPurpose::Configurator && !CheckOperator(Action::EnterConfigurator, *record))
        return LoginVerdict::NoRights;
    return LoginVerdict::Accepted;
}

const s_OperatorRecord* OperatorLogin::FindListed(quint16 number) const
{
    const auto found = m_operators.find(number);
    return found == m_operators.end() ? nullptr : &found->second;
}
