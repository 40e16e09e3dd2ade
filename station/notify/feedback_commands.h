#pragma once

#include <QString>

class CObjectCondition;
struct s_OperatorRecord;

/// The values of `FeedbackCommand::command` that an operator sends by hand.
enum class OperatorCommand : quint8 {
    AskState = 1,
    Arm = 3,
    Numbered = 5,
    Disarm = 15,
    ZonesOn = 17,
    ZonesOff = 19,
};

/// Whether the operator has the right, and the object's card and the kind of its panel admit the command.
/// `object` may be null.
bool IsCommandAllowed(OperatorCommand command, const CObjectCondition* object, const s_OperatorRecord& sender);

/// Tells the operator why commands are missing; empty when all are allowed.
QString CommandRestrictionsText(const CObjectCondition* object, const s_OperatorRecord& sender);
