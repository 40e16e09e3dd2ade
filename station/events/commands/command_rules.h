#pragma once

// When an operator's command may be given. The commands ask these rules before they act, the windows ask them what to
// grey out, and the server asks them about its clients' commands.

#include "common/obj_addr.h"
#include "station/core/rights/permission.h"
#include "station/objects/event_codes.h"

class ReferenceData;
struct EventContext;

/// Nothing for the events that command nothing and only record what has been done, such as a change of shift.
std::optional<Action> ActionOfEvent(quint16 code);

/// The rights are there, the station works, and a client is connected to its server.
Permission CheckConsole(const EventContext& context, Action action);
/// As `CheckConsole`, and messages are being processed: an operator's event does not wait in a queue, it would be lost.
Permission CheckProcessing(const EventContext& context, Action action);
/// Whether the operator on shift may raise this event for the object now.
Permission CheckObjectEvent(const EventContext& context, OperatorEventCode code, s_ObjAddr address);

/// Maintenance silences an object's alarms. It may begin only while the object is disarmed and its schedule allows it.
Permission CheckMaintenance(const ReferenceData& data, s_ObjAddr address);
/// The call is journaled with its team, its object and its operator, so all three must be known.
Permission CheckTeamCall(const ReferenceData& data, quint16 team, s_ObjAddr address, quint16 operatorNumber);
