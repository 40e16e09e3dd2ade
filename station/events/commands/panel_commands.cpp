#include "station/events/commands/panel_commands.h"

#include "station/events/commands/command_rules.h"
#include "station/events/event_context.h"
#include "station/objects/reference_data.h"

namespace {

Action ActionOf(OperatorCommand command)
{
    if (command == OperatorCommand::Arm || command == OperatorCommand::Disarm)
        return Action::ArmPanel;
    if (command == OperatorCommand::ZonesOn || command == OperatorCommand::ZonesOff)
        return Action::SwitchPanelZones;
    return Action::CommandPanel;
}

bool TakesCommand(const CObjectCondition& object, OperatorCommand command)
{
    const bool arming = object.m_FeedBackProps.Has(kFbckArmFromStation);
    const bool outlets = object.m_FeedBackProps.Has(kFbckOutletCommands);
    switch (command) {
    case OperatorCommand::AskState:
        return true;
    case OperatorCommand::Arm:
        return arming;
    case OperatorCommand::Disarm:
        return arming && object.M_BIS_J_SERIES;
    case OperatorCommand::Numbered:
        return outlets;
    case OperatorCommand::ZonesOn:
    case OperatorCommand::ZonesOff:
        return arming && outlets && object.M_BIS_J_SERIES;
    }
    return false;
}

} // namespace

Permission CheckPanelCommand(const EventContext& context, OperatorCommand command, s_ObjAddr address)
{
    const CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object || object->bObjectIsIgnored)
        return Refusal::NoSuchObject;
    if (const Permission console = CheckConsole(context, ActionOf(command)); !console)
        return console;
    return TakesCommand(*object, command) ? Permission() : Refusal::PanelTakesNoSuchCommand;
}

QString CommandRestrictionsText(const EventContext& context, s_ObjAddr address)
{
    if (const Permission any = CheckPanelCommand(context, OperatorCommand::AskState, address); !any)
        return any.Reason();
    const CObjectCondition& object = *context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    QString text;
    if (!object.m_FeedBackProps.Has(kFbckArmFromStation))
        text += "/ отключена пост. с пульта";
    if (!object.M_BIS_J_SERIES)
        text += "/ не Ж-серия";
    if (!object.m_FeedBackProps.Has(kFbckOutletCommands))
        text += "/ отключено упр. выходами";
    if (!CheckConsole(context, Action::ArmPanel))
        text += "/ нет права пост. и снятия";
    if (!CheckConsole(context, Action::SwitchPanelZones))
        text += "/ нет права упр. зонами";
    return text;
}

void SendPanelCommand(const EventContext& context, const ObjectNames& shown, const FeedbackCommand& command)
{
    OperatorInterface& ui = context.operatorInterface;
    const CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(command.address);
    if (!object || !shown.AreOf(*object)) {
        Permission(Refusal::NoSuchObject).OrTell(ui);
        return;
    }
    if (!CheckPanelCommand(context, OperatorCommand{command.command}, command.address).OrTell(ui))
        return;
    const auto tellUnsent = [&ui] { Permission(Refusal::NoWayToPanel).OrTell(ui); };
    if (object->m_FeedBackProps.HasRoute() && context.outputs.feedback)
        context.outputs.feedback->CZorvanNView_SendPKPfeedback(command, tellUnsent);
    else
        tellUnsent();
}
