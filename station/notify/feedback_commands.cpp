#include "station/notify/feedback_commands.h"

#include "station/core/rights/operator_record.h"
#include "station/objects/record/object_condition.h"

namespace {

/// No route takes a command for an object that is switched off.
bool IsReachable(const CObjectCondition* object)
{
    return object && !object->bObjectIsIgnored;
}

} // namespace

bool IsCommandAllowed(OperatorCommand command, const CObjectCondition* object, const s_OperatorRecord& sender)
{
    if (!IsReachable(object) || !sender.Has(J_sendFBfrLampz))
        return false;
    const bool arming = object->m_FeedBackProps.Has(kFbckArmFromStation);
    const bool outlets = object->m_FeedBackProps.Has(kFbckOutletCommands);
    switch (command) {
    case OperatorCommand::AskState:
    case OperatorCommand::Arm:
        return arming;
    case OperatorCommand::Disarm:
        return arming && object->M_BIS_J_SERIES;
    case OperatorCommand::Numbered:
        return outlets;
    case OperatorCommand::ZonesOn:
    case OperatorCommand::ZonesOff:
        return arming && outlets && object->M_BIS_J_SERIES;
    }
    return false;
}

QString CommandRestrictionsText(const CObjectCondition* object, const s_OperatorRecord& sender)
{
    if (!IsReachable(object))
        return "объект не найден или отключен";
    if (!sender.Has(J_sendFBfrLampz))
        return "оператор не имеет прав для отправки сообщений ОС";
    QString text;
    if (!object->m_FeedBackProps.Has(kFbckArmFromStation))
        text += "/ отключена пост. с пульта";
    if (!object->M_BIS_J_SERIES)
        text += "/ не Ж-серия";
    if (!object->m_FeedBackProps.Has(kFbckOutletCommands))
        text += "/ отключено упр. выходами";
    return text;
}
