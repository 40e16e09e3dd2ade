#include "station/events/commands/lamp_commands.h"

#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/database/message_hold.h"
#include "station/database/station_state.h"
#include "station/events/commands/command_rules.h"
#include "station/events/journal/acknowledgement_refresh.h"
#include "station/events/journal/journal.h"
#include "station/events/response_team.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

namespace {

constexpr auto kPositionsFailure = "Не удалось сохранить позиции ламп.";

bool Report(EventContext& context, const Status& status, const QString& heading)
{
    if (!status)
        context.operatorInterface.Notify(
            {.text = (heading + "\n\n" + status.Reason()).trimmed(), .severity = Severity::Error});
    return bool(status);
}

bool MayArrangeLamps(EventContext& context)
{
    return CheckRights(context.state, Action::ArrangeLamps).OrTell(context.operatorInterface);
}

} // namespace

bool ExchangeLamps(EventContext& context, quint16 first, quint16 second)
{
    return MayArrangeLamps(context) &&
           Report(context, LampsMenu_ExchangeLampsPoses(context.data, context.state, first, second), kPositionsFailure);
}

void Sluice_SortLampsByNumber(EventContext& context)
{
    if (!MayArrangeLamps(context))
        return;
    for (const char* question : {"Действительно хотите отсортировать лампы по возрастанию?",
                                 "Подтвердите ещё раз сортировку ламп по возрастанию."}) {
        if (context.operatorInterface.Ask({.text = question}) != Answer::Yes)
            return;
    }
    const MessageHold hold(context.state);
    Report(context, CNewLampDialog_SortLampPosesAscending(context.data, context.state), kPositionsFailure);
}

void TakeServerLampPositions(EventContext& context)
{
    if (MayArrangeLamps(context))
        Report(context, LampsMenu_AskLampsPositionsFromServer(context.data, context.state), kPositionsFailure);
}

void Sluice_RefreshObjectQuiting(EventContext& context)
{
    const auto progress = context.operatorInterface.StartProgress({.delay = 1s, .stopEnabled = false});
    const MessageHold hold(context.state);
    QString fromTheStart;
    Report(context, safe_RefreshObjectQuiting_ID(context.state, context.data, fromTheStart),
           "Не удалось обновить квитирование объектов.");
}

LampCommands::LampCommands(MessageProcessor& processor, s_ObjAddr address)
    : m_processor(processor), m_context(processor.Context()), m_address(address)
{
    if (const CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address))
        m_names = *object;
}

CObjectCondition* LampCommands::Object() const
{
    CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(m_address);
    return object && m_names.AreOf(*object) ? object : nullptr;
}

Permission LampCommands::Check(OperatorEventCode code) const
{
    return Object() ? CheckObjectEvent(m_context, code, m_address) : Refusal::NoSuchObject;
}

bool LampCommands::Allows(const Permission& permission) const
{
    return permission.OrTell(m_context.operatorInterface);
}

bool LampCommands::Allows(Action action) const
{
    return Allows(Object() ? CheckProcessing(m_context, action) : Refusal::NoSuchObject);
}

bool LampCommands::Raise(OperatorEventCode code, const OperatorEventDetails& details) const
{
    if (!Allows(Check(code)))
        return false;
    m_processor.ProMes_MakeOperatorEvent(code, m_address, details);
    return true;
}

void LampCommands::StartMaintenance(std::chrono::minutes duration) const
{
    Raise(kOperMaintenanceOn, {.value = static_cast<quint16>(duration.count())});
}

void LampCommands::SetFire(bool on) const
{
    Raise(on ? kOperFireSet : kOperFireCleared);
}

void LampCommands::RestorePeriodics(OperatorEventCode code) const
{
    const s_ObjTimers* timers = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address);
    if (timers && (code == kOperTestRestored ? timers->test.IsDue() : timers->protection.IsDue()))
        Raise(code);
}

void LampCommands::SetAlarmsIgnored(bool ignored) const
{
    const OperatorEventCode code = ignored ? kOperAlarmIgnoringOn : kOperAlarmIgnoringOff;
    if (!Allows(Check(code)))
        return;
    s_ObjTimers& timers = *m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address);
    if (timers.AreAlarmsIgnored() == ignored)
        return;
    timers.ignoring.reset();
    if (ignored)
        timers.ignoring.emplace(std::chrono::seconds(m_context.state.m_settings.GetItsTimeout()));
    Raise(code);
}

void LampCommands::SetHighZonesOff(const std::bitset<96>& zones) const
{
    if (!Allows(Check(kOperZoneSwitchedOff)) || Object()->m_OffZones17to96 == zones)
        return;
    const auto before = std::exchange(Object()->m_OffZones17to96, zones);
    Raise(zones.count() >= before.count() ? kOperZoneSwitchedOff : kOperZoneSwitchedOn);
}

void LampCommands::ClearImeis() const
{
    if (!Allows(Action::ControlObject))
        return;
    const Status stored = StoreObjectImeis(m_context.state.m_db, m_address, {});
    if (Report(m_context, stored, "Не удалось сбросить imei."))
        Object()->m_CItemsList_IMEI_OF_OBJECT.clear();
}

void LampCommands::ClearBottomRows() const
{
    if (Allows(Action::ClearAlarmRows))
        m_context.journal.SetObjectQuitedMark_Locked(m_address, true);
}

void LampCommands::CallTeam(quint16 team) const
{
    const quint16 caller = m_context.state.m_curOperator.number;
    if (Allows(Check(kOperTeamCalled)) && Allows(CheckTeamCall(m_context.data, team, m_address, caller)))
        CallResponseTeam(m_processor, team, m_address);
}
