#pragma once

// What an operator sends to an object's panel, from its lamp or from the window of the back channel.

#include "station/core/rights/permission.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/object_names.h"

struct EventContext;

/// The values of `FeedbackCommand::command` that an operator sends by hand.
enum class OperatorCommand : quint8 {
    AskState = 1,
    Arm = 3,
    Numbered = 5,
    Disarm = 15,
    ZonesOn = 17,
    ZonesOff = 19,
};

/// Whether the operator and the workstation have the rights, and the object's card and its panel admit the command.
Permission CheckPanelCommand(const EventContext& context, OperatorCommand command, s_ObjAddr address);
/// Tells the operator why commands are missing; empty when all are allowed.
QString CommandRestrictionsText(const EventContext& context, s_ObjAddr address);

/// `shown` is the object as the operator saw it. A command that is refused, or that no route takes, is told to him.
void SendPanelCommand(const EventContext& context, const ObjectNames& shown, const FeedbackCommand& command);
