#include "station/runtime/shift/operator_shift.h"

#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"

namespace {

constexpr auto kLastOperatorValue = "LastOperator";
constexpr quint32 kLargestStoredOperator = 256;

} // namespace

void OperatorShift::RecallLastOperator()
{
    s_OperatorRecord& current = m_station.state.m_curOperator;
    current = {};
    const quint32 stored = platform::s_RegistryKey(kSettingsStoreKey).ReadDword(kLastOperatorValue).value_or(0);
    if (stored >= 1 && stored <= kLargestStoredOperator)
        current.number = static_cast<quint16>(stored);
}

bool OperatorShift::LogInAtStart()
{
    const auto chosen = Ask(LoginPurpose::StartUp, m_station.state.m_curOperator.number);
    if (chosen)
        TakeShift(*chosen);
    return chosen.has_value();
}

void OperatorShift::BeginFirstShift()
{
    m_station.state.m_phase.Enter(Phase::ShiftBegins);
    m_station.processor.ProMes_MakeSystemEvent(kSysWorkstationStarted);
    m_station.processor.ProMes_MakeOperatorEvent(kOperShiftTaken);
    m_station.journal.Reload();
}

bool OperatorShift::ChangeOperator()
{
    const auto chosen = Ask(LoginPurpose::ChangeOperator, m_station.state.m_curOperator.number);
    if (!chosen)
        return false;
    m_station.processor.ProMes_MakeOperatorEvent(kOperShiftHandedOver);
    TakeShift(*chosen);
    m_station.processor.ProMes_MakeOperatorEvent(kOperShiftTaken);
    return true;
}

bool OperatorShift::LogInToConfigurator()
{
    StationState& state = m_station.state;
    if (!CheckRights(state, Action::OpenConfigurator).OrTell(m_station.ui))
        return false;
    const quint16 last = state.m_configuratorOperator.number;
    const auto chosen = Ask(LoginPurpose::Configurator, last != kNoOperator ? last : state.m_curOperator.number);
    if (!chosen)
        return false;
    state.m_configuratorOperator = *chosen;
    m_station.journal.NoteCovered();
    m_station.processor.ProMes_MakeOperatorEvent(kOperConfiguratorOpened, {}, {.by = chosen});
    return true;
}

std::optional<s_OperatorRecord> OperatorShift::Ask(LoginPurpose purpose, quint16 preselected)
{
    const OperatorLogin::Operators& operators = m_station.data.m_a_Operators;
    const OperatorLogin login(operators, preselected, purpose, m_station.state.Workstation());
    std::optional<quint16> number = login.AutomaticChoice();
    if (!number)
        number = m_station.console.AskOperator(login);

    // Another workstation may have deleted the operator while the dialog was open.
    const auto found = number ? operators.find(*number) : operators.end();
    return found == operators.end() ? std::nullopt : std::optional(found->second);
}

void OperatorShift::TakeShift(const s_OperatorRecord& record)
{
    m_station.state.m_curOperator = record;
    platform::s_RegistryKey(kSettingsStoreKey).WriteDword(kLastOperatorValue, record.number);
}
